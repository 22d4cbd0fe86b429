/*
 * Shows a single page in an absolutely placed element inside the reader view. A navigation asks
 * the host for a page, swaps it for the former one and then reports the visible range and the
 * possible moves to the result and the host. A generation counter settles overlapping navigations:
 * the latest one wins, and an earlier one gives its page back and ends with an ABORTED error.
 * Runtimes share the options object of their renderer, which also keeps a list of them for tests
 * to inspect.
 */
import { LumestraErrorType } from "../../src/core/errors/LumestraError.ts";
import { ContentDocumentFlowMode } from "../../src/core/publication/enumerations.ts";
import { NavigationAction, RendererSpreadMode } from "../../src/core/readingsystem/viewEnumerations.ts";
import type { IContentLocation } from "../../src/engine/contracts/content.ts";
import { EngineError } from "../../src/engine/EngineError.ts";
import type { IRenderableDocumentPage } from "../../src/engine/view/renderableTypes.ts";
import type {
	ActiveTransformData,
	INavigationRangeResult,
	IRenderer,
	IRendererRuntimeHost,
	RendererRuntime,
} from "../../src/engine/view/rendererTypes.ts";

export interface FakeRendererOptions {
	area?: number;
	/** Lays its pages out alike, whatever the book prefers. */
	fillsView?: boolean;
	flowModes?: ContentDocumentFlowMode[];
	name?: string;
	/** A page is shown once this has settled: by default at once. */
	beforeShowing?: () => Promise<void>;
	spreadMode?: RendererSpreadMode;
}

/** Shows one page, without its neighbours. */
export class FakeRenderer implements IRenderer {
	readonly options: FakeRendererOptions;
	/** Every runtime ever made, in order. */
	readonly runtimes: FakeRendererRuntime[] = [];

	constructor(options: FakeRendererOptions = {}) {
		this.options = options;
	}

	createRuntime(host: IRendererRuntimeHost): RendererRuntime {
		const runtime = new FakeRendererRuntime(host, this.options);
		this.runtimes.push(runtime);
		return runtime;
	}

	destroyRuntime = (runtime: RendererRuntime) => runtime.destroy();
	getName = () => this.options.name ?? "fake";
	getOptions = () => this.options;
	getSpreadMode = () => this.options.spreadMode ?? RendererSpreadMode.SINGLE_PAGE;
	getSupportedFlowModes = () => this.options.flowModes ?? [ContentDocumentFlowMode.PAGINATED];
	getVisiblePagesArea = () => this.options.area ?? 1;
	/**
	 * Changes the object passed to the constructor in place. Runtimes hold the same object, so a
	 * new `beforeShowing` also applies to those already made.
	 */
	setOptions = (options: object) => Object.assign(this.options, options);
	usesPageAspectRatio = () => !this.options.fillsView;
}

export class FakeRendererRuntime implements RendererRuntime {
	readonly host: IRendererRuntimeHost;
	readonly element: HTMLElement;
	page: IRenderableDocumentPage | null = null;
	transform: ActiveTransformData | null = null;
	destroyed = false;
	readonly #options: FakeRendererOptions;
	/**
	 * Raised by every navigation that loads a page and by destroy, so that a load still waiting
	 * can tell it has been overtaken.
	 */
	#generation = 0;

	constructor(host: IRendererRuntimeHost, options: FakeRendererOptions) {
		this.host = host;
		this.#options = options;
		const parent = host.getReaderViewElement();
		this.element = parent.ownerDocument.createElement("div");
		this.element.style.cssText = "position: absolute; inset: 0; transform-origin: 0 0";
		parent.append(this.element);
		host.setPanZoomAllowed(true);
		host.setSwipeNavigationGestureAllowed(true);
	}

	navigateToStart = (result: INavigationRangeResult) =>
		this.#show(() => this.host.loadFirstPage(true), result);

	navigateTo = (location: IContentLocation, result: INavigationRangeResult) =>
		this.#show(() => this.host.loadPageByContentLocation(location, true), result);

