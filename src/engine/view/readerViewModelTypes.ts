import type {
	NavigationAction,
	ReaderViewGestureType,
	ReaderViewPageProgressionDirection,
} from "../../core/readingsystem/viewEnumerations.ts";
import type { IContentLocation } from "../contracts/content.ts";
import type { IReaderDocument, IReaderPublication } from "../contracts/publication.ts";
import type { EngineEvent, EngineEventType } from "../events/EngineEvent.ts";
import type { EngineEventDispatcher } from "../events/EngineEventDispatcher.ts";
import type { EngineEventListener } from "../events/EngineEventListenerRegistry.ts";
import type { EngineEventMap } from "../events/EngineEventMap.ts";
import type { ReadingSystemEngine } from "../ReadingSystemEngine.ts";
import type { NavigationTarget } from "./navigation/contentLocationResolvers.ts";
import type { NavigationRangeResult } from "./navigation/NavigationRangeResult.ts";
import type { PageStream } from "./pages/PageStream.ts";
import type { ReaderView } from "./ReaderView.ts";
import type { ReaderViewPropertyStore } from "./ReaderViewPropertyStore.ts";
import type { IReaderViewOptions } from "./readerViewOptions.ts";
import type { Dimensions, IRenderableDocumentPage } from "./renderableTypes.ts";
import type { IRenderer, RendererRuntime, ScrollInfo } from "./rendererTypes.ts";
import type { LoadedPageTracker } from "./runtime/LoadedPageTracker.ts";
import type { RendererRuntimeContainer } from "./runtime/RendererRuntimeContainer.ts";
import type { RendererRuntimeHost } from "./runtime/RendererRuntimeHost.ts";

/** One created runtime with all that belongs to it. */
export interface RendererRuntimeEntry {
	container: RendererRuntimeContainer;
	host: RendererRuntimeHost;
	pageStream: PageStream;
	renderer: IRenderer;
	runtime: RendererRuntime;
}

/** What the parts of a reader view, and the players and layers bound to it, call on its model. */
export interface IReaderViewModel {
	/** The registry of events inside the view; delivery is synchronous. */
	addEngineEventListener<Type extends EngineEventType>(
		type: Type,
		listener: EngineEventListener<EngineEventMap[Type]>,
	): void;
	removeEngineEventListener<Type extends EngineEventType>(
		type: Type,
		listener: EngineEventListener<EngineEventMap[Type]>,
	): void;
	emit(event: EngineEvent): void;

	canPerform(action: NavigationAction): boolean;
	getActiveGestureType(): ReaderViewGestureType | null;
	getCurrentRuntimeEntry(): RendererRuntimeEntry | null;
	getEngine(): ReadingSystemEngine;
	getEngineEventDispatcher(): EngineEventDispatcher;
	getHostElement(): HTMLElement | null;
	getLoadedPageTracker(): LoadedPageTracker;
	/** Counts every go-to and every accepted navigation. */
	getNavigationCounter(): number;
	/** Of the last navigation. "navigationRangeResultChanged" tells of a new one. */
	getNavigationRangeResult(): NavigationRangeResult;
	getOptions(): IReaderViewOptions;
	getPageAspectRatio(): number | null;
	getPageProgressionDirection(): ReaderViewPageProgressionDirection | null;
	getPropertyStore(): ReaderViewPropertyStore;
	getReaderDocuments(): readonly IReaderDocument[];
	getReaderPublications(): readonly IReaderPublication[];
	getReaderView(): ReaderView;
	/** Size of the host element when the current runtime was made. For embedders. */
	getReaderViewDimensions(): Dimensions | null;
	getReadingPosition(): IContentLocation | null;
	getVisiblePages(): readonly IRenderableDocumentPage[];
	getVisibleRange(): IContentLocation | null;
	goTo(target: NavigationTarget): Promise<void>;
	isDestroyed(): boolean;
	isGestureAllowed(type: ReaderViewGestureType): boolean;
	isNavigating(): boolean;
	isOffscreenContentRendering(): boolean;
	isRendererTransitioning(): boolean;
	isScrolling(): boolean;
	isVisibleContentRendering(): boolean;
	navigate(
		action: NavigationAction,
		targetLocation?: IContentLocation,
		rangeToKeepInView?: IContentLocation,
	): Promise<void>;
	setActiveGestureType(type: ReaderViewGestureType | null): void;
	setReadingPosition(location: IContentLocation | null, rangeToKeepInView?: IContentLocation): void;

	/** Called by the runtime host. */
	notifyScrollEnded(info: ScrollInfo | null): void;
	notifyScrollHeightChanged(): void;
	notifyScrollStarted(): void;
	setOffscreenContentRendering(rendering: boolean): void;
	setRendererTransitioning(transitioning: boolean): void;
	setVisibleContentRendering(rendering: boolean): void;
	/** Works out again what the view can do next. */
	updateCanPerform(): void;
}
