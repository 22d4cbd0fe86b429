import type { PageSpreadSlot } from "../../core/publication/enumerations.ts";
import type { PageFlowDirection, RenderableState } from "../../core/readingsystem/viewEnumerations.ts";
import type { IContentLocation } from "../contracts/content.ts";
import type { IReaderDocument } from "../contracts/publication.ts";
import type { SelectionChangedEngineEvent } from "../events/documentEvents.ts";
import type { EngineEventDispatcher } from "../events/EngineEventDispatcher.ts";
import type { PageStream } from "./pages/PageStream.ts";
import type { ReaderView } from "./ReaderView.ts";
import type { IReaderViewOptions } from "./readerViewOptions.ts";
import type {
	ActiveTransformData,
	IRenderer,
	NavigationContentRanges,
	RendererRuntime,
} from "./rendererTypes.ts";
import type { VisibleContentRects } from "./VisibleContentRects.ts";

export interface Dimensions {
	width: number;
	height: number;
}

/** CSS property names (in camel case) with their values. */
export type ElementStyle = Readonly<Record<string, string>>;

export type PageStateListener = (page: IRenderableDocumentPage) => void;

/** Rectangles in the coordinates of a page's overlay elements. */
export interface OverlayRects {
	/** Whether the location is a point. */
	collapsed: boolean;
	rects: readonly DOMRectReadOnly[];
}

export interface FocusOptions {
	focusOnPageContainer?: boolean | undefined;
	focusOnPageBodyElement?: boolean | undefined;
	focusNearContentLocation?: boolean | undefined;
}

/** Edges of the three ranges around a scrolled view: above it, in it, below it. */
export type TopOffsets = readonly [number, number, number, number];

/** One page, or one whole document, that a renderer places and shows. */
export interface IRenderableDocumentPage {
	addStateChangeListener(listener: PageStateListener): void;
	createOverlayElement(style: ElementStyle): HTMLElement;
	/** Calling it twice is harmless. */
	destroy(): void;
	destroyOverlayElement(element: HTMLElement): void;
	fetchContentLocationByTopOffset(
		top: number,
		chooseLocationAfterElement?: boolean,
		findShallowestContentLocation?: boolean,
	): Promise<IContentLocation | null>;
	fetchContentRangeByTopOffsets(top: number, bottom: number): Promise<IContentLocation | null>;
	fetchContentRangesByTopOffsets(offsets: TopOffsets): Promise<NavigationContentRanges>;
	fetchOverlayRectsForContentLocation(location: IContentLocation): Promise<OverlayRects>;
	fetchRectsForVisibleContent(
		location: IContentLocation,
		options?: { includeNodeData?: boolean | undefined },
	): Promise<VisibleContentRects>;
	focusOnContentLocation(location: IContentLocation, options: FocusOptions): Promise<void>;
	/** Null for a page that is a whole document. */
	getPageFragmentationContext(): IPageFragmentationContext | null;
	/** Within the reader document. */
	getPageIndex(): number;
	getRangeContentLocation(): IContentLocation;
	getReaderDocument(): IReaderDocument;
	getSpreadSlot(): PageSpreadSlot;
	getStartContentLocation(): IContentLocation;
	getState(): RenderableState;
	getTargetElement(): HTMLElement | null;
	isRenderingCompleted(): boolean;
	isRenderingPaused(): boolean;
	remove(): void;
	removeStateChangeListener(listener: PageStateListener): void;
	renderTo(element: HTMLElement): void;
	setRenderingPaused(paused: boolean): void;
	/** Throws before `renderTo`. */
	setVisible(visible: boolean): void;
}

/** Where a page lies in the laid-out document it was cut from, in CSS pixels. */
export interface IPageFragmentationContext {
	getDocumentHeight(): number;
	getDocumentWidth(): number;
	/** For embedders. */
	getEndOffset(): number;
	getPageFlowDirection(): PageFlowDirection;
	getStartOffset(): number;
}

/** Where a content location lies among the pages of an iterator. */
export interface PageIteratorContentLocation {
	getStartPageIndex(): number;
	/** The start's page index for a point. */
	getEndPageIndex(): number;
	isRange(): boolean;
}

/** Cuts a document into pages, one after the other. */
export interface IRenderableDocumentPageIterator {
	destroy(): void;
	/** Cuts every page up to the location in one go: ask only when the pages exist already. */
	getPageIteratorContentLocation(location: IContentLocation): PageIteratorContentLocation;
	hasNext(): boolean;
	/**
	 * Does a part of the work that the next page takes. When it answers true, the rest is done by `next` or `skipNext`, to be
	 * called at once.
	 */
	prepareNext?(): boolean;
	next(): IRenderableDocumentPage | null;
	/** Counts the next page without making it; false at the end. */
	skipNext(): boolean;
}

/** Values that a reader view broadcasts to every document it shows. */
export interface ReaderViewProperties {
	activeTransform: ActiveTransformData | null;
	clearContentSelection: null;
	contentDocumentEventHandlersEnabled: boolean;
	contentSelectionEnabled: boolean;
}

export type ReaderViewPropertyName = keyof ReaderViewProperties;

export interface ReaderViewPropertyListener {
	onReaderViewPropertyChanged<Name extends ReaderViewPropertyName>(
		name: Name,
		value: ReaderViewProperties[Name],
	): void;
}

/** What a reader document knows of the view that shows it. */
export interface IRenderableDocumentContext {
	addReaderViewPropertyChangedListener(
		name: ReaderViewPropertyName,
		listener: ReaderViewPropertyListener,
	): void;
	/** The engine no longer needs the work done with this context. */
	cancel(): void;
	/** Size that a page of these dimensions gets; without them, the size of a page. */
	getConstrainedPageDimensions(dimensions?: Dimensions): Dimensions;
	getConstrainedPageScaleFactor(dimensions: Dimensions): number;
	getEngineEventDispatcher(): EngineEventDispatcher;
	getPageStream(): PageStream;
	getReaderView(): ReaderView;
	/** Read only. */
	getReaderViewOptions(): IReaderViewOptions;
	getReaderViewProperty<Name extends ReaderViewPropertyName>(name: Name): ReaderViewProperties[Name];
	getRenderer(): IRenderer;
	getRendererRuntime(): RendererRuntime;
	getRenderingSessionId(): number;
	isCanceled(): boolean;
	/** The source doesn't receive its own "clearContentSelection". */
	onSelectionChanged(
		event: SelectionChangedEngineEvent | null,
		source: ReaderViewPropertyListener | null,
	): void;
	removeReaderViewPropertyChangedListener(
		name: ReaderViewPropertyName,
		listener: ReaderViewPropertyListener,
	): void;
	/** For work that waits for something that may never come. */
	readonly whenCanceled: Promise<void>;
}
