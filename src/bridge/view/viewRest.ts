import type { ReaderView } from "../../engine/view/ReaderView.ts";

/**
 * After these the view may have come to rest. The state is among them since a navigation that ends before it was
 * announced has no event for its end.
 */
export const restEventTypes = [
	"navigationEnded",
	"visibleContentRendered",
	"readerViewStateDataChanged",
] as const;

/** Whether the view shows its pages and goes nowhere. */
export function isAtRest(view: Pick<ReaderView, "isNavigating" | "isVisibleContentRendering">): boolean {
	return !view.isVisibleContentRendering() && !view.isNavigating();
}
