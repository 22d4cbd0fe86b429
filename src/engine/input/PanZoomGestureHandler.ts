/*
 * Turns pointer events into translations and scalings of the transform model's matrix. Pressed
 * pointers are kept in a map, and a step is measured as the change of their centroid, and of their
 * distance from it, since the step before. An active move first pans by the centroid's shift and
 * then, with two or more pointers, scales about the centroid. When pointers come or go, the
 * reference values are taken anew, so that the pages don't jump. Lifting the last pointer ends the
 * gesture and may put the pages back.
 */
import { logFailure } from "../../core/logging/logFailure.ts";
import { ReaderDocumentEventState } from "../../core/readingsystem/engineEventEnumerations.ts";
import { ReaderViewGestureType } from "../../core/readingsystem/viewEnumerations.ts";
import type { PointerEngineEvent } from "../events/inputEvents.ts";
import type { IReaderViewModel } from "../view/readerViewModelTypes.ts";
import type { IPointerTypeOptions } from "../view/readerViewOptions.ts";
import type { ReaderViewTransformModel } from "../view/transform/ReaderViewTransformModel.ts";
import type { IPoint, TransformMatrix } from "../view/transform/TransformMatrix.ts";

interface TrackedPointer extends IPoint {
	lastScreenX: number;
	lastScreenY: number;
}

/** Pages that are hardly larger than the view go back into place, unless the host wants them to stay. */
const smallestScale = 1.05;
/** Pages at their own size always do: moved aside by a hair, they couldn't be turned by a swipe. */
const smallestChosenScale = 1.001;

const noPoint: IPoint = { x: 0, y: 0 };

/** Whether the options name this kind of pointer. */
export function isPointerTypeEnabled(event: PointerEngineEvent, types: IPointerTypeOptions): boolean {
	return Boolean(types[event.pointerType as keyof IPointerTypeOptions]);
}

export function isTakenByDocument({ readerDocumentEventState }: PointerEngineEvent): boolean {
	return readerDocumentEventState === ReaderDocumentEventState.DEFAULT_PREVENTED;
}

/** Moves and zooms the pages with one or two fingers. */
export class PanZoomGestureHandler {
	readonly #model: IReaderViewModel;
	readonly #transformModel: ReaderViewTransformModel;
	readonly #pointers = new Map<number, TrackedPointer>();
	#centroid = noPoint;
	/** Distances of the farthest pointer from the centroid. */
	#startDistance = 0;
	#lastDistance = 0;
	/**
	 * Once true it holds until reset, so a finger lifted and put down again during the gesture
	 * zooms without crossing the threshold anew.
	 */
	#pinching = false;

	constructor(model: IReaderViewModel, transformModel: ReaderViewTransformModel) {
		this.#model = model;
		this.#transformModel = transformModel;
		model.addEngineEventListener("navigationStarted", () => this.reset());
		// Events of a pointer kind that the options no longer name are dropped below, its lift
		// included, so a pointer kept across the change could stay in the map for good.
		model.addEngineEventListener("readerViewOptionsChanged", () => this.reset());
		model.addEngineEventListener("activeGestureTypeChanged", () => {
			if (model.getActiveGestureType() !== ReaderViewGestureType.PAN_ZOOM) {
				this.reset();
			}
		});
	}

	hasPointers(): boolean {
		return this.#pointers.size > 0;
	}

	reset(): void {
		this.#pointers.clear();
		this.#centroid = noPoint;
		this.#startDistance = 0;
		this.#lastDistance = 0;
		this.#pinching = false;
	}

	handlePointerEngineEvent(event: PointerEngineEvent): void {
		const { pointerTypes } = this.#model.getOptions().gestureOptions.panZoom;
		if (!isPointerTypeEnabled(event, pointerTypes)) {
			return;
		}
		switch (event.type) {
			case "pointerdown":
				this.#press(event);
				break;
			case "pointermove":
				this.#move(event);
				break;
			default:
				this.#release(event.pointerId);
		}
	}