	/**
	 * Needs a page to start from, so it rejects with ABORTED before the first one is shown.
	 * Content ranges and renderable pages are the same here, as one page is all that is visible.
	 */
	async navigate(action: NavigationAction, result: INavigationRangeResult): Promise<void> {
		const { page } = this;
		if (!page) {
			throw new EngineError(LumestraErrorType.ABORTED);
		}
		switch (action) {
			case NavigationAction.NEXT_RENDERABLE_PAGE:
			case NavigationAction.NEXT_CONTENT_RANGE:
				return this.#show(() => this.host.loadNextPage(page, true), result);
			case NavigationAction.PREVIOUS_RENDERABLE_PAGE:
			case NavigationAction.PREVIOUS_CONTENT_RANGE:
				return this.#show(() => this.host.loadPreviousPage(page, true), result);
			default:
				// Other actions load nothing and start no transition; the page already there is
				// reported again to the new result.
				return this.#report(page, result);
		}
	}

	/**
	 * Loads first and swaps afterwards, so the former page stays visible during the wait and also
	 * when loading fails. A failure reaches the caller after the transition has been ended.
	 */
	async #show(load: () => Promise<IRenderableDocumentPage>, result: INavigationRangeResult): Promise<void> {
		const generation = ++this.#generation;
		this.host.notifyTransitionStarted();
		try {
			const page = await load();
			await this.#options.beforeShowing?.();
			// With two calls in a row, the first holds generation 1 while the counter stands at 2.
			// Its page was never put in place, so it must be unloaded here; nothing else holds it.
			if (generation !== this.#generation) {
				this.host.unloadPage(page);
				throw new EngineError(LumestraErrorType.ABORTED);
			}
			this.#removePage();
			this.page = page;
			page.renderTo(this.element);
			page.setVisible(true);
		} finally {
			// An overtaken call leaves the transition open, because the newer call has yet to end
			// it. After destroy nobody ends it.
			if (generation === this.#generation) {
				this.host.notifyTransitionFinished();
			}
		}
		// The page can be gone again if something called during the swap destroyed the runtime.
		if (this.page) {
			this.#report(this.page, result);
		}
	}

	#report(page: IRenderableDocumentPage, result: INavigationRangeResult): void {
		const range = page.getRangeContentLocation();
		const hasNext = !this.host.isLastPage(page);
		const hasPrevious = !this.host.isFirstPage(page);
		result.notifyVisibleRangeChanged(range, [page]);
		this.host.notifyVisiblePagesUpdated();
		// Neighbouring ranges are always null, even where a next or previous page exists; only the
		// possible actions below tell of those.
		result.notifyContentRangesChanged({ previous: null, visible: range, next: null }, [page]);
		this.host.notifyPageLoadingComplete();
		this.host.notifyPossibleNavigationActions({
			current: true,
			nextContentRange: hasNext,
			nextRenderablePage: hasNext,
			previousContentRange: hasPrevious,
			previousRenderablePage: hasPrevious,
		});
	}

	#removePage(): void {
		if (this.page) {
			this.page.setVisible(false);
			this.host.unloadPage(this.page);
			this.page = null;
		}
	}

	destroy(): void {
		this.destroyed = true;
		// Without this step a load that is still waiting would render its page into the removed
		// element.
		this.#generation++;
		this.#removePage();
		this.element.remove();
	}

	applyTransform = (transform: ActiveTransformData | null) => {
		this.transform = transform;
		// The translation is written before the scale, so x and y are pixels of the view and are
		// not scaled. Null clears the style.
		this.element.style.transform = transform
			? `translate(${transform.x}px, ${transform.y}px) scale(${transform.scale})`
			: "";
	};
	getDisplayRect = () => {
		const { width, height } = this.host.getReaderViewDimensions();
		return new DOMRect(0, 0, width, height);
	};
	getPageContainerDimensions = () => this.host.getReaderViewDimensions();
	/**
	 * The element itself counts as inside, and the answer is still null while no page is shown.
	 */
	getRenderablePageByElement = (element: Element) => (this.element.contains(element) ? this.page : null);
	getRendererElement = () => this.element;
	getSwipeNavigationAxis = () => "X" as const;
	handlePointerEngineEvent: RendererRuntime["handlePointerEngineEvent"] = () => null;
	isNativePanXAllowed = () => false;
	isNativePanYAllowed = () => false;
}
