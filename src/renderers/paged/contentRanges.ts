/*
 * Turns the pages in the slots into content locations, for what is in view and for the places on
 * either side. Pages are first put into reading order, because slot distances count from left to
 * right on the screen; a range then runs from the first page to the last.
 */
import { ReaderViewPageProgressionDirection } from "../../core/readingsystem/viewEnumerations.ts";
import type { IContentLocation } from "../../engine/contracts/content.ts";
import type { IRenderableDocumentPage } from "../../engine/view/renderableTypes.ts";
import type { NavigationContentRanges } from "../../engine/view/rendererTypes.ts";
import type { PageSlot } from "./PageSlot.ts";
import { classifyDistance, type PagesInView, SlotMove } from "./slotRing.ts";

/** The pages of the slots in reading order. */
export function getPagesInOrder(
	slots: readonly PageSlot[],
	direction: ReaderViewPageProgressionDirection,
): IRenderableDocumentPage[] {
	const sign = direction === ReaderViewPageProgressionDirection.RTL ? -1 : 1;
	// Sorting works in place, so it is done on a copy. Distances 0 and 1 come out as 1, 0 from
	// right to left.
	return [...slots]
		.sort((first, second) => (first.distance - second.distance) * sign)
		.flatMap((slot) => (slot.page ? [slot.page] : []));
}

/**
 * Null if there are no pages.
 */
export function getVisibleRange(pages: readonly IRenderableDocumentPage[]): IContentLocation | null {
	const [firstPage] = pages;
	return pages.length > 1 && firstPage
		? createRange(firstPage.getStartContentLocation(), pages)
		: (firstPage?.getRangeContentLocation() ?? null);
}

export function getContentRanges(
	slots: readonly PageSlot[],
	direction: ReaderViewPageProgressionDirection,
	pagesInView: PagesInView,
): NavigationContentRanges {
	const getRange = (side: SlotMove) => {
		// With two pages in view, distances -2 and -1 both count as LEFT, and 2 and 3 as RIGHT.
		const pages = getPagesInOrder(
			slots.filter((slot) => classifyDistance(slot.distance, pagesInView) === side),
			direction,
		);
		const range = pages[0]?.getRangeContentLocation() ?? null;
		return range && pages.length > 1 ? createRange(range, pages) : range;
	};
	const isRightToLeft = direction === ReaderViewPageProgressionDirection.RTL;
	return {
		previous: getRange(isRightToLeft ? SlotMove.RIGHT : SlotMove.LEFT),
		visible: getRange(SlotMove.CURRENT),
		next: getRange(isRightToLeft ? SlotMove.LEFT : SlotMove.RIGHT),
	};
}

function createRange(start: IContentLocation, pages: readonly IRenderableDocumentPage[]): IContentLocation {
	// If the last page is missing, the range shrinks to its start.
	const end = pages[pages.length - 1]?.getRangeContentLocation();
	return end ? start.createRangeTo(end) : start;
}