	#press(event: PointerEngineEvent): void {
		if (!this.#pointers.has(event.pointerId) && !isTakenByDocument(event)) {
			this.#pointers.set(event.pointerId, {
				x: event.clientX,
				y: event.clientY,
				lastScreenX: event.screenX,
				lastScreenY: event.screenY,
			});
			this.#beginFromHere();
		}
	}

	#move(event: PointerEngineEvent): void {
		const pointer = this.#pointers.get(event.pointerId);
		if (!pointer) {
			return;
		}
		// Client positions inside a zoomed frame depend on the zoom, those on the screen don't.
		pointer.x += event.screenX - pointer.lastScreenX;
		pointer.y += event.screenY - pointer.lastScreenY;
		pointer.lastScreenX = event.screenX;
		pointer.lastScreenY = event.screenY;
		const isActive =
			this.#model.isGestureAllowed(ReaderViewGestureType.PAN_ZOOM) &&
			(this.#pointers.size > 1 ||
				(this.#model.getOptions().gestureOptions.panZoom.allowSinglePointerPan &&
					!this.#transformModel.getMatrix().isIdentity()));
		if (isActive) {
			this.#model.setActiveGestureType(ReaderViewGestureType.PAN_ZOOM);
			// Measured before the pages move, or each move would cost a layout.
			const origin = this.#pointers.size > 1 ? this.#getRendererOrigin() : null;
			this.#pan();
			if (origin) {
				this.#pinch(origin);
			}
		} else if (isTakenByDocument(event)) {
			this.#release(event.pointerId);
		} else {
			// Movement that doesn't count is absorbed here, so a gesture that becomes active later
			// starts without a jump.
			this.#beginFromHere();
		}
	}

	#release(pointerId: number): void {
		this.#pointers.delete(pointerId);
		if (this.#pointers.size > 0) {
			this.#beginFromHere();
		} else if (this.#model.getActiveGestureType() === ReaderViewGestureType.PAN_ZOOM) {
			const { removeTransformOnZoomOutGesture } = this.#model.getOptions().gestureOptions.panZoom;
			const smallestKeptScale = removeTransformOnZoomOutGesture ? smallestScale : smallestChosenScale;
			// At a scale of 1.03 the pages go back if the option is set (limit 1.05) and stay if
			// it isn't (limit 1.001).
			if (this.#transformModel.getMatrix().a < smallestKeptScale) {
				this.#transformModel.removeActiveTransform(null, true).catch(logFailure);
			}
			this.#model.setActiveGestureType(null);
		} else {
			this.reset();
		}
	}

	/** The pointers that are down now go on from where they are. */
	#beginFromHere(): void {
		this.#centroid = this.#getCentroid();
		const distance = this.#getDistance();
		// A single pointer has distance 0 and leaves the old distances alone; they are replaced
		// when a second one is pressed elsewhere.
		if (distance > 0) {
			this.#startDistance = distance;
			this.#lastDistance = distance;
		}
	}

	#pan(): void {
		const { x, y } = this.#centroid;
		this.#centroid = this.#getCentroid();
		const matrix = this.#transformModel.getMatrix();
		// The shift is divided by the scale to get from screen pixels to the matrix's own units:
		// at scale 2, a centroid that moved 30 px gives 15.
		this.#apply(matrix.translate((this.#centroid.x - x) / matrix.a, (this.#centroid.y - y) / matrix.d));
	}

	#pinch(origin: IPoint): void {
		const distance = this.#getDistance();
		const lastDistance = this.#lastDistance;
		if (distance === 0) {
			return;
		}
		// Kept up to date below the threshold too, so that crossing it causes no leap. With a
		// start of 100 and a threshold of 10, 108 does nothing, and 112 then scales by 112 / 108.
		this.#lastDistance = distance;
		const { pinchZoomThresholdPx } = this.#model.getOptions().gestureOptions.panZoom;
		this.#pinching ||= lastDistance !== 0 && Math.abs(distance - this.#startDistance) > pinchZoomThresholdPx;
		if (this.#pinching && lastDistance !== 0) {
			const matrix = this.#transformModel.getMatrix();
			// The centroid in untransformed coordinates: at 250, with origin 100, e = -50 and
			// scale 2, it is (250 - 100 + 50) / 2 = 100.
			const centre = {
				x: (this.#centroid.x - origin.x - matrix.e) / matrix.a,
				y: (this.#centroid.y - origin.y - matrix.f) / matrix.d,
			};
			this.#apply(matrix.scaleAbout(centre, distance / lastDistance));
		}
	}

	/** Client position of the renderer element without its transform. */
	#getRendererOrigin(): IPoint | null {
		const element = this.#model.getCurrentRuntimeEntry()?.runtime.getRendererElement();
		if (!element) {
			return null;
		}
		const { left, top } = element.getBoundingClientRect();
		const { e, f } = this.#transformModel.getMatrix();
		// Taking e and f away keeps the origin valid after the pan that comes between measuring
		// and use.
		return { x: left - e, y: top - f };
	}

	#apply(matrix: TransformMatrix): void {
		// A matrix refused here is lost: centroid and distance have already moved on, so the step
		// isn't made up later.
		if (this.#transformModel.canTransform() && !this.#transformModel.isAnimating()) {
			this.#transformModel.setMatrix(this.#transformModel.clamp(matrix));
		}
	}

	#getCentroid(): IPoint {
		const pointers = [...this.#pointers.values()];
		return {
			x: pointers.reduce((sum, { x }) => sum + x, 0) / pointers.length,
			y: pointers.reduce((sum, { y }) => sum + y, 0) / pointers.length,
		};
	}

	/** 0 for a single pointer. */
	#getDistance(): number {
		const distances = [...this.#pointers.values()].map(({ x, y }) =>
			Math.hypot(x - this.#centroid.x, y - this.#centroid.y),
		);
		// For two pointers this is half their gap: 200 px apart gives 100, so a threshold of 10
		// needs the gap to change by more than 20 px.
		return distances.length > 1 ? Math.max(...distances) : 0;
	}
}
