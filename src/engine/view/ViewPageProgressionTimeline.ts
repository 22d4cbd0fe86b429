/*
 * Translates between places in the text and page numbers that run on through the reader documents
 * of a view. The constructor fixes the page count and start index of each document, and both
 * directions rest on them: a page's number is its document's start plus its place there, while a
 * number leads to a document, a page loaded from the stream and that page's locator. Pages loaded
 * on the way are unloaded again, also after a failure. Only the visible range changes later, when
 * the pages now shown are passed in.
 */
import type { Locator } from "../../core/locators/Locator.ts";
import { PageSpreadSlot } from "../../core/publication/enumerations.ts";
import {
	PageFlowDirection,
	PageProgressionTimelineType,
	ReaderViewPageProgressionDirection,
	RendererSpreadMode,
} from "../../core/readingsystem/viewEnumerations.ts";
import { clamp } from "../../core/util/clamp.ts";
import type { IContentLocation, IUnresolvedContentLocation } from "../contracts/content.ts";
import type { IReaderDocument, IReaderPublication, LocatorInput } from "../contracts/publication.ts";
import { EngineError, EngineErrorType } from "../EngineError.ts";
import { ReadingSystemUtils } from "../ReadingSystemUtils.ts";
import type { PageStream } from "./pages/PageStream.ts";
import type { IReaderViewModel } from "./readerViewModelTypes.ts";
import type { IRenderableDocumentPage } from "./renderableTypes.ts";

export interface PageProgressionTimelinePosition {
	/** Counted from 0 over all documents of the view. */
	pageIndex: number;
	/** Share of that page, below 1. */
	offset: number;
}

export interface PageProgressionTimelineRange {
	start: PageProgressionTimelinePosition;
	end: PageProgressionTimelinePosition;
}

/**
 * Just below 1, so the end of a range still belongs to its last page and doesn't read as the start
 * of the next.
 */
const endOfPage = 1 - Number.EPSILON;

/**
 * Numbers the pages of a view across its documents. With estimated counts, a page's number follows from where it
 * begins in its document. Pages are loaded from the stream itself, so the view doesn't count as busy.
 */
export class ViewPageProgressionTimeline {
	readonly #model: IReaderViewModel;
	readonly #pageStream: PageStream;
	readonly #readerDocuments: readonly IReaderDocument[];
	readonly #readerPublications: readonly IReaderPublication[];
	readonly #pageCounts: readonly number[];
	/** Page index at which each document begins. */
	readonly #startIndexes: readonly number[];
	readonly #totalNumberOfPages: number;
	readonly #type: PageProgressionTimelineType;
	#visibleRange: PageProgressionTimelineRange;

