/*
 * Walks through the pages of a chapter in a hidden frame and cuts no further than it is asked to.
 * Each cut takes the same path: the engine reflows what remains, the result is recorded, the end
 * of the page is measured, and a page document is built, or null is stored for a skipped page.
 * Looking up a location uses this path too and cuts on until the position is found. Mutation
 * records translate positions between the publication's document and the prepared chapter. Once
 * nothing remains, the frame is removed, and destroying the iterator destroys its pages as well.
 */
import { headOf, insertNode, rootOf } from "../../../core/dom/documentMembers.ts";
import { LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import { PageSpreadSlot } from "../../../core/publication/enumerations.ts";
import type { IContentLocation } from "../../../engine/contracts/content.ts";
import { finishUrgentWork, finishWork } from "../../../engine/support/BackgroundWork.ts";
import type {
	IRenderableDocumentPageIterator,
	PageIteratorContentLocation,
} from "../../../engine/view/renderableTypes.ts";
import type { DomPosition, IEpubLocatorContext, IEpubReaderPublicationOptions } from "../../contracts.ts";
import { forRootElement } from "../../documents/behaviours/behaviourFactories.ts";
import { OpenDetailsBehaviour } from "../../documents/behaviours/OpenDetailsBehaviour.ts";
import { contentRootOf, documentStart, getDocumentEnd } from "../../documents/dom/domPositions.ts";
import { mapDomPositionBackward, mapDomPositionForward } from "../../documents/dom/positionMapping.ts";
import {
	EpubFormatAdapterError,
	EpubFormatAdapterErrorType,
} from "../../documents/EpubFormatAdapterError.ts";
import type { EpubPublicationStorage } from "../../documents/EpubPublicationStorage.ts";
import { createFitToViewportFactory } from "../../documents/layout/page/FitToViewportBehaviour.ts";
import { createShrinkingElementFactory } from "../../documents/layout/page/ShrinkingElementBehaviour.ts";
import { shrinkRoomOfPieces } from "../../documents/layout/width/scaledBlocks.ts";
import { showPostponedDrawings } from "../../documents/longChapters/postponedDrawings.ts";
import type { IProcessedDocument } from "../../documents/preparation/IProcessedDocument.ts";
import { createScriptedPageView } from "../../documents/scripted/scriptedViewPreparation.ts";
import type { EpubRenderableDocument } from "../../documents/view/EpubRenderableDocument.ts";
import { SameOriginDocumentView } from "../../documents/view/SameOriginDocumentView.ts";
import { IframeReflowDocument } from "../reflow/IframeReflowDocument.ts";
import { notePageEnd } from "../reflow/notePageEnd.ts";
import type { ReflowEngine } from "../reflow/ReflowEngine.ts";
import { type ReflowResult, ReflowResultType } from "../reflow/reflowTypes.ts";
import { type DeferredContent, removeHidingStyle } from "./DeferredContent.ts";
import {
	EpubPageFragmentationContext,
	EpubReflowedRenderableDocument,
	type ReflowedPagePlace,
} from "./EpubReflowedRenderableDocument.ts";
import { keepBelowTop } from "./keepBelowTop.ts";
import { PageCuts } from "./PageCuts.ts";
import { ReflowedHtmlProcessedDocument } from "./ReflowedHtmlProcessedDocument.ts";

/** A prepared chapter that is shown whole in a hidden frame of one page's size. */
export interface LaidOutChapter {
	readonly processedDocument: IProcessedDocument;
	readonly renderable: EpubRenderableDocument;
	readonly iframe: HTMLIFrameElement;
	/** Holds the frame. */
	readonly host: HTMLElement;
	readonly deferredContent: DeferredContent;
	/** Finds the elements whose styles count or open quotes; null when there are none. */
	readonly countingSelector: string | null;
	/** What they find is marked before its parent is cut, each with its index. */
	readonly siblingSelectors: readonly string[];
}

/** Cuts a chapter into pages, each when it is asked for. */
export class ReflowedPageIterator implements IRenderableDocumentPageIterator {
	readonly #chapter: LaidOutChapter;
	readonly #engine: ReflowEngine;
	readonly #locatorContext: IEpubLocatorContext;
	readonly #options: IEpubReaderPublicationOptions;
	readonly #storage: EpubPublicationStorage;
	/** The root and head that every page gets a copy of. */
	readonly #shell: Element;
	/**
	 * Can change only until the first cut: an estimate made before that may measure it again.
	 */
	#documentHeight: number;
	readonly #documentWidth: number;
	readonly #cuts = new PageCuts();
	/** Null for pages that were skipped. */
	#pages: (EpubReflowedRenderableDocument | null)[] = [];
	/**
	 * The page that next or skipNext deals with. It can lag behind the pages already cut, because
	 * #findPage cuts without moving it.
	 */
	#nextIndex = 0;
	/** Null once everything is cut. */
	#remaining: IframeReflowDocument | null;
	/** Where the page that was cut last ends, of the height of the document. */
	#endOffset = 0;
	/**
	 * Sum of the page heights measured so far. What is measured as cut off is a total, so this is
	 * subtracted to get the newest page alone.
	 */
	#cutOffHeight = 0;
	#destroyed = false;

	constructor(
		chapter: LaidOutChapter,
		engine: ReflowEngine,
		locatorContext: IEpubLocatorContext,
		options: IEpubReaderPublicationOptions,
		storage: EpubPublicationStorage,
	) {
		this.#chapter = chapter;
		this.#engine = engine;
		this.#locatorContext = locatorContext;
		this.#options = options;
		this.#storage = storage;
		this.#remaining = new IframeReflowDocument(
			chapter.iframe,
			chapter.deferredContent,
			chapter.countingSelector,
			chapter.siblingSelectors,
		);
		const { contentDocument } = chapter.iframe;
		const root = contentDocument && rootOf(contentDocument);
		const contentRoot = contentDocument && contentRootOf(contentDocument);
		if (!root || !contentRoot) {
			throw new EpubFormatAdapterError(
				EpubFormatAdapterErrorType.READER_DOCUMENT_LOAD_ERROR,
				`Content root element not found. path=${chapter.processedDocument.getContentUrl().pathname}`,
			);
		}
		this.#shell = createShell(contentDocument, root);
		keepBelowTop(contentRoot);
		chapter.deferredContent.startMeasuring(contentRoot);
		// Measuring has to be started first. Nothing is cut yet, so what is left is the whole
		// document, as far as its height is known.
		this.#documentHeight = chapter.deferredContent.measure().left;
		this.#documentWidth = contentRoot.scrollWidth;
	}

	/**
	 * There is a next page if a search has already cut one ahead, or if content remains to be cut.
	 */
	hasNext(): boolean {
		return !this.#destroyed && (this.#nextIndex < this.#pages.length || this.#canCut());
	}

	/**
	 * True without asking the engine if the page is already cut or nothing remains. Otherwise the
	 * engine reads on and its answer is returned.
	 */
	prepareNext(): boolean {
		const isCut = this.#nextIndex < this.#pages.length;
		return isCut || !this.#remaining || this.#engine.readOn(this.#remaining);
	}

	/** The iterator destroys its pages with itself. */
	next(): EpubReflowedRenderableDocument | null {
		if (!this.hasNext()) {
			return null;
		}
		// If they are equal, no page was cut ahead, so one is cut now and its document is built.
		if (this.#nextIndex === this.#pages.length) {
			this.#cutPage(true);
		}
		return this.#pages[this.#nextIndex++] ?? null;
	}

	skipNext(): boolean {
		if (!this.hasNext()) {
			return false;
		}
		// A skipped page has to be cut all the same, because the following page starts where it
		// ends. Passing false saves working out its place and building its document.
		if (this.#nextIndex === this.#pages.length) {
			this.#cutPage(false);
		}
		this.#nextIndex++;
		return true;
	}

	/** Does bit by bit what the estimate would do in one go. */
	async prepareEstimate(): Promise<void> {
		await finishUrgentWork(this.#chapter.deferredContent.layOutSample());
	}

	/** A fraction, best before the first cut; 1 when the layout is gone. */
	getEstimatedNumberOfPages(): number {
		const { deferredContent, iframe, processedDocument } = this.#chapter;
		// After the first cut, what is left is no longer the whole chapter. Measuring then would
		// shrink the height that the offsets of the pages refer to.
		if (this.#cuts.pageCount === 0 && iframe.contentDocument) {
			finishWork(deferredContent.layOutSample());
			this.#documentHeight = deferredContent.measure().left;
		}
		const { height } = processedDocument.getContext().getConstrainedPageDimensions();
		// A height of 2500 on pages of 1000 gives 2.5. Without a document in the frame, or with a
		// height of 0, the result is 1.
		return (iframe.contentDocument && this.#documentHeight / height) || 1;
	}

	getPageIteratorContentLocation(location: IContentLocation): PageIteratorContentLocation {
		if (this.#destroyed) {
			throw new EpubFormatAdapterError(LumestraErrorType.ABORTED);
		}
		if (!this.#locatorContext.isEpubContentLocation(location)) {
			throw new EpubFormatAdapterError(
				EpubFormatAdapterErrorType.INCOMPATIBLE_LOCATION,
				"Expected an instance of EpubContentLocation",
			);
		}
		const { processedDocument } = this.#chapter;
		const { start, end, sideBiasBefore } = this.#locatorContext.getPositionsInReaderDocument(
			location,
			processedDocument.getReaderDocument(),
			processedDocument.getSourceDocument(),
		);
		// This may cut pages, so a lookup can take as long as laying out everything up to the
		// location. Pages cut here are kept for next.
		const startIndex = this.#findPage(start, sideBiasBefore, 0);
		// The search for the end begins at the page of the start, so earlier pages are not tried
		// again. Without an end both indexes are the same.
		const endIndex = end ? this.#findPage(end, true, startIndex) : startIndex;
		return {
			getStartPageIndex: () => startIndex,
			getEndPageIndex: () => endIndex,
			isRange: () => end !== undefined,
		};
	}

	destroy(): void {
		if (this.#destroyed) {
			return;
		}
		// Set before anything is taken down, so that hasNext is false from here on and a second
		// call does nothing.
		this.#destroyed = true;
		this.#remaining = null;
		this.#chapter.renderable.destroy();
		this.#chapter.host.remove();
		const pages = this.#pages;
		this.#pages = [];
		// Skipped pages have left null in the list.
		for (const page of pages) {
			page?.destroy();
		}
	}

	#canCut(): boolean {
		return this.#remaining !== null && !this.#remaining.isEmpty();
	}

	/**
	 * Takes one page off the front of what remains and adds one entry to the list, null if the
	 * page isn't wanted.
	 */
	#cutPage(isWanted: boolean): void {
		const remaining = this.#remaining;
		// Read before the reflow: once the cut is recorded, the same call gives the start of the
		// following page.
		const start = isWanted ? this.#getRemainingStart() : null;
		const result = remaining && this.#engine.runReflow(remaining);
		// Without a result nothing is recorded, and the offsets and the list stay as they were.
		if (!result) {
			return;
		}
		// Where the last page ended this one begins, so the offsets of neighbouring pages meet
		// without a gap.
		const startOffset = this.#endOffset;
		// Has to come before the place and the page are made, since both read from the cuts what
		// this page added.
		this.#cuts.addPage(result);
		this.#endOffset = this.#measureEndOffset(result);
		// The place is worked out before the push, so the length of the list is still this page's
		// own index.
		this.#pages.push(start && this.#createPage(result, this.#findPlace(result, start, startOffset)));
		if (remaining.isEmpty()) {
			// Images of the pages have their URLs from the chapter, so only its layout can go.
			this.#remaining = null;
			this.#chapter.host.remove();
		}
	}

	/**
	 * What is known of the height grows with each stretch that is laid out. So a page takes its share of what the last one
	 * left: offsets never go back, and the last page ends where the document does.
	 */
	#measureEndOffset(result: ReflowResult): number {
		const { iframe, deferredContent } = this.#chapter;
		const contentRoot = iframe.contentDocument && contentRootOf(iframe.contentDocument);
		// No break offset means that this was the last page, so it ends at the full height.
		if (result.breakOffset === null || !contentRoot) {
			return this.#documentHeight;
		}
		// Both are run before measuring, so that whatever they change in the rest of the chapter
		// is contained in the numbers.
		shrinkRoomOfPieces(contentRoot);
		keepBelowTop(contentRoot);
		const { cutOff, left } = deferredContent.measure();
		// If 1800 is cut off by now and 1000 was before, this page is 800 high. A total that has
		// shrunk counts as 0, so the offset can't go back.
		const pageHeight = Math.max(0, cutOff - this.#cutOffHeight);
		this.#cutOffHeight += pageHeight;
		// A page of 800 with 2400 left takes 800 / 3200 = 0.25. If the last page ended at 1000 of
		// 5000, this one ends at 1000 + 4000 * 0.25 = 2000. The lower bound of 1 prevents a
		// division by zero.
		const share = pageHeight / Math.max(pageHeight + left, 1);
		return this.#endOffset + (this.#documentHeight - this.#endOffset) * share;
	}

	/** Of the page that was cut last. */
	#findPlace(result: ReflowResult, start: DomPosition, startOffset: number): ReflowedPagePlace {
		const { processedDocument } = this.#chapter;
		const pageIndex = this.#pages.length;
		// A page ends where the next one starts. The last page reaches to the end of the source
		// document, so it also covers whatever the preparation removed there.
		const end =
			result.breakOffset !== null
				? this.#getRemainingStart()
				: getDocumentEnd(processedDocument.getSourceDocument());
		return {
			pageIndex,
			// Where a chapter begins says nothing about its further pages.
			spreadSlot:
				pageIndex === 0
					? processedDocument.getReaderDocument().getSourceContentDocument().getPageSpreadSlot()
					: PageSpreadSlot.AUTO,
			startLocation: this.#locatorContext.createContentLocation(start, null, processedDocument),
			rangeLocation: this.#locatorContext.createContentLocation(start, end, processedDocument),
			fragmentationContext: new EpubPageFragmentationContext(
				this.#documentWidth,
				this.#documentHeight,
				startOffset,
				this.#endOffset,
			),
		};
	}

	#createPage(result: ReflowResult, place: ReflowedPagePlace): EpubReflowedRenderableDocument {
		// The content is completed before it is handed over, because the processed document notes
		// its frames at once and later moves it into the root.
		showPostponedDrawings(result.pageContent);
		notePageEnd(result);
		const processedDocument = new ReflowedHtmlProcessedDocument(
			this.#chapter.processedDocument,
			this.#shell,
			result.pageContent,
			this.#cuts.getPageRecords(place.pageIndex),
		);
		// Decided for each page by the frames it holds, so pages of one chapter can have different
		// kinds of view.
		const view = processedDocument.needsScriptingForIframes()
			? createScriptedPageView(processedDocument, this.#locatorContext, this.#options, this.#storage)
			: this.#createSameOriginView(processedDocument, result);
		return new EpubReflowedRenderableDocument(view, this.#locatorContext, place);
	}

	#createSameOriginView(processedDocument: IProcessedDocument, result: ReflowResult): SameOriginDocumentView {
		const view = new SameOriginDocumentView(
			processedDocument,
			this.#locatorContext,
			this.#options,
			[],
			false,
		);
		view.addBehaviourFactory(forRootElement((root) => new OpenDetailsBehaviour(root)));
		// The rest of the chapter gets the same treatment in #measureEndOffset, but the page has a
		// document of its own and needs it there again.
		view.addBehaviourFactory(forRootElement((root) => ({ attach: () => shrinkRoomOfPieces(root) })));
		const { shrunkElements, shrinkAmountRequiredPx, shrinkAmountRegisteredPx } = result;
		if (shrunkElements.length > 0) {
			view.addBehaviourFactory(createShrinkingElementFactory());
		}
		// Only an emergency result passes on a shortfall: with 30 px required and 12 px
		// registered, 18 px are left for fitting the page. For other results it is 0.
		const missingShrinkage =
			result.type === ReflowResultType.EMERGENCY ? shrinkAmountRequiredPx - shrinkAmountRegisteredPx : 0;
		view.addBehaviourFactory(createFitToViewportFactory(missingShrinkage, processedDocument));
		return view;
	}

	/** The first position that is not cut off, in the document of the publication. */
	#getRemainingStart(): DomPosition {
		if (this.#cuts.pageCount === 0) {
			// What the preparation removed there belongs to the first page.
			return documentStart;
		}
		// The cuts know positions in the prepared chapter. The records lead from the source to the
		// chapter, so they are followed backward.
		return mapDomPositionBackward(
			this.#cuts.getRemainingStart(),
			this.#chapter.processedDocument.getDomMutationRecords(),
		);
	}

	/** Cuts as many pages as it takes. */
	#findPage(sourcePosition: DomPosition, inclusive: boolean, firstPageIndex: number): number {
		const records = this.#chapter.processedDocument.getDomMutationRecords();
		// The search runs on positions in the prepared chapter, so the source position is first
		// led forward through the records.
		const position = mapDomPositionForward(sourcePosition, records, !inclusive);
		let pageIndex = this.#cuts.findPage(position, inclusive, firstPageIndex);
		// Null means that the position is in none of the pages searched so far, so cutting goes on
		// while anything remains.
		while (pageIndex === null && this.#canCut()) {
			const newIndex = this.#cuts.pageCount;
			// Cut as a wanted page, because next may hand it out later and a null entry couldn't
			// be turned into a page any more.
			this.#cutPage(true);
			// Only the new page has to be searched: with three pages cut before, it has index 3
			// and the search starts there.
			pageIndex = this.#cuts.findPage(position, inclusive, newIndex);
		}
		if (pageIndex === null && this.#cuts.pageCount === 0) {
			Logger.logError(
				new EpubFormatAdapterError(
					EpubFormatAdapterErrorType.DOM_MUTATION_RECORDER_ERROR,
					`Failed to map dom position: ${JSON.stringify(sourcePosition)}`,
				),
			);
		}
		// A position that is found nowhere falls back on the last page, index 4 of five pages, or
		// on 0 if there are none.
		return pageIndex ?? Math.max(this.#cuts.pageCount - 1, 0);
	}
}

/**
 * The root is copied without its children and gets a full copy of the head. The body is left out
 * because each page brings its own.
 */
function createShell(document: Document, root: Element): Element {
	const shell = root.cloneNode(false) as Element;
	const head = headOf(document);
	if (head) {
		const copy = head.cloneNode(true) as Element;
		// Works on the copy, so the hidden frame keeps its style while the pages don't inherit it.
		removeHidingStyle(copy);
		insertNode(shell, copy, null);
	}
	return shell;
}
