/*
 * Charges for page ends that separate things standing side by side. For the end of a page it takes
 * a float or an absolutely positioned label and looks at what follows it; for the start of the
 * next page it compares the element's position with the last line before the break. Both need
 * boxes from the current layout and the configuration kept at install.
 */
import { boxOf, isElement, parentOf } from "../../../../core/dom/documentMembers.ts";
import { nodeAfter } from "../../../documents/geometry/nodeOrder.ts";
import type { BreakPoint } from "../breaks/BreakPoint.ts";
import { firstVisibleChild } from "../dom/domSteps.ts";
import { isVisible } from "../dom/visibility.ts";
import type { ReflowEngineConfig } from "../ReflowEngineConfig.ts";
import type { IOrphanElementPenalizer, IReflowPlugin, IWidowElementPenalizer } from "../reflowPluginTypes.ts";

/** Prices page ends that part a float from the text that flows around it, or a label from the line beside it. */
export class FloatingOrphanPenalizerPlugin
	implements IReflowPlugin, IOrphanElementPenalizer, IWidowElementPenalizer
{
	readonly name = "FloatingOrphanPenalizerPlugin";
	#config: ReflowEngineConfig | undefined;
	readonly #options: { penalty: number };

	constructor(options: { penalty: number }) {
		this.#options = options;
	}

	install(config: ReflowEngineConfig): void {
		this.#config = config;
		if (this.#options.penalty > 0) {
			config.orphanElementPenalizers.push(this);
			config.widowElementPenalizers.push(this);
		}
	}

	getOrphanElementPenalty(
		element: Element,
		_fragmented: boolean,
		_nodesBelow: readonly Node[],
		breakPoint: BreakPoint,
	): number {
		const style = this.#config?.getRfElement(element);
		const isLabel = style?.getStyle("position") === "absolute";
		// An empty value counts as no float.
		const side = style?.getStyle("cssFloat") || "none";
		if (!isLabel && side === "none") {
			return 0;
		}
		const boundary = this.#findFloatBoundary(element, breakPoint.rootScope.element);
		// Invisible nodes are passed over, as they say nothing about what stands beside the
		// element.
		let next = nodeAfter(element, boundary);
		while (next && !isVisible(next)) {
			next = nodeAfter(next, boundary);
		}
		// Only elements can be found to lie below; a text node goes on to the next check. If
		// nothing follows within the boundary, nothing is parted either.
		const isBelow = isElement(next) && boxOf(next).top >= boxOf(element).bottom;
		if (!next || isBelow) {
			return 0;
		}
		// Follows the first visible children downwards, because any of them may clear the float:
		// after a left float, a section whose first paragraph has `clear: left` costs nothing, but
		// with `clear: right` it costs the penalty. Labels skip this, since `clear` works on
		// floats alone.
		for (let node: Node | null = isLabel ? null : next; node; node = firstVisibleChild(node)) {
			const clear = isElement(node) ? this.#readStyle(node, "clear") : "none";
			if (clear === "both" || clear === side) {
				return 0;
			}
		}
		return this.#options.penalty;
	}

	/** Numbers of formulas and of pages in a table of contents come after their line, and stand beside it. */
	getWidowElementPenalty(
		element: Element,
		isFragmented: boolean,
		_nodesBelow: readonly Node[],
		breakPoint: BreakPoint,
	): number {
		if (isFragmented || !this.#config?.getRfElement(element).isBlockified()) {
			return 0;
		}
		const { top, height } = boxOf(element);
		const lastLine = breakPoint.getDeepestOrphan()?.scope.getBoundingClientRect();
		// The middle of the element decides: with top 100 and height 20 it lies at 110, which is
		// beside a line that ends at 118 but below one that ends at 105.
		return lastLine && top + height / 2 < lastLine.bottom ? this.#options.penalty : 0;
	}

	/** Floats do not reach out of an element that clips its overflow. */
	#findFloatBoundary(element: Element, root: Element): Element {
		// Climbs while the overflow is visible and stops at the root at the latest. An element
		// without such an ancestor falls back to the root.
		let ancestor = parentOf(element);
		while (isElement(ancestor) && ancestor !== root && this.#readStyle(ancestor, "overflowY") === "visible") {
			ancestor = parentOf(ancestor);
		}
		return isElement(ancestor) ? ancestor : root;
	}

	#readStyle(element: Element, property: string): string {
		return this.#config?.getRfElement(element).getStyle(property) ?? "";
	}
}
