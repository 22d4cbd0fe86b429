/*
 * Connects the annotations of one named layer with the model of its view. New annotations go to
 * the placement, which calls back to #show once an exact place is known, and #show hands them to
 * the page layers they fall on. A page that loads later gets its own page layer, filled with the
 * placed annotations of its document. Model events bring in pages, loaded documents, changed
 * publications and new visible ranges; the drawing itself is left to the page layers.
 */
import { copyOptions } from "../../core/options/mergeOptions.ts";
import { RenderableState } from "../../core/readingsystem/viewEnumerations.ts";
import type {
	IReaderViewAnnotation,
	IReaderViewAnnotationLayer,
	IReaderViewAnnotationLayerOptions,
	IReaderViewAnnotationOptions,
} from "../contracts/annotations.ts";
import type { AnyLocation } from "../contracts/content.ts";
import type { LocatorInput } from "../contracts/publication.ts";
import { EngineError, EngineErrorType } from "../EngineError.ts";
import type { ReaderDocumentEngineEvent } from "../events/documentEvents.ts";
import type { EngineEvent } from "../events/EngineEvent.ts";
import { EngineEventSource } from "../events/EngineEventSource.ts";
import type { RenderablePageInternalEvent } from "../events/internalReaderViewEvents.ts";
import type { ReaderView } from "../view/ReaderView.ts";
import type { IReaderViewModel } from "../view/readerViewModelTypes.ts";
import type { IRenderableDocumentPage } from "../view/renderableTypes.ts";
import { AnnotationPlacement } from "./AnnotationPlacement.ts";
import {
	defaultAnnotationLayerOptions,
	defaultAnnotationOptions,
	replaceOptions,
} from "./annotationOptions.ts";
import { type AnnotationOwner, ReaderViewAnnotation } from "./ReaderViewAnnotation.ts";
import { ReaderViewAnnotationPageLayer } from "./ReaderViewAnnotationPageLayer.ts";

/**
 * One list for adding and removing, so that destroy() takes off exactly the listeners that the
 * constructor added.
 */
const modelEventTypes = [
	"visibleRangeChanged",
	"renderablePageLoaded",
	"renderablePageUnloaded",
	"readerDocumentLoaded",
	"readerViewDocumentsChanged",
] as const;