	constructor(
		pageCounts: readonly number[],
		pageStream: PageStream,
		visiblePages: readonly IRenderableDocumentPage[],
		model: IReaderViewModel,
	) {
		this.#model = model;
		this.#pageStream = pageStream;
		this.#readerDocuments = model.getReaderDocuments();
		this.#readerPublications = model.getReaderPublications();
		// Estimates may be fractions or 0, but each document needs a whole page of its own, or two
		// would share a start index. Counts of 2.3, 0 and 4 become 3, 1 and 4, which gives the
		// starts 0, 3 and 4 and a total of 8.
		this.#pageCounts = pageCounts.map((count) => Math.max(1, Math.ceil(count)));
		let total = 0;
		this.#startIndexes = this.#pageCounts.map((count) => {
			total += count;
			return total - count;
		});
		this.#totalNumberOfPages = total;
		this.#type = model.getOptions().pageProgressionTimelineOptions.forceCompleteRendition
			? PageProgressionTimelineType.RENDERED_PAGES
			: PageProgressionTimelineType.ESTIMATED_PAGES;
		// Has to come last, since #getPageIndex reads the documents, counts, start indexes and
		// type set above. It throws for an empty page list.
		this.#visibleRange = this.#getRange(visiblePages);
	}

	/** For embedders. */
	getTimelineType(): PageProgressionTimelineType {
		return this.#type;
	}

	/** For embedders. */
	getTotalNumberOfPages(): number {
		return this.#totalNumberOfPages;
	}

	getVisibleTimelineRange(): PageProgressionTimelineRange {
		const { start, end } = this.#visibleRange;
		return { start: { ...start }, end: { ...end } };
	}

	/** Answers whether the range is another now. */
	updateVisibleTimelineRange(visiblePages: readonly IRenderableDocumentPage[]): boolean {
		const previous = this.#visibleRange;
		this.#visibleRange = this.#getRange(visiblePages);
		const { start, end } = this.#visibleRange;
		// Offsets are the same in each range made here, so the page indexes alone decide.
		return start.pageIndex !== previous.start.pageIndex || end.pageIndex !== previous.end.pageIndex;
	}

	fetchLocatorFromPageIndex(pageIndex: number, snapToSpread?: boolean): Promise<Locator> {
		return this.fetchLocatorFromPosition({ offset: 0, pageIndex }, snapToSpread);
	}

	/** The start of the page; with `snapToSpread` that of the first page beside it. */
	async fetchLocatorFromPosition(
		position: PageProgressionTimelinePosition,
		snapToSpread = true,
	): Promise<Locator> {
		// The offset of the position isn't used. With 8 pages, an index of 12 becomes 7.
		const wanted = clamp(Math.round(position.pageIndex), 0, this.#totalNumberOfPages - 1);
		// Start indexes rise, so the last one not above the wanted page marks its document. With
		// starts 0, 3 and 4, page 3 has two such starts and lies in document 1.
		const documentIndex = this.#startIndexes.filter((start) => start <= wanted).length - 1;
		const readerDocument = this.#readerDocuments[documentIndex];
		if (!readerDocument) {
			throw new EngineError(EngineErrorType.RENDERABLE_DOCUMENT_PAGE_NOT_FOUND, "Page not part of timeline");
		}
		const isReflowable = readerDocument.isReflowable();
		const spreadMode = this.#model.getCurrentRuntimeEntry()?.renderer.getSpreadMode();
		const snaps = snapToSpread && spreadMode === RendererSpreadMode.TWO_PAGES;
		// A document that doesn't reflow can name its place without a loaded page; one is needed
		// only to learn its slot in the spread.
		if (!isReflowable && !snaps) {
			return readerDocument.getLocator();
		}
		const page = isReflowable
			? await this.#loadPageAt(readerDocument, wanted, documentIndex)
			: await this.#pageStream.loadPageByReaderDocumentPageIndex(readerDocument, 0);
		return this.#useAndUnload(page, () =>
			snaps ? this.#fetchSpreadStart(page) : page.getStartContentLocation().getLocator(),
		);
	}

	async fetchPositionFromLocator(
		target: LocatorInput | IContentLocation | IUnresolvedContentLocation,
	): Promise<PageProgressionTimelinePosition> {
		const location = await this.#resolve(target);
		const page = await this.#pageStream.loadPageByContentLocation(location);
		return this.#useAndUnload(page, () => ({ pageIndex: this.#getPageIndex(page), offset: 0 }));
	}

	toJSON() {
		return {
			timelineType: this.#type,
			totalNumberOfPages: this.#totalNumberOfPages,
			visibleTimelineRange: this.getVisibleTimelineRange(),
		};
	}

	#getRange(pages: readonly IRenderableDocumentPage[]): PageProgressionTimelineRange {
		const first = pages[0];
		const last = pages[pages.length - 1];
		if (!first || !last) {
			throw new EngineError(
				EngineErrorType.RENDERABLE_DOCUMENT_PAGE_NOT_FOUND,
				"ViewPageProgressionTimeline received empty page list",
			);
		}
		const startIndex = this.#getPageIndex(first);
		// A blank page beside the last one of a document has no place of its own in it.
		const endIndex = Math.max(startIndex, this.#getPageIndex(last));
		return {
			start: { pageIndex: startIndex, offset: 0 },
			end: { pageIndex: endIndex, offset: endOfPage },
		};
	}

	#getPageIndex(page: IRenderableDocumentPage): number {
		// Documents are matched by identity. For a foreign one the index is -1, both lookups give
		// undefined, and the error below follows.
		const documentIndex = this.#readerDocuments.indexOf(page.getReaderDocument());
		const start = this.#startIndexes[documentIndex];
		const count = this.#pageCounts[documentIndex];
		if (start === undefined || count === undefined) {
			throw new EngineError(EngineErrorType.RENDERABLE_DOCUMENT_PAGE_NOT_FOUND, "Page not part of timeline");
		}
		if (this.#type === PageProgressionTimelineType.RENDERED_PAGES) {
			return start + page.getPageIndex();
		}
		// Scales the share before the page to the estimated count. In a document of 4 pages that
		// starts at 4, a page beginning halfway gets 4 + 2 = 6. A share of 0.95 would round to 4,
		// so it is held at 3, or the number would fall into the next document.
		return start + Math.min(count - 1, Math.max(0, Math.round(getShareBefore(page) * count)));
	}

	/** The caller unloads the page. */
	async #loadPageAt(
		readerDocument: IReaderDocument,
		wanted: number,
		documentIndex: number,
	): Promise<IRenderableDocumentPage> {
		const stream = this.#pageStream;
		const indexInDocument = wanted - (this.#startIndexes[documentIndex] ?? 0);
		let page = await stream.loadPageByReaderDocumentPageIndex(readerDocument, indexInDocument);
		if (this.#type === PageProgressionTimelineType.RENDERED_PAGES) {
			return page;
		}
		// The real pages are more or fewer than estimated: look for the first that has the wanted number.
		const isReached = (candidate: IRenderableDocumentPage) => this.#getPageIndex(candidate) >= wanted;
		// The direction is chosen once, from the first guess. If 8 equal real pages were estimated
		// as 2, page 1 of the document still has number 0, so the search for number 1 goes forward
		// to page 2, whose share of 0.25 rounds up from 0.5.
		const movesForward = !isReached(page);
		try {
			// Going forward also ends at the last page of the document, as no real page may reach
			// the wanted number.
			while (
				movesForward ? !isReached(page) && !stream.isLastPageOfReaderDocument(page) : page.getPageIndex() > 0
			) {
				const neighbour = await (movesForward ? stream.loadNextPage(page) : stream.loadPreviousPage(page));
				// One step too far back: the page in hand is the first with the wanted number, so
				// only the neighbour is let go.
				if (!movesForward && !isReached(neighbour)) {
					stream.unloadPage(neighbour);
					break;
				}
				// Released only once the neighbour is there, so that a failed load leaves exactly
				// one page for the catch block to unload.
				stream.unloadPage(page);
				page = neighbour;
			}
			return page;
		} catch (error) {
			stream.unloadPage(page);
			throw error;
		}
	}

	async #fetchSpreadStart(page: IRenderableDocumentPage): Promise<Locator> {
		const firstSlot =
			this.#model.getPageProgressionDirection() === ReaderViewPageProgressionDirection.RTL
				? PageSpreadSlot.RIGHT
				: PageSpreadSlot.LEFT;
		const stream = this.#pageStream;
		// The first page of the stream has none before it to load, so it counts as the start of
		// its spread whatever its slot.
		if (stream.getExpectedSpreadSlot(page) === firstSlot || stream.isFirstPage(page)) {
			return page.getStartContentLocation().getLocator();
		}
		const previousPage = await stream.loadPreviousPage(page);
		return this.#useAndUnload(previousPage, () => previousPage.getStartContentLocation().getLocator());
	}

	async #useAndUnload<Result>(
		page: IRenderableDocumentPage,
		use: () => Result | Promise<Result>,
	): Promise<Result> {
		try {
			// Without this await, the page would be unloaded while an asynchronous use still needs
			// it.
			return await use();
		} finally {
			this.#pageStream.unloadPage(page);
		}
	}

	async #resolve(
		target: LocatorInput | IContentLocation | IUnresolvedContentLocation,
	): Promise<IContentLocation> {
		if (ReadingSystemUtils.isContentLocation(target)) {
			return target;
		}
		if (ReadingSystemUtils.isUnresolvedContentLocation(target)) {
			return target.resolve();
		}
		// A view shows one publication at most.
		const [publication] = this.#readerPublications;
		if (!publication) {
			throw new EngineError(EngineErrorType.NO_MATCHING_PUBLICATION_FOR_LOCATOR, String(target));
		}
		return (await publication.fetchUnresolvedContentLocation(target)).resolve();
	}
}

/** The share of its document that lies before a page; 0 for a page that is a whole document. */
function getShareBefore(page: IRenderableDocumentPage): number {
	const context = page.getPageFragmentationContext();
	if (!context) {
		return 0;
	}
	const length =
		context.getPageFlowDirection() === PageFlowDirection.TB
			? context.getDocumentHeight()
			: context.getDocumentWidth();
	// A document without length would otherwise give NaN for 0 / 0, which would spoil the page
	// number.
	return length > 0 ? context.getStartOffset() / length : 0;
}
