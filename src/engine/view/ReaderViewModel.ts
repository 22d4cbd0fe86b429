/*
 * Builds the parts of a reader view, holds what they share and lets them reach each other. A part
 * gets the model, changes its own state and emits an event here, and other parts answer to it; the
 * listeners are called through one registry. Rendering runs from `renderTo` over the choice of a
 * renderer to a runtime entry, whose reports come back as visible range, visible pages and reading
 * position. Changes to host element, documents or renderers are followed by `updateCanPerform`, so
 * that the possible actions stay in step. The order in which the parts are built and taken apart
 * matters.
 */
import { InternalError } from "../../core/errors/InternalError.ts";
import { Logger } from "../../core/logging/Logger.ts";
import type {
	NavigationAction,
	ReaderViewGestureType,
	ReaderViewPageProgressionDirection,
} from "../../core/readingsystem/viewEnumerations.ts";
import type { IContentLocation } from "../contracts/content.ts";
import type { IReaderDocument, IReaderPublication } from "../contracts/publication.ts";
import { EngineError, EngineErrorType } from "../EngineError.ts";
import type { EngineEvent, EngineEventType } from "../events/EngineEvent.ts";
import { EngineEventDispatcher } from "../events/EngineEventDispatcher.ts";
import {
	deliverToListeners,
	type EngineEventListener,
	EngineEventListenerRegistry,
} from "../events/EngineEventListenerRegistry.ts";
import type { EngineEventMap } from "../events/EngineEventMap.ts";
import { InternalReaderViewEvent } from "../events/internalReaderViewEvents.ts";
import type { ReadingSystemEngine } from "../ReadingSystemEngine.ts";
import type { NavigationTarget } from "./navigation/contentLocationResolvers.ts";
import type { NavigationRangeResult, VisibleRangeReport } from "./navigation/NavigationRangeResult.ts";
import { type GoToOptions, ViewNavigation } from "./navigation/ViewNavigation.ts";
import type { ReaderView } from "./ReaderView.ts";
import { ReaderViewPropertyStore } from "./ReaderViewPropertyStore.ts";
import { ReadingPositionFocusTask } from "./ReadingPositionFocusTask.ts";
import { RendererSwitch } from "./RendererSwitch.ts";
import type { IReaderViewModel, RendererRuntimeEntry } from "./readerViewModelTypes.ts";
import type { IReaderViewOptions } from "./readerViewOptions.ts";
import type { Dimensions, FocusOptions, IRenderableDocumentPage } from "./renderableTypes.ts";
import type { ScrollInfo } from "./rendererTypes.ts";
import { LoadedPageTracker } from "./runtime/LoadedPageTracker.ts";
import { ReaderViewTransformModel } from "./transform/ReaderViewTransformModel.ts";
import { ViewActivity } from "./ViewActivity.ts";
import { ViewCapabilities } from "./ViewCapabilities.ts";
import { ViewContents } from "./ViewContents.ts";
import { ViewDocuments } from "./ViewDocuments.ts";
import { ViewGestures } from "./ViewGestures.ts";
import { chooseReadingPosition, ViewPosition } from "./ViewPosition.ts";
import { ViewRefresh } from "./ViewRefresh.ts";
import type { VisibleContentRects } from "./VisibleContentRects.ts";
import { type VisibleContentOptions, VisiblePage } from "./VisiblePage.ts";

const noUserSelectClass = "lumestra-readerview--no-user-select";

/** The centre of a reader view: its parts work through it and learn of each other's changes by its events. */
export class ReaderViewModel implements IReaderViewModel {
	readonly #engine: ReadingSystemEngine;
	readonly #readerView: ReaderView;
	/**
	 * Initialised before the parts that receive `this` below, so they can already add listeners in
	 * their constructors.
	 */
	readonly #listeners = new EngineEventListenerRegistry();
	readonly #activity: ViewActivity;
	/**
	 * Created before the constructor body runs: at this time the options, the renderers and the
	 * navigation are undefined, so the constructors of parts made here must only store the model.
	 */
	readonly #capabilities = new ViewCapabilities(this);
	readonly #position: ViewPosition;
	readonly #navigation: ViewNavigation;
	readonly #renderers: RendererSwitch;
	readonly #documents = new ViewDocuments(this);
	readonly #refresh: ViewRefresh;
	readonly #transformModel: ReaderViewTransformModel;
	/**
	 * The transform model doesn't exist yet at this point. The function looks it up when it is
	 * called, which must not happen before the constructor has assigned it.
	 */
	readonly #gestures = new ViewGestures(this, () => !this.#transformModel.getMatrix().isIdentity());
	readonly #propertyStore: ReaderViewPropertyStore;
	readonly #loadedPageTracker: LoadedPageTracker;
	readonly #eventDispatcher: EngineEventDispatcher;
	readonly #contents = new ViewContents();
	/**
	 * Complete options; filling in what a caller left out is done before they get here.
	 */
	#options: IReaderViewOptions;
	#hostElement: HTMLElement | null = null;
	/**
	 * The latest task, possibly already finished.
	 */
	#focusTask: ReadingPositionFocusTask | null = null;
	#destroyed = false;

