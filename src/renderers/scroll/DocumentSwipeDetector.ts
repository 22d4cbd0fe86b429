import { NavigationAction } from "../../core/readingsystem/viewEnumerations.ts";
import type { PossibleNavigationActions } from "../../engine/view/rendererTypes.ts";

/** Part of the view's width that a swipe must cover. */
const minSwipe = 0.15;

/** Takes a sideways swipe over a scrolled document for a wish to see the document before or after it. */
export class DocumentSwipeDetector {
	readonly #width: number;
	readonly #leftToRight: boolean;
	#lastX = 0;
	#velocity = 0;

	constructor(width: number, leftToRight: boolean) {
		this.#width = width;
		this.#leftToRight = leftToRight;
	}

	/** Offsets are those from where the pointer went down. */
	detect(
		type: string,
		x: number,
		y: number,
		possible: PossibleNavigationActions | null,
	): NavigationAction | null {
		if (!possible) {
			return null;
		}
		this.#velocity = 0.75 * this.#velocity + 0.25 * (x - this.#lastX);
		this.#lastX = x;
		const velocity = this.#velocity;
		if (type === "pointerup" || type === "pointercancel") {
			this.#lastX = 0;
			this.#velocity = 0;
		}
		const isSwipe =
			type === "pointerup" &&
			Math.abs(x) > Math.abs(y) &&
			Math.abs(x) > minSwipe * this.#width &&
			// The reader who moves back before he lifts the finger has changed his mind.
			x * velocity > 0;
		if (!isSwipe) {
			return null;
		}
		if (x < 0 === this.#leftToRight) {
			return possible.nextRenderablePage ? NavigationAction.NEXT_RENDERABLE_PAGE : null;
		}
		return possible.previousRenderablePage ? NavigationAction.PREVIOUS_RENDERABLE_PAGE : null;
	}
}
