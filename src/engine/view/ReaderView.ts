/*
 * Offers the public operations of a view and hands them largely to one `ReaderViewModel`, which
 * holds the options, documents, renderers and navigation. The constructor wires the model's events
 * to the event bus, the gesture handler, the input manager and the page counting, in an order the
 * parts depend on. Kept here are only what belongs to the public side: annotation layers, the
 * media player, the input manager of the current runtime and the collected state. Lists that come
 * from the model's own arrays are copied before they leave, so a caller can't change the model
 * through them. `destroy` takes the wiring apart once, and later calls do nothing.
 */
import { copyOptions } from "../../core/options/mergeOptions.ts";
import {
	NavigationAction,
	type ReaderViewGestureType,
	type ReaderViewPageProgressionDirection,
} from "../../core/readingsystem/viewEnumerations.ts";
import type { Length } from "../../core/util/LengthUtils.ts";
import { ReaderViewAnnotationLayer } from "../annotations/ReaderViewAnnotationLayer.ts";
import type { IReaderViewAnnotationLayer } from "../contracts/annotations.ts";
import type { IContentLocation } from "../contracts/content.ts";
import type { IReaderDocument, IReaderPublication } from "../contracts/publication.ts";
import { EngineError, EngineErrorType } from "../EngineError.ts";
import type { IEngineEventReaderView } from "../events/EngineEvent.ts";
import { EngineEventSource } from "../events/EngineEventSource.ts";
import { ReaderViewGestureHandler } from "../input/ReaderViewGestureHandler.ts";
import { ReaderViewInputManager } from "../input/ReaderViewInputManager.ts";
import type { ReadingSystemEngine } from "../ReadingSystemEngine.ts";
import { SyncMediaPlayer } from "../syncmedia/SyncMediaPlayer.ts";
import type { ICustomReaderViewContent } from "./CustomReaderViewContent.ts";
import {
	type NavigationTarget,
	StartContentLocationResolver,
} from "./navigation/contentLocationResolvers.ts";
import type { GoToOptions } from "./navigation/ViewNavigation.ts";
import { PageProgressionTracker } from "./PageProgressionTracker.ts";
import { ReaderViewModel } from "./ReaderViewModel.ts";
import { type ReaderViewData, ReaderViewState } from "./ReaderViewState.ts";
import { forwardReaderViewEvents, StateNotice } from "./readerViewEventForwarding.ts";
import {
	completeReaderViewOptions,
	type IReaderViewOptions,
	type PartialReaderViewOptions,
} from "./readerViewOptions.ts";
import type { FocusOptions } from "./renderableTypes.ts";
import type { IRenderer, ScrollState } from "./rendererTypes.ts";
import type { ResponsiveViewRuleInput } from "./runtime/ResponsiveViewRule.ts";
import { ReaderViewTransformManager } from "./transform/ReaderViewTransformManager.ts";
import type { ViewPageProgressionTimeline } from "./ViewPageProgressionTimeline.ts";
import type { VisibleContentRects } from "./VisibleContentRects.ts";
import { type VisibleContentOptions, VisiblePage } from "./VisiblePage.ts";

/**
 * Shows documents of one publication inside an element, and lets the host and the reader move through them.
 * After `destroy` every operation still answers, but nothing is shown any more.
 */
export class ReaderView extends EngineEventSource implements IEngineEventReaderView {
	readonly #engine: ReadingSystemEngine;
	readonly #model: ReaderViewModel;
	readonly #transformManager: ReaderViewTransformManager;
	readonly #pageProgression: PageProgressionTracker;
	/**
	 * Gets the view while `#model` is still undefined, since field initialisers run ahead of the
	 * constructor body. Its constructor must therefore not ask the view for anything that goes
	 * through the model.
	 */
	readonly #state = new ReaderViewState(this);
	readonly #stateNotice: StateNotice;
	/**
	 * Null while there is no runtime.
	 */
	#inputManager: ReaderViewInputManager | null = null;
	#annotationLayers: ReaderViewAnnotationLayer[] = [];
	/**
	 * May point to a player that has since left this view; read it through `getSyncMediaPlayer`,
	 * which checks that.
	 */
	#syncMediaPlayer: SyncMediaPlayer | null = null;
	#destroyed = false;