/** Draws its annotations over every page that the view has loaded. */
export class ReaderViewAnnotationLayer extends EngineEventSource implements IReaderViewAnnotationLayer {
	readonly #name: string;
	readonly #model: IReaderViewModel;
	readonly #placement: AnnotationPlacement;
	readonly #annotations = new Set<ReaderViewAnnotation>();
	/**
	 * Also holds unloaded pages that are still shown, until #endWithPage drops them.
	 */
	readonly #pageLayers = new Map<IRenderableDocumentPage, ReaderViewAnnotationPageLayer>();
	/**
	 * The functions read the layer's fields when they are called. So a new annotation gets the
	 * defaults of that moment, although the field is initialized further down.
	 */
	readonly #owner: AnnotationOwner = {
		layer: this,
		getDefaultOptions: () => this.#defaultAnnotationOptions,
		onOptionsChanged: (annotation) => this.#updateAnnotation(annotation),
	};
	#defaultAnnotationOptions = defaultAnnotationOptions;
	#options = defaultAnnotationLayerOptions;
	#isVisible = true;
	#destroyed = false;

	/** Layers are made by their view. */
	constructor(name: string, model: IReaderViewModel) {
		super();
		this.#name = name;
		this.#model = model;
		const tracker = model.getLoadedPageTracker();
		this.#placement = new AnnotationPlacement({
			getVisibleRange: () => model.getVisibleRange(),
			isReaderDocumentLoaded: (readerDocument) => tracker.isReaderDocumentLoaded(readerDocument),
			onPlaced: (annotation) => this.#show(annotation),
			onDisplaced: (annotation) => this.#hide(annotation),
		});
		// Without a publication the placement would keep new annotations pending.
		this.#placement.setPublications(model.getReaderPublications());
		// Pages that are loaded already need a page layer too; the listeners added below only
		// serve later changes.
		for (const page of tracker.getPages()) {
			this.#addPage(page);
		}
		for (const type of modelEventTypes) {
			model.addEngineEventListener(type, this.#onModelEvent);
		}
	}

	/** Called by the layer's view. */
	destroy(): void {
		if (this.#destroyed) {
			return;
		}
		for (const type of modelEventTypes) {
			this.#model.removeEngineEventListener(type, this.#onModelEvent);
		}
		// Done before the annotations are destroyed, so that #hide has no page layers left to go
		// through for each of them.
		for (const page of [...this.#pageLayers.keys()]) {
			this.#destroyPageLayer(page);
		}
		this.#destroyed = true;
		this.destroyAllAnnotations();
		this.forgetEngineEventListeners();
	}

	isDestroyed(): boolean {
		return this.#destroyed;
	}

	getName(): string {
		return this.#name;
	}

	getReaderView(): ReaderView {
		return this.#model.getReaderView();
	}

	/**
	 * Returns without waiting for a look-up, so the annotation may not have a place yet. One
	 * created with an exact location in the first publication has been handed to its page layers
	 * by then.
	 */
	createAnnotation(location: AnyLocation | LocatorInput, customData: unknown = null): ReaderViewAnnotation {
		const annotation = new ReaderViewAnnotation(this.#owner, location, customData);
		this.#annotations.add(annotation);
		this.#placement.place(annotation, location);
		return annotation;
	}

	createAnnotations(locations: readonly (AnyLocation | LocatorInput)[]): ReaderViewAnnotation[] {
		return locations.map((location) => this.createAnnotation(location));
	}

	getAnnotations(): ReaderViewAnnotation[] {
		return [...this.#annotations];
	}

	destroyAllAnnotations(): void {
		for (const annotation of this.getAnnotations()) {
			this.destroyAnnotation(annotation);
		}
	}

	/**
	 * Throws for an annotation of another layer. A second call for the same annotation does
	 * nothing, because the set no longer contains it.
	 */
	destroyAnnotation(annotation: IReaderViewAnnotation): void {
		if (!(annotation instanceof ReaderViewAnnotation) || annotation.getAnnotationLayer() !== this) {
			throw new EngineError(
				EngineErrorType.INVALID_ANNOTATION_LAYER,
				"Cannot destroy ReaderViewAnnotation. It belongs to another ReaderViewAnnotationLayer instance.",
			);
		}
		if (this.#annotations.delete(annotation)) {
			this.#placement.remove(annotation);
			this.#hide(annotation);
			annotation.destroy();
		}
	}

	getDefaultAnnotationOptions(): IReaderViewAnnotationOptions {
		return copyOptions(this.#defaultAnnotationOptions);
	}

	setDefaultAnnotationOptions(options: Partial<IReaderViewAnnotationOptions>): void {
		this.#defaultAnnotationOptions = replaceOptions(
			options,
			this.#defaultAnnotationOptions,
			defaultAnnotationOptions,
		);
		// Annotations hold the default record itself, so those without options of their own must
		// fetch the new one. Passing null makes them do so and updates their drawings. Customized
		// ones keep what they have.
		for (const annotation of this.#annotations) {
			if (!annotation.hasCustomizedStyleOptions()) {
				annotation.setOptions(null);
			}
		}
	}

	getLayerOptions(): IReaderViewAnnotationLayerOptions {
		return copyOptions(this.#options);
	}

	setLayerOptions(options: Partial<IReaderViewAnnotationLayerOptions>): void {
		const replaced = replaceOptions(options, this.#options, defaultAnnotationLayerOptions);
		// The z-index becomes a whole number from zero up: 2.7 gives 2, and -3 gives 0.
		this.#options = { ...replaced, zIndex: Math.trunc(Math.max(0, replaced.zIndex)) };
		this.#updatePageLayers();
	}

	isVisible(): boolean {
		return this.#isVisible;
	}

	/**
	 * Hiding only changes the style of the page layers. The drawings stay, so showing them again
	 * needs no new measuring.
	 */
	setVisible(visible: boolean): void {
		if (visible !== this.#isVisible) {
			this.#isVisible = visible;
			this.#updatePageLayers();
		}
	}

	/**
	 * A field with an arrow function, so that adding and removing a listener pass the same
	 * function and "this" stays the layer.
	 */
	readonly #onModelEvent = (event: EngineEvent): void => {
		switch (event.type) {
			case "visibleRangeChanged": {
				const visibleRange = this.#model.getVisibleRange();
				for (const annotation of this.#annotations) {
					annotation.compareWithVisibleRange(visibleRange);
				}
				break;
			}
			case "renderablePageLoaded":
				this.#addPage((event as RenderablePageInternalEvent).page);
				break;
			case "renderablePageUnloaded":
				this.#handleUnloadedPage((event as RenderablePageInternalEvent).page);
				break;
			case "readerDocumentLoaded":
				this.#placement.handleLoadedDocument((event as ReaderDocumentEngineEvent).readerDocument);
				break;
			case "readerViewDocumentsChanged":
				this.#placement.setPublications(this.#model.getReaderPublications());
				break;
		}
	};

	#addPage(page: IRenderableDocumentPage): void {
		// A page may load again while its former layer is still kept. This also takes off the
		// state listener, which could otherwise end the new layer.
		this.#destroyPageLayer(page);
		const pageLayer = new ReaderViewAnnotationPageLayer(page, this);
		this.#pageLayers.set(page, pageLayer);
		for (const annotation of this.#placement.getAnnotations(page.getReaderDocument())) {
			// Annotations that aren't resolved yet are passed over here and arrive through #show
			// later.
			if (isOnPage(annotation, page)) {
				pageLayer.show(annotation);
			}
		}
	}

	/** When pages are laid out anew, the reader sees and turns the old ones until the new ones are ready. */
	#handleUnloadedPage(page: IRenderableDocumentPage): void {
		// The listener is added before the check, because the check may destroy the page layer at
		// once and then takes the listener off again. In the opposite order it would stay on the
		// page.
		page.addStateChangeListener(this.#endWithPage);
		this.#endWithPage(page);
	}

	/**
	 * Runs right after unloading and then at each change of state. The page layer is kept while
	 * the page is visible or attached to the DOM, and goes in any other state.
	 */
	readonly #endWithPage = (page: IRenderableDocumentPage): void => {
		const state = page.getState();
		if (state !== RenderableState.VISIBLE && state !== RenderableState.ATTACHED_TO_DOM) {
			this.#destroyPageLayer(page);
		}
	};

	/**
	 * Also called for pages without a page layer, where it has nothing to destroy.
	 */
	#destroyPageLayer(page: IRenderableDocumentPage): void {
		page.removeStateChangeListener(this.#endWithPage);
		this.#pageLayers.get(page)?.destroy();
		this.#pageLayers.delete(page);
	}

	#updatePageLayers(): void {
		for (const pageLayer of this.#pageLayers.values()) {
			pageLayer.update();
		}
	}

	/**
	 * A page layer that hasn't drawn the annotation ignores this, and reads the current options
	 * when it draws.
	 */
	#updateAnnotation(annotation: ReaderViewAnnotation): void {
		for (const pageLayer of this.#pageLayers.values()) {
			pageLayer.updateAnnotation(annotation);
		}
	}

	#show(annotation: ReaderViewAnnotation): void {
		// Comes first because page layers draw annotations in view before others, and they rely on
		// the mark that this sets.
		annotation.compareWithVisibleRange(this.#model.getVisibleRange());
		for (const [page, pageLayer] of this.#pageLayers) {
			if (isOnPage(annotation, page)) {
				pageLayer.show(annotation);
			}
		}
	}

	/**
	 * Asks every page layer, since an annotation can lie on several pages; those that don't show
	 * it ignore the call.
	 */
	#hide(annotation: ReaderViewAnnotation): void {
		for (const pageLayer of this.#pageLayers.values()) {
			pageLayer.hide(annotation);
		}
	}
}

/** False also while the annotation's place isn't known exactly. */
function isOnPage(annotation: ReaderViewAnnotation, page: IRenderableDocumentPage): boolean {
	const location = annotation.getContentLocation();
	if (!location?.getReaderDocuments().includes(page.getReaderDocument())) {
		return false;
	}
	// Without a fragmentation context, sharing the document is enough. Otherwise the location must
	// also meet the range of the page, so an annotation that runs from one page into the next is
	// shown on both.
	return !page.getPageFragmentationContext() || page.getRangeContentLocation().intersects(location);
}