	constructor(engine: ReadingSystemEngine, readerView: ReaderView, options: IReaderViewOptions) {
		// An arrow function keeps `this`, so parts that get only the function can still emit
		// through the model.
		const emit = (event: EngineEvent) => this.emit(event);
		this.#engine = engine;
		this.#readerView = readerView;
		this.#options = options;
		this.#activity = new ViewActivity(readerView, emit);
		this.#position = new ViewPosition(readerView, emit);
		this.#navigation = new ViewNavigation(this);
		// Needs the activity, and the refresh in turn needs the renderers; in another order one of
		// them would be handed undefined.
		this.#renderers = new RendererSwitch(this, this.#activity);
		this.#refresh = new ViewRefresh(this, this.#renderers);
		// First of all listeners: a navigation after a change of the runtime relies on a view without transform.
		this.#transformModel = new ReaderViewTransformModel(this);
		// Starts out with the active transform, so the transform model has to exist before it.
		this.#propertyStore = new ReaderViewPropertyStore(this, this.#transformModel.getActiveTransform());
		this.#loadedPageTracker = new LoadedPageTracker(this);
		this.#eventDispatcher = new EngineEventDispatcher(this);
		// Carries a changed transform to the pages. Without a runtime there is nothing to apply it
		// to, and the change is not kept for later here.
		this.addEngineEventListener("activeTransformChanged", () =>
			this.getCurrentRuntimeEntry()?.runtime.applyTransform(this.#transformModel.getActiveTransform()),
		);
		// Also called when a runtime goes away; navigation then receives null.
		this.addEngineEventListener("activeRendererRuntimeConfigChanged", () =>
			this.#navigation.handleRuntimeChange(this.getCurrentRuntimeEntry()),
		);
	}

	destroy(): void {
		if (this.#destroyed) {
			return;
		}
		// Set ahead of the teardown, so that a `destroy` or `renderTo` called by a listener on the
		// way finds the view already ended.
		this.#destroyed = true;
		// Stopped first, so that no pending refresh lays out pages while the rest is taken apart.
		this.#refresh.destroy();
		// Needs the host element to empty it, which is why that reference is cleared only at the
		// end.
		this.tearDown();
		this.#loadedPageTracker.destroy();
		this.#focusTask?.destroy();
		this.#navigation.destroy();
		this.#renderers.forget();
		this.#documents.forget();
		this.#position.forget();
		this.#transformModel.destroy();
		this.#hostElement = null;
	}

	isDestroyed(): boolean {
		return this.#destroyed;
	}

	// Events inside the view

	addEngineEventListener<Type extends EngineEventType>(
		type: Type,
		listener: EngineEventListener<EngineEventMap[Type]>,
	): void {
		this.#listeners.add(type, listener);
	}

	removeEngineEventListener<Type extends EngineEventType>(
		type: Type,
		listener: EngineEventListener<EngineEventMap[Type]>,
	): void {
		this.#listeners.remove(type, listener);
	}

	emit(event: EngineEvent): void {
		// Takes the listeners for the event's type only; the host's listeners are registered on
		// the view and not here.
		deliverToListeners(event, this.#listeners.get(event.type));
	}

	// Parts

	getEngine(): ReadingSystemEngine {
		return this.#engine;
	}

	getReaderView(): ReaderView {
		return this.#readerView;
	}

	getEngineEventDispatcher(): EngineEventDispatcher {
		return this.#eventDispatcher;
	}

	getLoadedPageTracker(): LoadedPageTracker {
		return this.#loadedPageTracker;
	}

	getPropertyStore(): ReaderViewPropertyStore {
		return this.#propertyStore;
	}

	getTransformModel(): ReaderViewTransformModel {
		return this.#transformModel;
	}

	// Options and contents

	getOptions(): IReaderViewOptions {
		return this.#options;
	}

	setOptions(options: IReaderViewOptions): void {
		this.#options = options;
		// The new options are in place by now, so a listener that reads `getOptions` gets them.
		// The forced refresh comes after the parts have adjusted.
		this.emit(new InternalReaderViewEvent("readerViewOptionsChanged"));
		this.refresh(true);
	}

	getContents(): ViewContents {
		return this.#contents;
	}

	setContentSelectionEnabled(enabled: boolean): void {
		// Dragging the mouse would mean both selecting and swiping. This only warns; the setting
		// is made all the same.
		if (this.#options.gestureOptions.swipeNavigation.pointerTypes.mouse) {
			Logger.logWarning(
				"Enabling content selection while allowing mouse swipe navigation might give unwanted behaviour",
			);
		}
		this.#propertyStore.set("contentSelectionEnabled", enabled);
		// Without a host element only the store keeps the setting, and `renderTo` puts the class
		// on the next element from there.
		this.#hostElement?.classList.toggle(noUserSelectClass, !enabled);
	}

	// Host element

	getHostElement(): HTMLElement | null {
		return this.#hostElement;
	}

	getReaderViewDimensions(): Dimensions | null {
		return this.#renderers.getReaderViewDimensions();
	}

	renderTo(element: HTMLElement | null): void {
		// Runs for null and for a destroyed view too, so content is removed in either case before
		// anything else is decided.
		this.tearDown();
		if (this.#destroyed) {
			return;
		}
		// One missing dimension is enough: an element of 800 by 0 pixels is refused just as one of
		// 0 by 0. Null skips the check, because it only detaches.
		if (element && (element.clientWidth === 0 || element.clientHeight === 0)) {
			throw new EngineError(
				EngineErrorType.INVALID_VIEW_OPERATION,
				"ReaderView.renderTo() called with non-displayed element or it has no dimensions. " +
					`(width: ${element.clientWidth}px, height: ${element.clientHeight}px`,
			);
		}
		// A static element is no reference for absolutely positioned children, which would then be
		// placed against some ancestor. Any other position already serves and stays untouched.
		if (element && getComputedStyle(element).position === "static") {
			element.style.position = "relative";
		}
		this.#hostElement = element;
		// The host element must be set before, since a renderer is chosen for the element the view
		// now has.
		const isRendererChosen = this.#renderers.select(false);
		// Loading content fills the wait for a runtime. It is left out when the selection returned
		// true without yielding a runtime and there is content for a missing renderer; if the
		// selection returned false, loading is shown even with such content set.
		if (element && !this.getCurrentRuntimeEntry() && !(isRendererChosen && this.#contents.rendererMissing)) {
			this.#contents.loading.renderTo(element);
		}
		element?.classList.toggle(noUserSelectClass, !this.#propertyStore.get("contentSelectionEnabled"));
		this.updateCanPerform();
	}

	refresh(force: boolean): void {
		this.#refresh.request(force);
	}

	/** The view has no size now; the next refresh lays it out in any case. */
	refreshWhenDisplayed(): void {
		this.#refresh.forceNext();
	}

	/** Empties the host element. */
	tearDown(): void {
		// The runtime goes first, while the host element still has its children; emptying the
		// element is left for the end.
		this.#renderers.tearDown();
		// Its pointers can't end it any more, and background work waits for its end.
		this.setActiveGestureType(null);
		this.#propertyStore.clearListeners();
		// Loader and contents are taken away by the parts that placed them, so those don't go on
		// regarding them as shown when the element is emptied.
		this.#navigation.hideLoader();
		this.#contents.removeFromAll();
		// Called without arguments it removes the remaining children; the element itself stays the
		// host.
		this.#hostElement?.replaceChildren();
		this.updateCanPerform();
	}

	// Documents

	getReaderDocuments(): readonly IReaderDocument[] {
		return this.#documents.getReaderDocuments();
	}

	getReaderPublications(): readonly IReaderPublication[] {
		return this.#documents.getReaderPublications();
	}

	getPageAspectRatio(): number | null {
		return this.#documents.getPageAspectRatio();
	}

	/** A renderer may have come that needs it. */
	fetchMissingPageAspectRatio(): void {
		this.#documents.fetchMissingPageAspectRatio();
	}

	getPageProgressionDirection(): ReaderViewPageProgressionDirection | null {
		return this.#documents.getPageProgressionDirection();
	}

	setReaderDocuments(readerDocuments: readonly IReaderDocument[]): void {
		this.#documents.set(readerDocuments);
	}

	/** Other documents than before: nothing of what is shown stays. */
	startAfresh(hadReaderDocuments: boolean): void {
		this.#focusTask?.destroy();
		// A navigation requested before the first documents arrived is not cancelled, so a host
		// may call `goTo` first and set documents afterwards.
		if (hadReaderDocuments) {
			this.#navigation.cancel();
		}
		this.tearDown();
		// With an empty list there is nothing to wait for, and the host element stays empty.
		if (this.#hostElement && this.getReaderDocuments().length > 0) {
			// Until the new documents have a renderer.
			this.#contents.loading.renderTo(this.#hostElement);
		}
		this.#renderers.announceActiveRenderer();
		// Range, pages and position are cleared in the order in which a report sets them, so
		// listeners meet the same sequence in both cases.
		this.#position.setVisibleRange(null);
		this.#position.setVisiblePages([], () => this.updateCanPerform());
		this.#position.setReadingPosition(null);
		this.updateCanPerform();
	}

	giveReaderDocumentsToNavigation(): void {
		// Without documents no target can be reached, so a navigation is cancelled here instead of
		// waiting.
		if (this.getReaderDocuments().length === 0) {
			this.#navigation.cancel();
		} else {
			this.#navigation.handleReaderDocuments(this.getReaderDocuments(), this.getReaderPublications());
		}
		this.updateCanPerform();
	}

	// Renderers

	getCurrentRuntimeEntry(): RendererRuntimeEntry | null {
		return this.#renderers.getCurrentEntry();
	}

	getRenderers(): RendererSwitch {
		return this.#renderers;
	}

	selectRenderer(force: boolean): void {
		this.#renderers.select(force);
		this.updateCanPerform();
	}

	// Activity

	isOffscreenContentRendering(): boolean {
		return this.#activity.isOffscreenContentRendering();
	}

	isRendererTransitioning(): boolean {
		return this.#activity.isRendererTransitioning();
	}

	isScrolling(): boolean {
		return this.#activity.isScrolling();
	}

	isVisibleContentRendering(): boolean {
		return this.#activity.isVisibleContentRendering();
	}

	notifyScrollStarted(): void {
		this.#activity.startScroll();
	}

	notifyScrollEnded(info: ScrollInfo | null): void {
		this.#activity.endScroll(info);
	}

	notifyScrollHeightChanged(): void {
		// Gives undefined when there is no runtime, when the runtime has no `getScrollState` or
		// when it has no state to tell.
		this.#activity.setScrollHeight(this.getCurrentRuntimeEntry()?.runtime.getScrollState?.()?.scrollHeight);
	}

	setOffscreenContentRendering(rendering: boolean): void {
		this.#activity.setOffscreenContentRendering(rendering);
	}

	setRendererTransitioning(transitioning: boolean): void {
		this.#activity.setRendererTransitioning(transitioning);
	}

	setVisibleContentRendering(rendering: boolean): void {
		this.#activity.setVisibleContentRendering(rendering);
	}

	// Navigation

	goTo(target: NavigationTarget | null | undefined, options?: GoToOptions | null): Promise<void> {
		return this.#navigation.goTo(target, options);
	}

	navigate(
		action: NavigationAction,
		targetLocation?: IContentLocation,
		rangeToKeepInView?: IContentLocation,
	): Promise<void> {
		return this.#navigation.navigate(action, targetLocation, rangeToKeepInView);
	}

	isNavigating(): boolean {
		return this.#navigation.isNavigating();
	}

	getActiveNavigationAction(): NavigationAction | null {
		return this.#navigation.getActiveAction();
	}

	getNavigationCounter(): number {
		return this.#navigation.getCounter();
	}

	getNavigationRangeResult(): NavigationRangeResult {
		return this.#navigation.getRangeResult();
	}

	canPerform(action: NavigationAction): boolean {
		return this.#capabilities.canPerform(action);
	}

	updateCanPerform(): void {
		// Three conditions must hold together: a view with a host element and 12 documents but 0
		// renderers passes false. Whoever changes one of the three has to call this afterwards.
		this.#capabilities.update(
			this.#hostElement !== null &&
				this.getReaderDocuments().length > 0 &&
				this.#renderers.getRenderers().length > 0,
		);
	}

	// What the reader sees

	getVisiblePages(): readonly IRenderableDocumentPage[] {
		return this.#position.getVisiblePages();
	}

	getVisibleRange(): IContentLocation | null {
		return this.#position.getVisibleRange();
	}

	getReadingPosition(): IContentLocation | null {
		return this.#position.getReadingPosition();
	}

	setReadingPosition(location: IContentLocation | null, rangeToKeepInView?: IContentLocation): void {
		// The callback carries the position on to the runtime, if that implements the optional
		// method. The range to keep in view is meant for the runtime alone and is not stored with
		// the position.
		this.#position.setReadingPosition(location, (position) =>
			this.getCurrentRuntimeEntry()?.runtime.onReadingPositionChanged?.(position, rangeToKeepInView),
		);
	}

	applyVisibleRangeReport(report: VisibleRangeReport): void {
		// A report without a runtime has no pages to refer to; it is logged and dropped, and what
		// was last known stays unchanged.
		if (!this.getCurrentRuntimeEntry()) {
			Logger.logWarning(
				new EngineError(
					EngineErrorType.INVALID_RENDERER_BEHAVIOUR,
					"ReaderViewModel.setNavigationRangeResult visible range changed but there is no PageStream.",
				),
			);
			return;
		}
		// Remembered before the setters below, because their events can lead to a new navigation
		// and with it to another result object. Comparing the two afterwards shows whether this
		// report still decides the reading position.
		const result = this.getNavigationRangeResult();
		this.#position.setVisibleRange(report.visibleRange);
		this.#position.setVisiblePages(report.visiblePages, () => this.updateCanPerform());
		// A listener may have begun another navigation, which reports for itself.
		if (result === this.getNavigationRangeResult()) {
			// A renderer may first report that nothing can be seen yet.
			const intent = report.visibleRange && this.#navigation.takeReadingPositionIntent();
			// The intent is taken only when the report has a visible range. A first report with
			// null leaves it with the navigation, for the report that shows something.
			this.setReadingPosition(chooseReadingPosition(report, this.getReadingPosition(), intent));
		}
	}

	async fetchRectsForVisibleContent(
		visiblePage: VisiblePage,
		location?: IContentLocation | null,
		options?: VisibleContentOptions | null,
	): Promise<VisibleContentRects> {
		// As the method is async, this error and the next reach the caller as a rejected promise
		// and are not thrown at the call. The type has to be checked first, since the next test
		// calls a method of the page.
		if (!(visiblePage instanceof VisiblePage)) {
			throw new InternalError("fetchRectsForVisibleContent: visiblePage is not an instance of VisiblePage");
		}
		// Pages change with navigation and layout, so a wrapper obtained earlier may stand for a
		// page that is gone; it is refused before any measuring.
		if (!visiblePage.isOneOf(this.getVisiblePages())) {
			throw new EngineError(EngineErrorType.VISIBLE_PAGE_OUTDATED);
		}
		return visiblePage.fetchRectsForVisibleContent(location, options);
	}

	focusOnReadingPosition(options: FocusOptions): Promise<void> {
		// While a task runs, further calls share its promise and their own options are ignored. A
		// finished task is replaced by a new one.
		if (!this.#focusTask?.isRunning()) {
			this.#focusTask = new ReadingPositionFocusTask(this, options);
			// With no documents to wait for, the task is ended at once, but the caller still gets
			// its promise.
			if (this.#destroyed || this.getReaderDocuments().length === 0) {
				this.#focusTask.destroy();
			}
		}
		return this.#focusTask.getPromise();
	}

	// Gestures

	getGestures(): ViewGestures {
		return this.#gestures;
	}

	getActiveGestureType(): ReaderViewGestureType | null {
		return this.#gestures.getActiveType();
	}

	setActiveGestureType(type: ReaderViewGestureType | null): void {
		// Null ends the current gesture; `tearDown` relies on this when the pointers can no longer
		// do so.
		this.#gestures.setActiveType(type);
	}

	isGestureAllowed(type: ReaderViewGestureType): boolean {
		return this.#gestures.isAllowed(type);
	}
}
