import { ContentDocumentLayout } from "../../core/publication/enumerations.ts";
import { clamp } from "../../core/util/clamp.ts";
import type { IContentLocation } from "../../engine/contracts/content.ts";
import type { NavigationContentRanges } from "../../engine/view/rendererTypes.ts";
import type { ReadingAreaOffsets } from "./readingArea.ts";
import type { ScrolledDocument } from "./ScrolledDocument.ts";

/** What the reader sees at one moment. */
export interface ScrollPositionSnapshot {
	current: ScrolledDocument;
	previousDocument: ScrolledDocument | undefined;
	nextDocument: ScrolledDocument | undefined;
	offsets: ReadingAreaOffsets;
	scrollTop: number;
	clientHeight: number;
}

export interface ScrolledContentRanges extends NavigationContentRanges {
	/** As the document gives it together with its neighbours; `visible` is the whole view. */
	middle: IContentLocation | null;
	readingPosition: IContentLocation | null;
}

export const noScrolledContent: ScrolledContentRanges = {
	previous: null,
	visible: null,
	next: null,
	middle: null,
	readingPosition: null,
};

/** The content above, in and below the view, and where in it the reader reads. */
export async function fetchScrolledContentRanges(
	snapshot: ScrollPositionSnapshot,
): Promise<ScrolledContentRanges> {
	const { clientHeight, current, scrollTop } = snapshot;
	const page = current.getPage();
	if (!page) {
		return noScrolledContent;
	}
	const height = current.container.scrollHeight;
	const { top } = getReadingArea(snapshot, current, scrollTop);
	// Measures a long document bit by bit, also for what follows.
	const { previous, middle, next } = await fetchRangesAroundView(snapshot);
	const [visible, readingPosition] = await Promise.all([
		page.fetchContentRangeByTopOffsets(
			clamp(scrollTop, 0, height),
			clamp(scrollTop + clientHeight, 0, height),
		),
		page.fetchContentLocationByTopOffset(top, false, false),
	]);
	return { previous, visible, next, middle, readingPosition };
}

async function fetchRangesAroundView(
	snapshot: ScrollPositionSnapshot,
): Promise<Pick<ScrolledContentRanges, "previous" | "middle" | "next">> {
	const { clientHeight, current, previousDocument, nextDocument, scrollTop } = snapshot;
	const page = current.getPage();
	const fetchPrevious = () => fetchScreen(snapshot, previousDocument, "last");
	const fetchNext = () => fetchScreen(snapshot, nextDocument, "first");
	if (!page) {
		return noScrolledContent;
	}
	if (isPrePaginated(current)) {
		const [previous, next] = await Promise.all([fetchPrevious(), fetchNext()]);
		return { previous, middle: page.getRangeContentLocation(), next };
	}
	const ranges = await page.fetchContentRangesByTopOffsets([
		scrollTop - clientHeight,
		scrollTop,
		scrollTop + clientHeight,
		scrollTop + 2 * clientHeight,
	]);
	if (!ranges.visible) {
		return noScrolledContent;
	}
	const [previous, next] = await Promise.all([
		ranges.previous ?? fetchPrevious(),
		ranges.next ?? fetchNext(),
	]);
	return { previous, middle: ranges.visible, next };
}

/** What a neighbour will show in the reading area when the reader comes to it. */
async function fetchScreen(
	snapshot: ScrollPositionSnapshot,
	document: ScrolledDocument | undefined,
	screen: "first" | "last",
): Promise<IContentLocation | null> {
	const page = document?.getPage();
	if (!document || !page) {
		return null;
	}
	if (isPrePaginated(document)) {
		return page.getRangeContentLocation();
	}
	const scrollTop = screen === "first" ? 0 : document.container.scrollHeight - snapshot.clientHeight;
	const { top, bottom } = getReadingArea(snapshot, document, scrollTop);
	return page.fetchContentRangeByTopOffsets(top, bottom);
}

/** The offsets shrink towards both ends of a document, or its first and last lines would never be read. */
function getReadingArea(
	{ clientHeight, offsets }: ScrollPositionSnapshot,
	document: ScrolledDocument,
	scrollTop: number,
): { top: number; bottom: number } {
	const height = document.container.scrollHeight;
	const contentTop = clamp(scrollTop, 0, height);
	const topOffset = Math.min(offsets.top, contentTop);
	const bottomOffset = Math.min(offsets.bottom, height - (contentTop + clientHeight), clientHeight);
	return {
		top: clamp(scrollTop + topOffset, 0, height),
		bottom: clamp(scrollTop + clientHeight - bottomOffset, 0, height),
	};
}

function isPrePaginated({ readerDocument }: ScrolledDocument): boolean {
	return readerDocument.getSourceContentDocument().getLayout() === ContentDocumentLayout.PRE_PAGINATED;
}
