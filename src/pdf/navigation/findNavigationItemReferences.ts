/*
 * Finds the outline entries on a span of pages, with the nearest entry on either side. It relies
 * on each collection's items being sorted by page: two searches find where the span begins and
 * ends, and the list is cut there. Results of all wanted collections are gathered in the same
 * three lists.
 */
import { binarySearch } from "../../core/collections/binarySearch.ts";
import type { NavigationItemReferenceOptions } from "../../engine/contracts/content.ts";
import { NavigationItemReference, NavigationItemReferences } from "../../engine/navigationReferences.ts";
import type { PdfReaderDocument } from "../PdfReaderDocument.ts";
import type {
	PdfNavigationItem,
	PdfNavigationItemReference,
	PdfNavigationItemReferences,
	PdfPublicationNavigation,
} from "./PdfNavigation.ts";

/** The entries on the pages from the first to the last, and their neighbours. */
export function findNavigationItemReferences(
	navigation: PdfPublicationNavigation,
	spine: readonly PdfReaderDocument[],
	firstPage: number,
	lastPage: number,
	{ collectionTypes, greedy }: NavigationItemReferenceOptions,
): PdfNavigationItemReferences {
	const before: PdfNavigationItemReference[] = [];
	const inRange: PdfNavigationItemReference[] = [];
	const after: PdfNavigationItemReference[] = [];
	for (const collection of navigation.getNavigationCollections()) {
		if (collectionTypes && !collectionTypes.includes(collection.getType())) {
			continue;
		}
		const items = collection.getItemsByPage();
		// With items on pages 0, 3, 3 and 7 and a location on pages 4 to 5, first and behindLast
		// are both 3, so nothing is in range. If greedy, first drops to 2: the second item on page
		// 3 is in range, the other one is before, and the one on page 7 after.
		let first = countItemsBefore(items, firstPage);
		const behindLast = countItemsBefore(items, lastPage + 1);
		// The chapter in which the location lies may have begun pages ago.
		if (greedy && first > 0 && items[first]?.getPageIndex() !== firstPage) {
			first--;
		}
		const refer = (found: readonly PdfNavigationItem[]): PdfNavigationItemReference[] =>
			found.flatMap((item) => {
				const readerDocument = spine[item.getPageIndex() ?? 0];
				// An item whose page is not in the spine is left out.
				return readerDocument ? new NavigationItemReference(collection, item, readerDocument) : [];
			});
		before.push(...refer(items.slice(Math.max(0, first - 1), first)));
		inRange.push(...refer(items.slice(first, behindLast)));
		after.push(...refer(items.slice(behindLast, behindLast + 1)));
	}
	return new NavigationItemReferences(before, inRange, after);
}

function countItemsBefore(items: readonly PdfNavigationItem[], pageIndex: number): number {
	const isBefore = (index: number) => (items[index]?.getPageIndex() ?? 0) < pageIndex;
	// Items before the page stand at the front of the sorted list, so the index where they end is
	// also their number. An empty list gives 0 without a search.
	return items.length && binarySearch(items.length, (index) => (isBefore(index) ? 1 : -1), "after");
}
