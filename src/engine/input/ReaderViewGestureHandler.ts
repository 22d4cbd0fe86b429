import { logFailure } from "../../core/logging/logFailure.ts";
import { ReaderDocumentEventState } from "../../core/readingsystem/engineEventEnumerations.ts";
import { ReaderViewGestureType } from "../../core/readingsystem/viewEnumerations.ts";
import { Axis } from "../../core/util/enumerations.ts";
import type { PointerEngineEvent } from "../events/inputEvents.ts";
import type { IReaderViewModel } from "../view/readerViewModelTypes.ts";
import type { ReaderViewTransformModel } from "../view/transform/ReaderViewTransformModel.ts";
import type { IPoint } from "../view/transform/TransformMatrix.ts";
import { isPointerTypeEnabled, PanZoomGestureHandler } from "./PanZoomGestureHandler.ts";

const noOffset: IPoint = { x: 0, y: 0 };

/** Tells from the pointer events of a view and its documents whether the reader turns or zooms the pages. */
export class ReaderViewGestureHandler {
	readonly #model: IReaderViewModel;
	readonly #panZoom: PanZoomGestureHandler;
	readonly #swipePointers = new Set<number>();
	/** Screen position where the primary pointer went down. */
	#swipeStart: IPoint | null = null;

	constructor(model: IReaderViewModel, transformModel: ReaderViewTransformModel) {
		this.#model = model;
		this.#panZoom = new PanZoomGestureHandler(model, transformModel);
		for (const type of [
			"activeRendererRuntimeConfigChanged",
			"readerViewOptionsChanged",
			"rendererTransitionStarted",
		] as const) {
			model.addEngineEventListener(type, () => this.#forgetSwipe());
		}
		model.addEngineEventListener("activeGestureTypeChanged", () => {
			if (model.getActiveGestureType() !== ReaderViewGestureType.SWIPE_NAVIGATION) {
				this.#forgetSwipe();
			}
		});
	}

	handlePointerEngineEvent(event: PointerEngineEvent): void {
		const model = this.#model;
		if (!model.getCurrentRuntimeEntry()) {
			return;
		}
		if (model.isGestureAllowed(ReaderViewGestureType.PAN_ZOOM)) {
			this.#panZoom.handlePointerEngineEvent(event);
		} else {
			this.#panZoom.reset();
		}
		if (model.isGestureAllowed(ReaderViewGestureType.SWIPE_NAVIGATION)) {
			this.#handleSwipe(event);
		} else {
			this.#forgetSwipe();
		}
		if (event.type === "pointerup" || event.type === "pointercancel") {
			this.#endGestureWithoutPointers();
		}
	}

	#handleSwipe(event: PointerEngineEvent): void {
		const model = this.#model;
		const runtime = model.getCurrentRuntimeEntry()?.runtime;
		const { pointerDragThresholdPx, pointerTypes } = model.getOptions().gestureOptions.swipeNavigation;
		if (!runtime || !isPointerTypeEnabled(event, pointerTypes)) {
			return;
		}
		const offset = this.#followSwipe(event);
		const distance = Math.abs(runtime.getSwipeNavigationAxis() === Axis.X ? offset.x : offset.y);
		if (
			!model.getActiveGestureType() &&
			this.#swipePointers.size === 1 &&
			distance > pointerDragThresholdPx
		) {
			model.setActiveGestureType(ReaderViewGestureType.SWIPE_NAVIGATION);
		}
		if (model.getActiveGestureType() === ReaderViewGestureType.SWIPE_NAVIGATION && event.isPrimary) {
			const action = runtime.handlePointerEngineEvent(event, offset.x, offset.y);
			if (action) {
				model.navigate(action).catch(logFailure);
			}
		}
	}

	/** Answers how far the primary pointer is from where it went down. */
	#followSwipe(event: PointerEngineEvent): IPoint {
		const { type, pointerId, isPrimary, screenX, screenY } = event;
		const isTakenByDocument = event.readerDocumentEventState === ReaderDocumentEventState.DEFAULT_PREVENTED;
		if (type === "pointerdown") {
			if (!isTakenByDocument) {
				this.#swipePointers.add(pointerId);
				const isMainButton = event.pointerType === "mouse" ? event.buttons === 1 : isPrimary;
				if (isMainButton && this.#swipePointers.size === 1) {
					this.#swipeStart ??= { x: screenX, y: screenY };
				}
			}
			return noOffset;
		}
		const start = isPrimary && this.#swipePointers.has(pointerId) ? this.#swipeStart : null;
		const offset = start ? { x: screenX - start.x, y: screenY - start.y } : noOffset;
		if (type === "pointermove") {
			if (isPrimary && isTakenByDocument && !this.#model.getActiveGestureType()) {
				this.#swipeStart = null;
				this.#swipePointers.delete(pointerId);
			}
			return offset;
		}
		if (isPrimary) {
			this.#swipeStart = null;
		}
		this.#swipePointers.delete(pointerId);
		return type === "pointerup" ? offset : noOffset;
	}

	#forgetSwipe(): void {
		this.#swipePointers.clear();
		this.#swipeStart = null;
	}

	/** A gesture that led to no navigation must not stay active: background work waits for its end. */
	#endGestureWithoutPointers(): void {
		const activeType = this.#model.getActiveGestureType();
		const isHeld =
			activeType === ReaderViewGestureType.SWIPE_NAVIGATION
				? this.#swipePointers.size > 0
				: this.#panZoom.hasPointers();
		if (activeType && !isHeld) {
			this.#model.setActiveGestureType(null);
		}
	}
}
