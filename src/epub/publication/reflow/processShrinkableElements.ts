import type { ReflowEngineConfig } from "./ReflowEngineConfig.ts";
import type { ShrunkElement } from "./reflowTypes.ts";
import { ParentScope } from "./scopes/ParentScope.ts";
import type { ReflowScope } from "./scopes/ReflowScope.ts";

/** Marks the media up to the end of a scope, nearest first, that must give up a part of what they can. */
export function processShrinkableElements(
	last: ReflowScope | null,
	requiredPx: number,
	registeredPx: number,
	config: ReflowEngineConfig,
): ShrunkElement[] {
	const shrunkElements = new Map<Element, ShrunkElement>();
	// A float may reach lower than all media together can shrink; they still keep their smallest size.
	const factor = registeredPx > 0 ? Math.min(requiredPx / registeredPx, 1) : 0;
	for (let scope = registeredPx > 0 ? last : null; scope; scope = scope.getPreviousBottomUp()) {
		const { maxShrinkAmount } = scope;
		const block = scope instanceof ParentScope ? scope : scope.parent;
		if (block && maxShrinkAmount !== null) {
			const shrinkAmount = maxShrinkAmount * factor;
			const { element } = block;
			const others = shrunkElements.get(element);
			shrunkElements.set(element, {
				element,
				shrinkAmount: shrinkAmount + (others?.shrinkAmount ?? 0),
				maxShrinkAmount: maxShrinkAmount + (others?.maxShrinkAmount ?? 0),
			});
			config.getShrinkDetector(scope)?.postProcessShrink?.(scope, shrinkAmount, maxShrinkAmount);
		}
	}
	return [...shrunkElements.values()];
}
