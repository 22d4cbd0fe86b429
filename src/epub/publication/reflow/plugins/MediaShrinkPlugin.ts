/*
 * Finds images and videos high enough to give up height, and tells the engine how much a scope can
 * shrink and at what price. One object serves as both penalizer and detector. The test for a
 * scope, its maximum and the final shares all come from the same search, which measures the
 * elements again on each call. The shares therefore fit the maximum only while the heights stay as
 * they were. The result is left as an attribute on each element.
 */
import { hasTitleOnIt } from "../../../documents/layout/overlaps/findPlacedTexts.ts";
import { shrinkAttribute } from "../../../documents/layout/page/ShrinkingElementBehaviour.ts";
import { isMedia } from "../dom/measuringRange.ts";
import type { MediaShrinkOptions } from "../pluginOptions.ts";
import type { ReflowEngineConfig } from "../ReflowEngineConfig.ts";
import type { IReflowPlugin, IShrinkDetector, IShrinkPenalizer } from "../reflowPluginTypes.ts";
import { ParentScope } from "../scopes/ParentScope.ts";
import { RangeScope } from "../scopes/RangeScope.ts";
import type { ReflowScope } from "../scopes/ReflowScope.ts";

interface ShrinkableMedium {
	element: HTMLElement;
	/**
	 * In pixels, and above zero for what the search returns.
	 */
	maxShrinkAmount: number;
}

/** Lets images and videos shrink when that brings more content onto the page. */
export class MediaShrinkPlugin implements IReflowPlugin, IShrinkPenalizer, IShrinkDetector {
	readonly name = "MediaShrinkPlugin";

	readonly #options: MediaShrinkOptions;

	constructor(options: MediaShrinkOptions) {
		this.#options = options;
	}

	install(config: ReflowEngineConfig): void {
		config.shrinkPenalizers.push(this);
		config.shrinkDetectors.push(this);
	}

	getShrinkPenalty(requiredPx: number, registeredPx: number): number {
		// With nothing to shrink the division below has no divisor, so any demand gets the highest
		// price.
		if (registeredPx === 0) {
			return requiredPx === 0 ? 0 : Number.MAX_SAFE_INTEGER;
		}
		// The price rises evenly: at 100 for the maximum, 50 px out of 200 cost 25.
		return (this.#options.penaltyAtMaxShrinkage * requiredPx) / registeredPx;
	}

	isShrinkDetectorFor(scope: ReflowScope): boolean {
		return this.#findShrinkableMedia(scope).length > 0 && !isInForkedScope(scope);
	}

	getMaxShrinkAmountPx(scope: ReflowScope): number {
		return this.#findShrinkableMedia(scope).reduce((sum, { maxShrinkAmount }) => sum + maxShrinkAmount, 0);
	}

	/** Each medium gives its share: the whole amount taken from every one could leave nothing of them. */
	postProcessShrink(scope: ReflowScope, shrinkAmount: number, maxShrinkAmount: number): void {
		for (const medium of this.#findShrinkableMedia(scope)) {
			// The shares add up to the amount if the maximum is the sum from getMaxShrinkAmountPx:
			// of 100 px, media with 300 and 100 give 75 and 25.
			const share = (shrinkAmount * medium.maxShrinkAmount) / maxShrinkAmount;
			medium.element.setAttribute(shrinkAttribute, String(share));
		}
	}

	#findShrinkableMedia(scope: ReflowScope): ShrinkableMedium[] {
		const candidates = findMedia(scope);
		if (candidates.length === 0) {
			return [];
		}
		const { root } = scope;
		const minHeight = root.getPageContentHeight(false) * this.#options.activationThreshold;
		const usableHeight = root.getPageContentHeight(true) - scope.getTotalNonUsableWhitespace();
		return candidates
			.map((element) => ({ element, height: element.offsetHeight }))
			.filter(({ height }) => height > minHeight)
			.map(({ element, height }) => {
				// Negative when the medium fits into the usable height with room to spare.
				const excess = height - usableHeight;
				// A title on it keeps its size. Where the book means a page for both, no text has to follow.
				const spare =
					excess < minHeight && hasTitleOnIt(element)
						? excess + minHeight
						: (height - minHeight) * this.#options.maxShrinkFactor;
				return { element, maxShrinkAmount: Math.max(excess, spare) };
			})
			.filter(({ maxShrinkAmount }) => maxShrinkAmount > 0);
	}
}

/** Media that are a block themselves or stand without text between two blocks. */
function findMedia(scope: ReflowScope): HTMLElement[] {
	if (scope instanceof ParentScope) {
		return isMedia(scope.element) ? [scope.element] : [];
	}
	const media = scope instanceof RangeScope && !scope.hasText ? scope.getObjects().filter(isMedia) : [];
	// Two media in one run count as none.
	return media.length === 1 ? media : [];
}

function isInForkedScope(scope: ReflowScope): boolean {
	// The walk stops at the scope without a parent and does not ask whether that one is forked.
	for (let step: ReflowScope | null = scope; step?.parent; step = step.parent) {
		if (step.isForked()) {
			return true;
		}
	}
	return false;
}
