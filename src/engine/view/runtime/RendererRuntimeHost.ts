/*
 * Stands between one renderer runtime and the view: load requests go to the page stream, reports
 * go to the view model or to the rendering progress, and plain questions are answered from fixed
 * settings. The load methods share one path, which may wait until the reader has a page, then asks
 * the stream, counts the page and decides whether its rendering is paused. Pages are counted here
 * per runtime, so the view's page tracker hears only of the first load and the last unload of
 * each.
 */
import { LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import {
	type ReaderViewPageProgressionDirection,
	RenderableState,
} from "../../../core/readingsystem/viewEnumerations.ts";
import type { IContentLocation } from "../../contracts/content.ts";
import type { IReaderDocument, IReaderPublication } from "../../contracts/publication.ts";
import { EngineError } from "../../EngineError.ts";
import type { CustomReaderViewContent } from "../CustomReaderViewContent.ts";
import type { PageStream } from "../pages/PageStream.ts";
import type { IReaderViewModel } from "../readerViewModelTypes.ts";
import type { Dimensions, IRenderableDocumentPage } from "../renderableTypes.ts";
import type { IRendererRuntimeHost, PossibleNavigationActions, ScrollInfo } from "../rendererTypes.ts";
import { RenderingProgress } from "./RenderingProgress.ts";

/** Fixed for the runtime's life: a change makes a new runtime. */
export interface RendererRuntimeHostSettings {
	contentOnLoading: CustomReaderViewContent;
	pageProgressionDirection: ReaderViewPageProgressionDirection;
	preferredPageAspectRatio: number;
	readerViewDimensions: Dimensions;
	readerViewElement: HTMLElement;
}

/**
 * The answer until the runtime first reports. Hosts share this object, so it must be replaced, not
 * changed.
 */
const noActions: PossibleNavigationActions = {
	current: false,
	nextContentRange: false,
	nextRenderablePage: false,
	previousContentRange: false,
	previousRenderablePage: false,
};

/** What one renderer runtime sees of the reader view. Once detached it loads nothing and tells nothing more. */
export class RendererRuntimeHost implements IRendererRuntimeHost {
	/**
	 * Becomes null in `detach` and is never set again. Code that resumes after a wait must test it
	 * anew.
	 */
	#model: IReaderViewModel | null;
	readonly #pageStream: PageStream;
	readonly #settings: RendererRuntimeHostSettings;
	readonly #progress: RenderingProgress;
	readonly #readerDocuments: readonly IReaderDocument[];
	readonly #readerPublications: readonly IReaderPublication[];
	/**
	 * How many loads of each page the runtime still holds. An entry goes with the last unload or
	 * at detach.
	 */
	readonly #loadCounts = new Map<IRenderableDocumentPage, number>();
	#rendererRuntimeVisible = false;
	#panZoomAllowed = false;
	#swipeNavigationGestureAllowed = false;
	#possibleActions = noActions;

	constructor(model: IReaderViewModel, pageStream: PageStream, settings: RendererRuntimeHostSettings) {
		this.#model = model;
		this.#pageStream = pageStream;
		this.#settings = settings;
		this.#progress = new RenderingProgress(model, pageStream);
		// Copies, so that the runtime keeps the same lists even if those of the model change
		// later.
		this.#readerDocuments = [...model.getReaderDocuments()];
		this.#readerPublications = [...model.getReaderPublications()];
	}

	loadFirstPage(visible: boolean): Promise<IRenderableDocumentPage> {
		return this.#load(() => this.#pageStream.loadFirstPage(), visible);
	}

	loadNextPage(page: IRenderableDocumentPage, visible: boolean): Promise<IRenderableDocumentPage> {
		return this.#load(() => this.#pageStream.loadNextPage(page), visible);
	}

	loadPreviousPage(page: IRenderableDocumentPage, visible: boolean): Promise<IRenderableDocumentPage> {
		return this.#load(() => this.#pageStream.loadPreviousPage(page), visible);
	}

	loadPageByContentLocation(location: IContentLocation, visible: boolean): Promise<IRenderableDocumentPage> {
		return this.#load(() => this.#pageStream.loadPageByContentLocation(location), visible);
	}

	loadPageByReaderDocumentPageIndex(
		readerDocument: IReaderDocument,
		pageIndex: number,
		visible: boolean,
	): Promise<IRenderableDocumentPage> {
		return this.#load(
			() => this.#pageStream.loadPageByReaderDocumentPageIndex(readerDocument, pageIndex),
			visible,
		);
	}

	/**
	 * A page loaded twice has count 2: the first unload lowers it to 1, the second forgets the
	 * page and tells the tracker. The stream gets both calls, as it was asked to load twice. After
	 * detach the counts are empty, but the stream must still be told, because detaching unloads
	 * nothing there.
	 */
	unloadPage(page: IRenderableDocumentPage): void {
		const loadCount = this.#loadCounts.get(page);
		if (this.#model && loadCount) {
			if (loadCount > 1) {
				this.#loadCounts.set(page, loadCount - 1);
			} else {
				// The state listener comes off first, so that nothing the tracker's listeners or
				// the stream do to the page reaches the progress.
				this.#forgetPage(page);
				this.#model.getLoadedPageTracker().removePage(page);
			}
		}
		this.#pageStream.unloadPage(page);
	}

	/**
	 * This and the next two questions go straight to the stream and are answered even after
	 * detach.
	 */
	isFirstPage(page: IRenderableDocumentPage): boolean {
		return this.#pageStream.isFirstPage(page);
	}

	isLastPage(page: IRenderableDocumentPage): boolean {
		return this.#pageStream.isLastPage(page);
	}

	isLastPageOfReaderDocument(page: IRenderableDocumentPage): boolean {
		return this.#pageStream.isLastPageOfReaderDocument(page);
	}

	fetchEstimatedHeightPerReaderDocument(): Promise<number[]> {
		return this.#pageStream.fetchEstimatedHeightPerReaderDocument();
	}

	getContentOnLoading(): CustomReaderViewContent {
		return this.#settings.contentOnLoading;
	}

	getPageProgressionDirection(): ReaderViewPageProgressionDirection {
		return this.#settings.pageProgressionDirection;
	}

	getPreferredPageAspectRatio(): number {
		return this.#settings.preferredPageAspectRatio;
	}

	getReaderDocuments(): readonly IReaderDocument[] {
		return this.#readerDocuments;
	}

	getReaderPublications(): readonly IReaderPublication[] {
		return this.#readerPublications;
	}

	getReaderViewDimensions(): Dimensions {
		return this.#settings.readerViewDimensions;
	}

	/** The runtime's own container, not the element that the host app gave. */
	getReaderViewElement(): HTMLElement {
		return this.#settings.readerViewElement;
	}

	isRendererRuntimeVisible(): boolean {
		return this.#rendererRuntimeVisible;
	}

	/**
	 * One way: nothing here makes the runtime count as invisible again.
	 */
	setRendererRuntimeVisible(): void {
		this.#rendererRuntimeVisible = true;
	}

	isPanZoomAllowed(): boolean {
		return this.#panZoomAllowed;
	}

	/**
	 * Only stored; unlike a change of the possible actions, this one isn't told to the model.
	 */
	setPanZoomAllowed(allowed: boolean): void {
		this.#panZoomAllowed = allowed;
	}

	isSwipeNavigationGestureAllowed(): boolean {
		return this.#swipeNavigationGestureAllowed;
	}

	setSwipeNavigationGestureAllowed(allowed: boolean): void {
		this.#swipeNavigationGestureAllowed = allowed;
	}

	getPossibleNavigationActions(): PossibleNavigationActions {
		return this.#possibleActions;
	}

	notifyPossibleNavigationActions(actions: PossibleNavigationActions): void {
		if (this.#model) {
			// Stored before the model is told, so that whoever asks during the update gets the new
			// actions. The copy keeps later changes to the runtime's own object out.
			this.#possibleActions = { ...actions };
			this.#model.updateCanPerform();
		}
	}

	notifyScrollStarted(): void {
		this.#model?.notifyScrollStarted();
	}

	notifyScrollEnded(info: ScrollInfo | null): void {
		this.#model?.notifyScrollEnded(info);
	}

	notifyScrollHeightChanged(): void {
		this.#model?.notifyScrollHeightChanged();
	}

	notifyTransitionStarted(): void {
		if (this.#model) {
			this.#progress.notifyTransitionStarted();
		}
	}

	notifyTransitionFinished(): void {
		if (this.#model) {
			this.#progress.notifyTransitionFinished();
		}
	}

	notifyVisiblePagesUpdated(): void {
		if (this.#model) {
			this.#progress.notifyVisiblePagesUpdated();
		}
	}

	notifyPageLoadingComplete(): void {
		if (this.#model) {
			this.#progress.notifyPageLoadingComplete();
		}
	}

	notifyVisibilityIntentionForLoadingPage(load: Promise<IRenderableDocumentPage>, visible: boolean): void {
		if (this.#model) {
			this.#progress.setLoadVisibility(load, visible);
		}
	}

	/** Null when there is nothing to wait for: work behind the page may begin. */
	waitUntilReaderHasPage(): Promise<void> | null {
		return this.#progress.waitUntilReaderHasPage();
	}

	/** False for a runtime that was given up, or only timed out, before its pages had rendered. */
	hasRenderedVisibleContent(): boolean {
		return this.#progress.hasRenderedVisibleContent();
	}

	/** For good. The pages stay loaded in the stream, so that the runtime can be seen until it is destroyed. */
	detach(): void {
		const model = this.#model;
		if (!model) {
			return;
		}
		// Set before anything else, so that calls coming back from the steps below find the host
		// detached already.
		this.#model = null;
		this.#progress.stop();
		// A copy, because forgetting a page deletes it from the map. The second loop needs the
		// full list too.
		const pages = [...this.#loadCounts.keys()];
		for (const page of pages) {
			this.#forgetPage(page);
			page.setRenderingPaused(true);
		}
		// Removing a page emits events. In a loop of its own, their listeners run only when all
		// the pages are forgotten and paused.
		for (const page of pages) {
			model.getLoadedPageTracker().removePage(page);
		}
	}

	#load(start: () => Promise<IRenderableDocumentPage>, visible: boolean): Promise<IRenderableDocumentPage> {
		if (!this.#model) {
			return Promise.reject(new EngineError(LumestraErrorType.ABORTED));
		}
		// A page to be shown now never waits. One loaded ahead waits only if the reader still
		// lacks his page; otherwise the stream is asked at once, within this call.
		const hindrance = visible ? null : this.#progress.waitUntilReaderHasPage();
		const load: Promise<IRenderableDocumentPage> = (hindrance ? this.#startAfter(hindrance, start) : start())
			.then((page) => {
				// Promise callbacks run after the current code has ended, so `load` is assigned by
				// now, although this stands in its own initializer.
				this.#receivePage(page, load);
				return page;
			})
			.finally(() => {
				// Runs after the page was received, so the progress still has the load when it is
				// asked whether the page is held back. Failed loads end here as well.
				if (this.#model) {
					this.#progress.endLoad(load);
				}
			});
		// The progress gets the same promise as the caller, who can later name this load by it to
		// change its visibility. It is added before the callbacks above can end it.
		this.#progress.addLoad(load, visible);
		return load;
	}

	async #startAfter(
		hindrance: Promise<void>,
		start: () => Promise<IRenderableDocumentPage>,
	): Promise<IRenderableDocumentPage> {
		await hindrance;
		// The host may have been detached during the wait; the stream is then never asked, and no
		// page needs unloading.
		if (!this.#model) {
			throw new EngineError(LumestraErrorType.ABORTED);
		}
		const page = await start();
		// The page was cut just now. Its frame gets a task of its own, so that neither takes a frame from the screen.
		await new Promise((resolve) => setTimeout(resolve, 0));
		return page;
	}

	#receivePage(page: IRenderableDocumentPage, load: Promise<IRenderableDocumentPage>): void {
		// A page that the reader sees already may be loaded again for later.
		const heldBack = this.#progress.isHeldBack(load) && page.getState() !== RenderableState.VISIBLE;
		// A page that arrives after detach is paused and left uncounted, yet the runtime still
		// receives it and can unload it through the stream.
		page.setRenderingPaused(!this.#model || heldBack);
		if (this.#model) {
			const loadCount = (this.#loadCounts.get(page) ?? 0) + 1;
			this.#loadCounts.set(page, loadCount);
			page.addStateChangeListener(this.#onPageStateChanged);
			// The tracker counts a page once for each runtime that holds it, which matches the
			// single removal in `unloadPage` or `detach`.
			if (loadCount === 1) {
				this.#model.getLoadedPageTracker().addPage(page);
			}
		}
	}

	/**
	 * Drops all loads of the page at once, whatever the count. It doesn't tell the tracker; the
	 * callers do that afterwards.
	 */
	#forgetPage(page: IRenderableDocumentPage): void {
		this.#loadCounts.delete(page);
		this.#progress.forgetPage(page);
		page.removeStateChangeListener(this.#onPageStateChanged);
	}

	/**
	 * An arrow function in a field keeps `this` and stays the same object, which removing the
	 * listener depends on.
	 */
	readonly #onPageStateChanged = (page: IRenderableDocumentPage): void => {
		this.#progress.onPageStateChanged(page);
	};
}
