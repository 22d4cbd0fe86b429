/*
 * Plays the host for a renderer under test, with a single fake document and no real view. Each way
 * of asking for a page ends in one private load method, which hands out pages from a fixed list
 * and counts them, and unloadPage counts them down again. A test can thus see whether the renderer
 * gives back what it took. Some notifications are logged by name in order, and the rest do
 * nothing.
 */
import type { IContentLocation } from "../../src/engine/contracts/content.ts";
import type { IReaderDocument } from "../../src/engine/contracts/publication.ts";
import { CustomReaderViewContent } from "../../src/engine/view/CustomReaderViewContent.ts";
import type { Dimensions, IRenderableDocumentPage } from "../../src/engine/view/renderableTypes.ts";
import type { IRendererRuntimeHost, PossibleNavigationActions } from "../../src/engine/view/rendererTypes.ts";
import type { FakeContentLocation } from "../support/FakeContentLocation.ts";
import { FakePage } from "../support/FakePage.ts";
import { FakeReaderPublication } from "../support/FakeReaderPublication.ts";

export interface FakeRuntimeHostOptions {
	direction?: "LTR" | "RTL";
	dimensions?: Dimensions;
	/** Loads then wait until the test settles them. */
	loadsOnCommand?: boolean;
	pages?: number;
}

/**
 * A load that waits for the test to let it succeed or fail.
 */
interface PendingLoad {
	settle(): void;
	fail(): void;
}

/** One document whose pages the test hands out. It counts what was loaded and not given back. */
export class FakeRuntimeHost implements IRendererRuntimeHost {
	readonly element = document.createElement("div");
	readonly pages: FakePage[];
	/**
	 * In the order they were asked for. A load stays here after it is settled, and settling it
	 * again would count its page twice.
	 */
	readonly pendingLoads: PendingLoad[] = [];
	/**
	 * How often each page is held at present. A page that was given back stays in the map with 0.
	 */
	readonly loadCounts = new Map<IRenderableDocumentPage, number>();
	readonly calls: string[] = [];
	possible: PossibleNavigationActions | null = null;
	readonly #options: FakeRuntimeHostOptions;
	readonly #publication: FakeReaderPublication;

	constructor(options: FakeRuntimeHostOptions = {}) {
		this.#options = options;
		const { pages = 8 } = options;
		this.#publication = new FakeReaderPublication([pages]);
		this.pages = Array.from(
			{ length: pages },
			(_, index) => new FakePage(this.#getDocument(), index, index + 1),
		);
		document.body.append(this.element);
	}

	#getDocument() {
		const [readerDocument] = this.#publication.documents;
		if (!readerDocument) {
			throw new Error("The book has no document.");
		}
		return readerDocument;
	}

	/**
	 * An index outside the list rejects at once, even when loads wait for a command: the page
	 * before the first asks for -1 and fails.
	 */
	#load(index: number): Promise<IRenderableDocumentPage> {
		const page = this.pages[index];
		if (!page) {
			return Promise.reject(new Error(`There is no page ${index}.`));
		}
		// Counts when the page is handed over, not when it is asked for, so waiting and failed
		// loads hold nothing.
		const take = () => {
			this.loadCounts.set(page, (this.loadCounts.get(page) ?? 0) + 1);
			return page;
		};
		if (!this.#options.loadsOnCommand) {
			// The page is taken in a later microtask, so a renderer cannot rely on having it
			// within the same call.
			return Promise.resolve().then(take);
		}
		return new Promise((resolve, reject) => {
			const load = { settle: () => resolve(take()), fail: () => reject(new Error("The page is damaged.")) };
			this.pendingLoads.push(load);
		});
	}

	/**
	 * A page that was loaded twice stays in place after the first return and is removed with the
	 * second. One return too many throws, so that the test fails where it happens.
	 */
	unloadPage(page: IRenderableDocumentPage): void {
		const count = (this.loadCounts.get(page) ?? 0) - 1;
		if (count < 0) {
			throw new Error(`Page ${page} was given back twice.`);
		}
		this.loadCounts.set(page, count);
		if (count === 0) {
			page.remove();
		}
	}

	countLoadedPages = () => [...this.loadCounts.values()].reduce((sum, count) => sum + count, 0);
	loadFirstPage = () => this.#load(0);
	loadNextPage = (page: IRenderableDocumentPage) => this.#load(page.getPageIndex() + 1);
	loadPreviousPage = (page: IRenderableDocumentPage) => this.#load(page.getPageIndex() - 1);
	loadPageByContentLocation = (location: IContentLocation) =>
		this.#load((location as FakeContentLocation).getStartIn(this.#getDocument()));
	/**
	 * The document can be ignored because there is just one.
	 */
	loadPageByReaderDocumentPageIndex = (_: IReaderDocument, pageIndex: number) => this.#load(pageIndex);
	isFirstPage = (page: IRenderableDocumentPage) => page.getPageIndex() === 0;
	isLastPage = (page: IRenderableDocumentPage) => page.getPageIndex() === this.pages.length - 1;
	/**
	 * With one document both questions have the same answer. Fields are set from top to bottom, so
	 * this line must stay below isLastPage.
	 */
	isLastPageOfReaderDocument = this.isLastPage;

	fetchEstimatedHeightPerReaderDocument = async () => [];
	getContentOnLoading = () => new CustomReaderViewContent("");
	getPageProgressionDirection = () => this.#options.direction ?? "LTR";
	getPreferredPageAspectRatio = () => 2 / 3;
	getReaderDocuments = () => this.#publication.documents;
	getReaderPublications = () => [this.#publication];
	getReaderViewDimensions = () => this.#options.dimensions ?? { width: 600, height: 400 };
	getReaderViewElement = () => this.element;
	isRendererRuntimeVisible = () => false;
	isSwipeNavigationGestureAllowed = () => true;

	notifyPageLoadingComplete = () => this.calls.push("pageLoadingComplete");
	notifyPossibleNavigationActions = (actions: PossibleNavigationActions) => {
		this.possible = actions;
	};
	notifyScrollEnded = () => {};
	notifyScrollHeightChanged = () => {};
	notifyScrollStarted = () => {};
	notifyTransitionFinished = () => this.calls.push("transitionFinished");
	notifyTransitionStarted = () => this.calls.push("transitionStarted");
	notifyVisibilityIntentionForLoadingPage = () => {};
	notifyVisiblePagesUpdated = () => this.calls.push("visiblePagesUpdated");
	setPanZoomAllowed = () => {};
	setSwipeNavigationGestureAllowed = () => {};
}
