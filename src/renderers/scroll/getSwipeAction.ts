import { NavigationAction } from "../../core/readingsystem/viewEnumerations.ts";
import type { Drag } from "../../engine/input/DragMeter.ts";
import type { PossibleNavigationActions } from "../../engine/view/rendererTypes.ts";

/** Part of the view's width that a swipe must cover. */
const minSwipe = 0.15;

export interface SwipedView {
	width: number;
	isLeftToRight: boolean;
	possibleActions: PossibleNavigationActions | null;
}

/** Takes a sideways swipe over a scrolled document for a wish to see the document before or after it. */
export function getSwipeAction(
	{ x, y, velocityX }: Drag,
	{ width, isLeftToRight, possibleActions }: SwipedView,
): NavigationAction | null {
	// The reader who moves back before he lifts the finger has changed his mind.
	const isSwipe = Math.abs(x) > Math.abs(y) && Math.abs(x) > minSwipe * width && x * velocityX > 0;
	if (!isSwipe) {
		return null;
	}
	if (x < 0 === isLeftToRight) {
		return possibleActions?.nextRenderablePage ? NavigationAction.NEXT_RENDERABLE_PAGE : null;
	}
	return possibleActions?.previousRenderablePage ? NavigationAction.PREVIOUS_RENDERABLE_PAGE : null;
}
