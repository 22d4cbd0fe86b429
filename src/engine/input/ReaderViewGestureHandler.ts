import { ReaderViewGestureType } from "../../core/readingsystem/viewEnumerations.ts";
import type { PointerEngineEvent } from "../events/inputEvents.ts";
import type { IReaderViewModel } from "../view/readerViewModelTypes.ts";
import type { ReaderViewTransformModel } from "../view/transform/ReaderViewTransformModel.ts";
import { PanZoomGestureHandler } from "./PanZoomGestureHandler.ts";
import { SwipeGestureHandler } from "./SwipeGestureHandler.ts";

/**
 * Tells from the pointer events of a view and its documents whether the reader turns or zooms the pages. Documents
 * report input as long as they are attached; what counts is decided here alone.
 */
export class ReaderViewGestureHandler {
	readonly #model: IReaderViewModel;
	readonly #panZoom: PanZoomGestureHandler;
	readonly #swipe: SwipeGestureHandler;

	constructor(model: IReaderViewModel, transformModel: ReaderViewTransformModel) {
		this.#model = model;
		this.#panZoom = new PanZoomGestureHandler(model, transformModel);
		this.#swipe = new SwipeGestureHandler(model);
	}

	handlePointerEngineEvent(event: PointerEngineEvent): void {
		const model = this.#model;
		if (!model.getCurrentRuntimeEntry()) {
			return;
		}
		const isTurning = model.isNavigating() || model.isRendererTransitioning();
		// Two fingers that are down before a turn has ended zoom the page that it leads to.
		if (isTurning || model.isGestureAllowed(ReaderViewGestureType.PAN_ZOOM)) {
			this.#panZoom.handlePointerEngineEvent(event);
		} else {
			this.#panZoom.reset();
		}
		this.#swipe.handlePointerEngineEvent(event);
		if (event.type === "pointerup" || event.type === "pointercancel") {
			this.#endGestureWithoutPointers();
		}
	}

	/** A gesture that led to no navigation must not stay active: background work waits for its end. */
	#endGestureWithoutPointers(): void {
		const activeType = this.#model.getActiveGestureType();
		const handler = activeType === ReaderViewGestureType.SWIPE_NAVIGATION ? this.#swipe : this.#panZoom;
		if (activeType && !handler.hasPointers()) {
			this.#model.setActiveGestureType(null);
		}
	}
}
