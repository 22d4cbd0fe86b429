import type { ContentDocumentFlowMode } from "../../core/publication/enumerations.ts";
import type {
	NavigationAction,
	ReaderViewPageProgressionDirection,
	RendererSpreadMode,
} from "../../core/readingsystem/viewEnumerations.ts";
import type { Axis } from "../../core/util/enumerations.ts";
import type { Length } from "../../core/util/LengthUtils.ts";
import type { IContentLocation } from "../contracts/content.ts";
import type { IReaderDocument, IReaderPublication } from "../contracts/publication.ts";
import type { PointerEngineEvent } from "../events/inputEvents.ts";
import type { Drag } from "../input/DragMeter.ts";
import type { CustomReaderViewContent } from "./CustomReaderViewContent.ts";
import type { Dimensions, IRenderableDocumentPage } from "./renderableTypes.ts";

/** Pan and zoom of the pages. Null stands for no transform at rest. */
export interface ActiveTransformData {
	animating: boolean;
	x: number;
	y: number;
	scale: number;
	userGestureActive: boolean;
}

/** Content before, in and after what the reader sees; each a range. */
export interface NavigationContentRanges {
	previous: IContentLocation | null;
	visible: IContentLocation | null;
	next: IContentLocation | null;
}

export interface PossibleNavigationActions {
	previousContentRange: boolean;
	nextContentRange: boolean;
	current: boolean;
	nextRenderablePage: boolean;
	previousRenderablePage: boolean;
}

export interface ScrollInfo {
	scrollDistance: number;
	scrollTop: number;
	userGenerated: boolean;
}

export interface ScrollState {
	rendererClientHeight: number;
	scrollHeight: number;
	scrollTop: number;
	scrolling: boolean;
}

/** Receives what one navigation shows. */
export interface INavigationRangeResult {
	notifyContentRangesChanged(
		ranges: NavigationContentRanges,
		visiblePages: readonly IRenderableDocumentPage[],
		readingPosition?: IContentLocation,
	): void;
	notifyVisibleRangeChanged(
		visibleRange: IContentLocation | null,
		visiblePages: readonly IRenderableDocumentPage[],
	): void;
}

/** A way to show pages. It makes one runtime for each reader view. */
export interface IRenderer {
	/** The runtime builds its elements at once, but loads no page before its first navigation. */
	createRuntime(host: IRendererRuntimeHost): RendererRuntime;
	/** Throws for a runtime of another kind. */
	destroyRuntime(runtime: RendererRuntime): void;
	getName(): string;
	getOptions(): object;
	getSpreadMode(): RendererSpreadMode;
	getSupportedFlowModes(): readonly ContentDocumentFlowMode[];
	/** In square CSS pixels; the view takes the renderer with the largest area. */
	getVisiblePagesArea(
		readerViewDimensions: Dimensions,
		preferredPageAspectRatio: number,
		allFixedLayout: boolean,
	): number;
	/** False where the preferred proportions change nothing. A book then needn't be asked for them. */
	usesPageAspectRatio?(allFixedLayout: boolean): boolean;
	setOptions(options: object): void;
}

/** Places, shows and turns the pages of one reader view. */
export interface RendererRuntime {
	applyTransform(transform: ActiveTransformData | null): void;
	destroy(): void;
	/** The area that shows page content, in reader-view coordinates. */
	getDisplayRect(): DOMRect;
	getPageContainerDimensions(centerSlot: boolean): Dimensions;
	getRenderablePageByElement(element: Element): IRenderableDocumentPage | null;
	getRendererElement(): HTMLElement;
	getSwipeNavigationAxis(): Axis;
	/**
	 * Takes the steps of a swipe; an answer makes the view navigate. A swipe that nothing has followed, since a page
	 * was still turning, comes as its "pointerup" only.
	 */
	handlePointerEngineEvent(event: PointerEngineEvent, drag: Drag): NavigationAction | null;
	isNativePanXAllowed(): boolean;
	isNativePanYAllowed(): boolean;
	/** Settles when the navigation is shown; rejects with "ABORTED" when another one takes over. */
	navigate(
		action: NavigationAction,
		result: INavigationRangeResult,
		targetLocation?: IContentLocation,
		rangeToKeepInView?: IContentLocation,
	): Promise<void>;
	navigateTo(location: IContentLocation, result: INavigationRangeResult): Promise<void>;
	/** For embedders. */
	navigateToStart(result: INavigationRangeResult): Promise<void>;

	/** As far as they are known: they are told when all pages around the view are there. */
	getContentRanges?(): NavigationContentRanges;
	/** Scrolling runtimes only. */
	getScrollState?(): ScrollState | null;
	/** A document changed its height by itself. */
	onContentHeightChanged?(): void;
	onReadingPositionChanged?(location: IContentLocation, rangeToKeepInView?: IContentLocation): void;
	scrollBy?(length: Length): boolean;
	/** Settles when the view knows where the reader is, though he still scrolls. */
	tellPlace?(): Promise<void>;
}

/** What a renderer's runtime may ask of the reader view. */
export interface IRendererRuntimeHost {
	/** For embedders. */
	fetchEstimatedHeightPerReaderDocument(): Promise<number[]>;
	getContentOnLoading(): CustomReaderViewContent;
	getPageProgressionDirection(): ReaderViewPageProgressionDirection;
	getPreferredPageAspectRatio(): number;
	getReaderDocuments(): readonly IReaderDocument[];
	getReaderPublications(): readonly IReaderPublication[];
	getReaderViewDimensions(): Dimensions;
	getReaderViewElement(): HTMLElement;
	isFirstPage(page: IRenderableDocumentPage): boolean;
	isLastPage(page: IRenderableDocumentPage): boolean;
	isLastPageOfReaderDocument(page: IRenderableDocumentPage): boolean;
	isRendererRuntimeVisible(): boolean;
	isSwipeNavigationGestureAllowed(): boolean;

	/** The intention says whether the page is to be shown now. Every loaded page must be unloaded once. */
	loadFirstPage(visibilityIntention: boolean): Promise<IRenderableDocumentPage>;
	loadNextPage(page: IRenderableDocumentPage, visibilityIntention: boolean): Promise<IRenderableDocumentPage>;
	loadPageByContentLocation(
		location: IContentLocation,
		visibilityIntention: boolean,
	): Promise<IRenderableDocumentPage>;
	loadPageByReaderDocumentPageIndex(
		readerDocument: IReaderDocument,
		pageIndex: number,
		visibilityIntention: boolean,
	): Promise<IRenderableDocumentPage>;
	loadPreviousPage(
		page: IRenderableDocumentPage,
		visibilityIntention: boolean,
	): Promise<IRenderableDocumentPage>;
	unloadPage(page: IRenderableDocumentPage): void;

	/** The runtime has asked for every page it needs. */
	notifyPageLoadingComplete(): void;
	notifyPossibleNavigationActions(actions: PossibleNavigationActions): void;
	/** Null for a cancelled scroll. */
	notifyScrollEnded(info: ScrollInfo | null): void;
	notifyScrollHeightChanged(): void;
	notifyScrollStarted(): void;
	notifyTransitionFinished(): void;
	notifyTransitionStarted(): void;
	/** Takes the very promise that a load operation answered. */
	notifyVisibilityIntentionForLoadingPage(
		load: Promise<IRenderableDocumentPage>,
		visibilityIntention: boolean,
	): void;
	/** The runtime shows the pages it means to show. */
	notifyVisiblePagesUpdated(): void;
	setPanZoomAllowed(allowed: boolean): void;
	setSwipeNavigationGestureAllowed(allowed: boolean): void;
}
