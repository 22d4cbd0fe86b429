/*
 * Opens documents on demand and hands out their pages, while subclasses decide which page follows
 * which. A load goes through #getEntry, which finds or creates the entry of a document, and the
 * entry makes the pages and counts their users. Giving a page back, like opening another document,
 * lets go of older entries that nobody uses. Documents are known by their index in readerDocuments
 * throughout. setRuntime has to come before the first load, count or height estimate, since each
 * needs a context built on the runtime; after destroy() they fail as aborted.
 */
import { LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import { ContentDocumentFlowMode, PageSpreadSlot } from "../../../core/publication/enumerations.ts";
import type { IContentLocation } from "../../contracts/content.ts";
import type { IReaderDocument } from "../../contracts/publication.ts";
import { EngineError, EngineErrorType } from "../../EngineError.ts";
import type { CustomReaderViewContent } from "../CustomReaderViewContent.ts";
import type { IReaderViewModel } from "../readerViewModelTypes.ts";
import type { IRenderableDocumentContext, IRenderableDocumentPage } from "../renderableTypes.ts";
import type { IRenderer, RendererRuntime } from "../rendererTypes.ts";
import { CustomContentPage } from "./CustomContentPage.ts";
import { PageCounter } from "./PageCounter.ts";
import { PageStreamDocumentEntry } from "./PageStreamDocumentEntry.ts";
import { createRenderableDocumentContext } from "./renderableDocumentContext.ts";

export interface PageStreamContents {
	/**
	 * Serves as the blank page of subclasses and also as the only page of a document without
	 * content.
	 */
	emptyPage: CustomReaderViewContent;
	loadError: CustomReaderViewContent;
}

/** So many of the documents opened last stay open without use, since readers turn back and forth. */
const maxIdleDocuments = 2;

/** What failed as the reader's own page is no older when he sees it. */
const freshFailureMs = 2000;

/** Those that were loaded again without being asked. One that fails for good costs that only once. */
const retriedDocuments = new WeakSet<IReaderDocument>();

let lastRenderingSessionId = 0;

/**
 * The pages of all documents of a view as one sequence, for one renderer runtime. Every load counts until the
 * page is given back.
 */
export abstract class PageStream {
	protected readonly readerDocuments: readonly IReaderDocument[];
	readonly #model: IReaderViewModel;
	readonly #renderer: IRenderer;
	readonly #contents: PageStreamContents;
	/**
	 * Differs for each stream, and all contexts of one stream carry the same number, those for
	 * counting included.
	 */
	readonly #renderingSessionId = ++lastRenderingSessionId;
	readonly #pageCounter: PageCounter;
	/**
	 * Outlives the entries, so that the length of a document stays known after it was closed.
	 */
	readonly #numbersOfPages = new Map<number, number>();
	/**
	 * In the order of opening, oldest first, which #releaseIdleEntries relies on.
	 */
	#entries: PageStreamDocumentEntry[] = [];
	#runtime: RendererRuntime | null = null;
	#destroyed = false;

	constructor(model: IReaderViewModel, renderer: IRenderer, contents: PageStreamContents) {
		this.#model = model;
		this.#renderer = renderer;
		this.#contents = contents;
		// Indexes count only the documents left here, so they may differ from positions in the
		// model's own list.
		this.readerDocuments = model.getReaderDocuments().filter((document) => document.isRenderable());
		// The callback must not run yet: there is no runtime at this point, and #createContext
		// would throw.
		this.#pageCounter = new PageCounter(
			model.getReaderView().getReadingSystemEngine(),
			renderer,
			(document) => this.#createContext(document),
		);
	}

	abstract loadFirstPage(): Promise<IRenderableDocumentPage>;
	abstract loadNextPage(page: IRenderableDocumentPage): Promise<IRenderableDocumentPage>;
	abstract loadPreviousPage(page: IRenderableDocumentPage): Promise<IRenderableDocumentPage>;
	abstract loadPageByContentLocation(location: IContentLocation): Promise<IRenderableDocumentPage>;
	/** The document's last page for an index beyond it. */
	abstract loadPageByReaderDocumentPageIndex(
		readerDocument: IReaderDocument,
		pageIndex: number,
	): Promise<IRenderableDocumentPage>;
	abstract unloadPage(page: IRenderableDocumentPage): void;
	abstract isFirstPage(page: IRenderableDocumentPage): boolean;
	abstract isLastPage(page: IRenderableDocumentPage): boolean;
	abstract isLastPageOfReaderDocument(page: IRenderableDocumentPage): boolean;
	/** Those not yet given back. */
	abstract getLoadedPages(): IRenderableDocumentPage[];

	/** Where the page would stand if it were shown now. Asking the page itself settles that for its whole document. */
	getExpectedSpreadSlot(page: IRenderableDocumentPage): PageSpreadSlot {
		return page.getSpreadSlot();
	}

	/** The renderer makes its runtime with a host that already needs the stream, so it comes later. */
	setRuntime(runtime: RendererRuntime): void {
		this.#runtime = runtime;
	}

	/** For embedders. */
	isReaderDocumentLoaded(readerDocument: IReaderDocument): boolean {
		// True as soon as the document was opened, even before it has a page, and as long as it
		// stays open idle. An unknown document gets -1, which no entry has.
		return this.#findEntry(this.readerDocuments.indexOf(readerDocument)) !== undefined;
	}

	/** Whether the view has a newer layout: the phone was turned, say. */
	isReplaced(): boolean {
		const entry = this.#model.getCurrentRuntimeEntry();
		return entry !== null && entry.pageStream !== this;
	}

	async fetchNumberOfPagesPerReaderDocument(
		estimate: boolean,
		onProgress: (progress: number) => void,
	): Promise<number[]> {
		this.#throwIfDestroyed();
		return this.#pageCounter.fetchNumberOfPages(this.readerDocuments, estimate, onProgress);
	}

	async fetchEstimatedHeightPerReaderDocument(): Promise<number[]> {
		this.#throwIfDestroyed();
		// Unlike in page counting, one document that fails makes the whole call fail.
		return Promise.all(
			this.readerDocuments.map((document) => document.fetchEstimatedHeight(this.#createContext(document))),
		);
	}

	stopPageCounting(): void {
		// The counter can't be started again, but pages can still be loaded.
		this.#pageCounter.stop();
	}

	destroy(): void {
		if (this.#destroyed) {
			return;
		}
		// Set before the entries are released, so that nothing called on the way can open a new
		// one or ask for a refresh.
		this.#destroyed = true;
		for (const entry of this.#entries) {
			entry.release();
		}
		this.#entries = [];
		this.#pageCounter.stop();
		this.#runtime = null;
	}

	/**
	 * Being async turns what #getEntry throws into a rejection, so callers have one way of failing
	 * to handle.
	 */
	protected async loadDocumentPage(
		documentIndex: number,
		pageIndex: number,
	): Promise<IRenderableDocumentPage> {
		return this.#getEntry(documentIndex).loadPage(pageIndex);
	}

	protected async loadLastDocumentPage(documentIndex: number): Promise<IRenderableDocumentPage> {
		return this.#getEntry(documentIndex).loadLastPage();
	}

	protected async loadDocumentPageByLocation(location: IContentLocation): Promise<IRenderableDocumentPage> {
		const [firstDocument, ...laterDocuments] = location.getReaderDocuments();
		const index = firstDocument ? this.readerDocuments.indexOf(firstDocument) : -1;
		if (index >= 0) {
			// The end doesn't matter, and looking for it could cut the whole document.
			return this.#getEntry(index).loadPageByContentLocation(
				location.isRange() ? location.collapseToStart() : location,
			);
		}
		// The location starts in a document that isn't in this stream, so the next one that is
		// stands in with its first page. For a location over A, B and C with only C in the stream,
		// that is page 0 of C. If there is none, -1 makes #getEntry throw.
		const shownDocument = laterDocuments.find((document) => this.readerDocuments.includes(document));
		return this.loadDocumentPage(shownDocument ? this.readerDocuments.indexOf(shownDocument) : -1, 0);
	}

	protected unloadDocumentPage(page: IRenderableDocumentPage): void {
		// A page whose entry is gone is passed over, since releasing the entry has already
		// destroyed it.
		this.#findEntryOfPage(page)?.unloadPage(page);
		this.#releaseIdleEntries();
	}

	protected getDocumentIndex(page: IRenderableDocumentPage): number {
		return this.readerDocuments.indexOf(page.getReaderDocument());
	}

	protected isLastDocumentPage(page: IRenderableDocumentPage): boolean {
		// False also while the document may still get more pages, and for a page that isn't loaded
		// any more. Callers who need to tell these apart call assertPageLoaded first.
		return this.#findEntryOfPage(page)?.isLastPage(page) ?? false;
	}

	/** Null until all pages of the document were made once. */
	protected getNumberOfDocumentPages(documentIndex: number): number | null {
		// A document opened again has no number until it is complete, so the one remembered from
		// its former entry fills in.
		return (
			this.#findEntry(documentIndex)?.getNumberOfPages() ?? this.#numbersOfPages.get(documentIndex) ?? null
		);
	}

	protected getDocumentPagesInUse(): IRenderableDocumentPage[] {
		return this.#entries.flatMap((entry) => entry.getPagesInUse());
	}

	/** Throws for a page that isn't loaded any more, since its neighbours can't be told. */
	protected assertPageLoaded(page: IRenderableDocumentPage): void {
		this.#throwIfDestroyed();
		if (!this.#findEntryOfPage(page)) {
			throw new EngineError(EngineErrorType.RENDERABLE_DOCUMENT_PAGE_NOT_LOADED);
		}
	}

	protected createBlankPage(
		readerDocument: IReaderDocument,
		pageIndex: number,
		spreadSlot: PageSpreadSlot,
		startContentLocation: IContentLocation,
	): CustomContentPage {
		const content = this.#contents.emptyPage;
		return new CustomContentPage({ content, pageIndex, readerDocument, spreadSlot, startContentLocation });
	}

	#createContext(readerDocument: IReaderDocument): IRenderableDocumentContext {
		if (!this.#runtime) {
			throw new EngineError(
				EngineErrorType.INTERNAL_PAGE_STREAM_ERROR,
				"RendererRuntime required before loading pages.",
			);
		}
		return createRenderableDocumentContext(
			{
				engineEventDispatcher: this.#model.getEngineEventDispatcher(),
				pageStream: this,
				propertyStore: this.#model.getPropertyStore(),
				readerView: this.#model.getReaderView(),
				readerViewOptions: this.#model.getOptions(),
				renderer: this.#renderer,
				renderingSessionId: this.#renderingSessionId,
				runtime: this.#runtime,
			},
			readerDocument,
		);
	}

	/** Behind another page a document may fail for a moment that is long over when the reader gets there. */
	#createRetry(readerDocument: IReaderDocument): () => void {
		// Runs when the error page is made, so this is the time of the failure and not that of its
		// showing.
		const failureTime = performance.now();
		let isUnseen = true;
		return () => {
			// Only the first showing can count as late. A failure first seen after 500 ms is fresh
			// and never leads to a refresh, however often the page is shown later; one first seen
			// after 5000 ms does.
			const isLate = isUnseen && performance.now() - failureTime > freshFailureMs;
			isUnseen = false;
			if (isLate && !this.#destroyed && !retriedDocuments.has(readerDocument)) {
				// Noted before the refresh, so that a document that fails again finds itself in
				// the set and isn't loaded in a loop.
				retriedDocuments.add(readerDocument);
				this.#model.getReaderView().refresh(true);
			}
		};
	}

	#findEntry(documentIndex: number): PageStreamDocumentEntry | undefined {
		// An entry releases itself when its document is aborted and stays in the list until the
		// next sweep. Skipping it here lets #getEntry open the document anew.
		return this.#entries.find((entry) => entry.index === documentIndex && !entry.isReleased());
	}

	#findEntryOfPage(page: IRenderableDocumentPage): PageStreamDocumentEntry | undefined {
		const entry = this.#findEntry(this.getDocumentIndex(page));
		// The document may have been closed and opened again since. A page of the former entry was
		// destroyed with it and must not pass for one of the new entry.
		return entry?.hasPage(page) ? entry : undefined;
	}

	#getEntry(documentIndex: number): PageStreamDocumentEntry {
		this.#throwIfDestroyed();
		const existing = this.#findEntry(documentIndex);
		if (existing) {
			return existing;
		}
		// Nothing is found for -1 or an index past the end, nor for index 0 when the view has no
		// renderable documents.
		const readerDocument = this.readerDocuments[documentIndex];
		if (!readerDocument) {
			throw new EngineError(
				EngineErrorType.INTERNAL_PAGE_STREAM_ERROR,
				"Reader document not part of renderable stream",
			);
		}
		const entry = new PageStreamDocumentEntry({
			context: this.#createContext(readerDocument),
			createEmptyPage: () =>
				this.createBlankPage(readerDocument, 0, PageSpreadSlot.AUTO, readerDocument.getContentLocation()),
			createErrorPage: (pageIndex, startContentLocation) =>
				new CustomContentPage({
					content: this.#contents.loadError,
					onFailureShown: this.#createRetry(readerDocument),
					pageIndex,
					readerDocument,
					spreadSlot: PageSpreadSlot.AUTO,
					startContentLocation,
				}),
			index: documentIndex,
			paginated:
				this.#renderer.getSupportedFlowModes().includes(ContentDocumentFlowMode.PAGINATED) &&
				readerDocument.isReflowable(),
			readerDocument,
		});
		this.#entries.push(entry);
		// The new entry has no users yet, but as the last in the list it is among those that are
		// kept.
		this.#releaseIdleEntries();
		return entry;
	}

	#releaseIdleEntries(): void {
		// With four entries this is 2, so those at 0 and 1 are released unless in use; with two or
		// fewer nothing is. Using an old entry again doesn't move it back in the list.
		const firstKept = this.#entries.length - maxIdleDocuments;
		this.#entries = this.#entries.filter((entry, position) => {
			const numberOfPages = entry.getNumberOfPages();
			// An entry that isn't complete leaves an older number untouched. For a document that
			// failed, the number includes its error page.
			if (numberOfPages !== null) {
				this.#numbersOfPages.set(entry.index, numberOfPages);
			}
			if (position < firstKept && !entry.isInUse()) {
				entry.release();
			}
			return !entry.isReleased();
		});
	}

	#throwIfDestroyed(): void {
		if (this.#destroyed) {
			throw new EngineError(LumestraErrorType.ABORTED);
		}
	}
}