	/** Views are made by the engine. */
	constructor(engine: ReadingSystemEngine, options: PartialReaderViewOptions = {}) {
		super();
		const bus = engine.getEventBus();
		this.#engine = engine;
		// The model receives a view whose `#model` is not assigned yet, so the parts it builds may
		// keep the view but not call its delegating methods during construction.
		this.#model = new ReaderViewModel(engine, this, completeReaderViewOptions(options));
		// The order of registration is the order in which the parts learn of a new runtime.
		const gestureHandler = new ReaderViewGestureHandler(this.#model, this.#model.getTransformModel());
		this.#transformManager = new ReaderViewTransformManager(this.#model.getTransformModel());
		this.#stateNotice = new StateNotice(this, bus);
		forwardReaderViewEvents(this.#model, this.#state, bus, this.#stateNotice);
		// The model's constructor has registered its own listener for this event before, so
		// navigation already knows the new runtime when the input manager is exchanged.
		this.#model.addEngineEventListener("activeRendererRuntimeConfigChanged", () =>
			this.#replaceInputManager(),
		);
		this.#pageProgression = new PageProgressionTracker(this.#model, bus);
		for (const type of ["pointerdown", "pointermove", "pointerup", "pointercancel"] as const) {
			// Listens on the view, not on the model: these are the same public pointer events a
			// host can listen to, and they end with the view's other listeners in `destroy`.
			this.addEngineEventListener(type, (event) => gestureHandler.handlePointerEngineEvent(event));
		}
	}

	destroy(): void {
		if (this.#destroyed) {
			return;
		}
		// Set before anything is taken apart, so that a call arriving from one of the steps below
		// returns at once.
		this.#destroyed = true;
		// Comes first, so that listeners on the view are not called for the changes the teardown
		// itself makes.
		this.forgetEngineEventListeners();
		// The player is parted while the model it was bound to still works.
		this.setSyncMediaPlayer(null);
		this.#model.destroy();
		this.#state.forgetAll();
		// Last, when the state has been forgotten, so that the notice is asked for after the final
		// change.
		this.#stateNotice.request();
	}

	isDestroyed(): boolean {
		return this.#destroyed;
	}

	getName(): string {
		return this.#model.getOptions().name;
	}

	getReadingSystemEngine(): ReadingSystemEngine {
		return this.#engine;
	}

	/**
	 * `JSON.stringify` calls this by itself, so a view can be serialised directly and gives its
	 * state instead of its parts.
	 */
	toJSON(): ReaderViewData {
		return this.#state.toJSON();
	}

	// What is shown, where and how

	getElement(): HTMLElement | null {
		return this.#model.getHostElement();
	}

	/** Throws for an element without size; null detaches the view. */
	renderTo(element: HTMLElement | null): void {
		this.#model.renderTo(element);
	}

	/** Lays the pages out anew: soon when the element has another size, at once when forced. */
	refresh(force = false): void {
		this.#model.refresh(force);
	}

	getOptions(): IReaderViewOptions {
		// Changing the returned object is no way to set options: only `setOptions` tells the parts
		// and lays the pages out anew.
		return copyOptions(this.#model.getOptions());
	}

	setOptions(options: PartialReaderViewOptions): void {
		// The current options serve as the base, so an option the caller leaves out keeps its
		// present value and does not fall back to the default.
		this.#model.setOptions(completeReaderViewOptions(options, this.#model.getOptions()));
	}

	getReaderDocuments(): IReaderDocument[] {
		return [...this.#model.getReaderDocuments()];
	}

	getReaderDocumentsLoadedForRendering(): IReaderDocument[] {
		// Asks the tracker of loaded pages, so the answer can differ from `getReaderDocuments`,
		// which gives the documents that were set.
		return this.#model.getLoadedPageTracker().getReaderDocuments();
	}

	getReaderPublications(): IReaderPublication[] {
		return [...this.#model.getReaderPublications()];
	}

	/** All of one publication and in spine order, else it throws. Documents that can't be shown are left out. */
	setReaderDocuments(readerDocuments: readonly IReaderDocument[]): void {
		this.#model.setReaderDocuments(readerDocuments);
	}

	getPageProgressionDirection(): ReaderViewPageProgressionDirection | null {
		return this.#model.getPageProgressionDirection();
	}

	setContentOnActiveRendererMissing(content: string | ICustomReaderViewContent | null): void {
		this.#model.getContents().set("rendererMissing", content);
		// Unlike the other contents this one depends on the choice of a renderer, so that choice
		// is gone through again, without force, once the new content is in place.
		this.#model.selectRenderer(false);
	}

	setContentOnEmptyPage(content: string | ICustomReaderViewContent | null): void {
		// An empty string becomes null here and so counts as no content.
		this.#model.getContents().set("emptyPage", content || null);
		// Forced, because the element has the same size as before and an ordinary refresh reacts
		// to size.
		this.refresh(true);
	}

	setContentOnLoadError(content: string | ICustomReaderViewContent | null): void {
		this.#model.getContents().set("loadError", content);
		this.refresh(true);
	}

	/** Null brings the spinner back. */
	setContentOnLoading(content: string | ICustomReaderViewContent | null): void {
		// The host element goes along, null when the view is not attached, because loading content
		// may be on show at this moment.
		this.#model.getContents().setLoading(content, this.getElement());
		this.refresh(true);
	}

	// Renderers

	/** With a rule, the renderer is only chosen while the rule holds. */
	addRenderer(renderer: IRenderer, rule?: ResponsiveViewRuleInput | null): void {
		this.#model.getRenderers().add(renderer, rule);
	}

	removeRenderer(renderer: IRenderer): void {
		this.#model.getRenderers().remove(renderer);
	}

	getRenderers(): IRenderer[] {
		return this.#model.getRenderers().getRenderers();
	}

	getRendererByName(name: string): IRenderer | null {
		// Names need not be unique; with two renderers of the same name the earlier one in the
		// list is found.
		return this.getRenderers().find((renderer) => renderer.getName() === name) ?? null;
	}

	getActiveRenderer(): IRenderer | null {
		return this.#model.getRenderers().getActiveRenderer();
	}

	/** Ends the choice by rules; null shows no pages at all. */
	setActiveRenderer(renderer: IRenderer | null): void {
		this.#model.getRenderers().setManualRenderer(renderer);
	}

	isResponsiveRendererSelectionEnabled(): boolean {
		return this.#model.getRenderers().isResponsive();
	}

	setResponsiveRendererSelectionEnabled(enabled: boolean): void {
		this.#model.getRenderers().setResponsive(enabled);
	}

	// Navigation. The promises reject with "ABORTED" when another navigation takes over.

	goTo(target: NavigationTarget, options?: GoToOptions | null): Promise<void> {
		return this.#model.goTo(target, options);
	}

	goToStart(): Promise<void> {
		// A resolver instead of a fixed location: where the start lies is worked out during the
		// navigation.
		return this.#model.goTo(new StartContentLocationResolver());
	}

	next(): Promise<void> {
		return this.#model.navigate(NavigationAction.NEXT_RENDERABLE_PAGE);
	}

	previous(): Promise<void> {
		return this.#model.navigate(NavigationAction.PREVIOUS_RENDERABLE_PAGE);
	}

	canPerformGoTo(): boolean {
		return this.#model.canPerform(NavigationAction.GOTO);
	}

	canPerformNext(): boolean {
		return this.#model.canPerform(NavigationAction.NEXT_RENDERABLE_PAGE);
	}

	canPerformPrevious(): boolean {
		return this.#model.canPerform(NavigationAction.PREVIOUS_RENDERABLE_PAGE);
	}

	getActiveNavigationAction(): NavigationAction | null {
		return this.#model.getActiveNavigationAction();
	}

	isNavigating(): boolean {
		return this.#model.isNavigating();
	}

	/** False when the pages don't scroll. */
	scrollBy(length: Length): boolean {
		// False has two further causes: there is no runtime yet, or the runtime doesn't implement
		// the optional `scrollBy`.
		return this.#model.getCurrentRuntimeEntry()?.runtime.scrollBy?.(length) ?? false;
	}

	getScrollState(): ScrollState | null {
		// Null without a runtime and also for a runtime that has no scroll state to give.
		return this.#model.getCurrentRuntimeEntry()?.runtime.getScrollState?.() ?? null;
	}

	/** While pages move, by themselves or below a finger. */
	isRendererTransitioning(): boolean {
		return this.#model.isRendererTransitioning();
	}

	isScrolling(): boolean {
		return this.#model.isScrolling();
	}

	// What the reader sees

	getReadingPosition(): IContentLocation | null {
		return this.#model.getReadingPosition();
	}

	/** Settles when the keyboard focus is there. */
	focusOnReadingPosition(options: FocusOptions = {}): Promise<void> {
		return this.#model.focusOnReadingPosition(options);
	}

	getVisiblePages(): VisiblePage[] {
		// Wraps the pages anew at each call, so two results can't be compared by identity. A
		// wrapper kept for later may be outdated, which `fetchRectsForVisibleContent` checks
		// before it measures.
		return this.#model.getVisiblePages().map((page) => new VisiblePage(page));
	}

	getVisibleRange(): IContentLocation | null {
		return this.#model.getVisibleRange();
	}

	getVisibleReaderDocuments(): IReaderDocument[] {
		// The set drops repeats and keeps the order of first appearance: pages from documents A, A
		// and B give A and B.
		return [...new Set(this.#model.getVisiblePages().map((page) => page.getReaderDocument()))];
	}

	fetchRectsForVisibleContent(
		visiblePage: VisiblePage,
		location?: IContentLocation | null,
		options?: VisibleContentOptions | null,
	): Promise<VisibleContentRects> {
		return this.#model.fetchRectsForVisibleContent(visiblePage, location, options);
	}

	isAtStart(): boolean {
		const [firstPage] = this.#model.getVisiblePages();
		// With no visible page `firstPage` is undefined, and without a runtime the second half is;
		// both end as false, so "not at the start" can also mean "nothing shown".
		return (firstPage && this.#model.getCurrentRuntimeEntry()?.host.isFirstPage(firstPage)) ?? false;
	}

	isAtEnd(): boolean {
		const pages = this.#model.getVisiblePages();
		// For an empty list the index is 0 - 1 = -1, which reads undefined, and the method answers
		// false as `isAtStart` does.
		const lastPage = pages[pages.length - 1];
		return (lastPage && this.#model.getCurrentRuntimeEntry()?.host.isLastPage(lastPage)) ?? false;
	}

	/** Null until the pages are counted. */
	getPageProgressionTimeline(): ViewPageProgressionTimeline | null {
		return this.#pageProgression.getTimeline();
	}

	isOffscreenContentRendering(): boolean {
		return this.#model.isOffscreenContentRendering();
	}

	isVisibleContentRendering(): boolean {
		return this.#model.isVisibleContentRendering();
	}

	// Annotations

	createAnnotationLayer(name: string): ReaderViewAnnotationLayer {
		// The name is not checked against the layers already there. The layer works on the model
		// and is listed here until it is destroyed through this view.
		const layer = new ReaderViewAnnotationLayer(name, this.#model);
		this.#annotationLayers.push(layer);
		return layer;
	}

	/** With its annotations. */
	destroyAnnotationLayer(layer: IReaderViewAnnotationLayer): void {
		// A foreign object is refused before `getReaderView` is called on it, and a layer of
		// another view before it can be destroyed behind that view's back.
		if (!(layer instanceof ReaderViewAnnotationLayer) || layer.getReaderView() !== this) {
			throw new EngineError(
				EngineErrorType.INVALID_ANNOTATION_LAYER,
				"Cannot destroy ReaderViewAnnotationLayer. It belongs to another ReaderView instance.",
			);
		}
		// Taken off the list before it is destroyed, so code that runs during its destruction no
		// longer finds it here. A new array is made, and an iteration over the former one is not
		// disturbed.
		this.#annotationLayers = this.#annotationLayers.filter((other) => other !== layer);
		layer.destroy();
	}

	/** In the order in which they were made. For embedders. */
	getAnnotationLayers(): ReaderViewAnnotationLayer[] {
		return [...this.#annotationLayers];
	}

	/** For embedders. */
	getAnnotationLayerByName(name: string): ReaderViewAnnotationLayer | null {
		// With equal names the layer made first is found.
		return this.#annotationLayers.find((layer) => layer.getName() === name) ?? null;
	}

	// Synchronized media

	getSyncMediaPlayer(): SyncMediaPlayer | null {
		// A player may have ended, or gone to another view.
		return this.#syncMediaPlayer?.getReaderView() === this ? this.#syncMediaPlayer : null;
	}

	/** View and player follow each other from now on. Null parts the view from its player. */
	setSyncMediaPlayer(player: SyncMediaPlayer | null): void {
		// The check is made at run time too, because a caller in plain JavaScript could pass an
		// object of its own.
		if (player && !(player instanceof SyncMediaPlayer)) {
			throw new EngineError(
				EngineErrorType.INVALID_SYNC_MEDIA_PLAYER,
				"Use ReadingSystemEngine to create the Synchronized Media Player",
			);
		}
		// Compares with the getter and not with the field. A player that has gone to another view
		// counts as none: it is not unbound from there by mistake, and setting it here again binds
		// it anew. Setting the player that is already bound does nothing.
		if (player !== this.getSyncMediaPlayer()) {
			// The former player lets go before the next one is bound, so the two never follow this
			// view at once.
			this.getSyncMediaPlayer()?.bindToView(null);
			this.#syncMediaPlayer = player;
			player?.bindToView(this.#model);
		}
	}

	// Selection, input and zoom

	clearContentSelection(): void {
		// Two nulls report that nothing is selected any more, by the same way a real selection is
		// reported.
		this.#model.getPropertyStore().reportSelection(null, null);
	}

	isContentSelectionEnabled(): boolean {
		return this.#model.getPropertyStore().get("contentSelectionEnabled");
	}

	setContentSelectionEnabled(enabled: boolean): void {
		// Goes through the model and not straight to the property store, because the class on the
		// host element has to change as well.
		this.#model.setContentSelectionEnabled(enabled);
	}

	isScriptedContentDocumentEventHandlersEnabled(): boolean {
		return this.#model.getPropertyStore().get("contentDocumentEventHandlersEnabled");
	}

	setScriptedContentDocumentEventHandlersEnabled(enabled: boolean): void {
		this.#model.getPropertyStore().set("contentDocumentEventHandlersEnabled", enabled);
	}

	getActiveGestureType(): ReaderViewGestureType | null {
		return this.#model.getActiveGestureType();
	}

	getAllowedGestureTypes(): ReaderViewGestureType[] {
		return [...this.#model.getGestures().getAllowedTypes()];
	}

	/** Ends a gesture in progress whose type is not among them. */
	setAllowedGestureTypes(types: readonly ReaderViewGestureType[]): void {
		// The types are changed first, so the notice requested next is about the new set.
		this.#model.getGestures().setAllowedTypes(types);
		this.#stateNotice.request();
	}

	getTransformManager(): ReaderViewTransformManager {
		return this.#transformManager;
	}

	/** For embedders. */
	hasActiveTransform(): boolean {
		return this.#transformManager.getActiveTransform() !== null;
	}

	#replaceInputManager(): void {
		// An input manager belongs to one runtime entry. The old one is disabled before its
		// successor is enabled, otherwise input could be handled twice.
		this.#inputManager?.disable();
		const entry = this.#model.getCurrentRuntimeEntry();
		// Without a runtime this becomes null and the view takes no input until the next runtime
		// arrives.
		this.#inputManager = entry && new ReaderViewInputManager(this.#model, entry);
		this.#inputManager?.enable();
	}
}
