import { logFailure } from "../../core/logging/logFailure.ts";
import { NavigationAction, ReaderViewGestureType } from "../../core/readingsystem/viewEnumerations.ts";
import { Axis } from "../../core/util/enumerations.ts";
import type { SelectionChangedEngineEvent } from "../events/documentEvents.ts";
import type { PointerEngineEvent } from "../events/inputEvents.ts";
import type { IReaderViewModel } from "../view/readerViewModelTypes.ts";
import type { RendererRuntime } from "../view/rendererTypes.ts";
import { type Drag, DragMeter } from "./DragMeter.ts";
import { isPointerTypeEnabled, isTakenByDocument } from "./PanZoomGestureHandler.ts";

interface WaitingSwipe {
	event: PointerEngineEvent;
	drag: Drag;
}

/**
 * Turns pages with one finger. Readers don't wait for a turn to end: a finger that is down by then moves the next page
 * from where it is, and a swipe that was let go by then turns it.
 */
export class SwipeGestureHandler {
	readonly #model: IReaderViewModel;
	readonly #pointers = new Set<number>();
	/** The primary pointer, as long as it may swipe. */
	#finger: DragMeter | null = null;
	#selectionAtPress: SelectionChangedEngineEvent | null = null;
	#waitingSwipe: WaitingSwipe | null = null;

	constructor(model: IReaderViewModel) {
		this.#model = model;
		for (const type of ["activeRendererRuntimeConfigChanged", "readerViewOptionsChanged"] as const) {
			model.addEngineEventListener(type, () => this.#reset());
		}
		model.addEngineEventListener("activeGestureTypeChanged", ({ oldGestureType }) => {
			if (oldGestureType === ReaderViewGestureType.SWIPE_NAVIGATION) {
				// The app or a voice has moved the pages on, and the finger meant the one it had in hand.
				this.#finger = null;
			} else if (!this.#isActive()) {
				this.#finger?.restart();
			}
		});
		model.addEngineEventListener("navigationStarted", () => {
			this.#waitingSwipe = null;
		});
		for (const type of ["canPerformNextChanged", "canPerformPreviousChanged"] as const) {
			// Not at once: the view is still telling what it can do.
			model.addEngineEventListener(type, () => queueMicrotask(() => this.#performWaitingSwipe()));
		}
	}

	hasPointers(): boolean {
		return this.#pointers.size > 0;
	}

	handlePointerEngineEvent(event: PointerEngineEvent): void {
		const model = this.#model;
		const runtime = model.getCurrentRuntimeEntry()?.runtime;
		const isTurning = model.isNavigating() || model.isRendererTransitioning();
		if (!runtime || (!isTurning && !model.isGestureAllowed(ReaderViewGestureType.SWIPE_NAVIGATION))) {
			this.#reset();
			return;
		}
		if (!isPointerTypeEnabled(event, model.getOptions().gestureOptions.swipeNavigation.pointerTypes)) {
			return;
		}
		if (event.type === "pointerdown") {
			if (!isTurning) {
				// The reader goes on by himself.
				this.#waitingSwipe = null;
			}
			this.#press(event);
			return;
		}
		const finger = this.#finger?.pointerId === event.pointerId ? this.#finger : null;
		finger?.move(event);
		if (event.type !== "pointermove") {
			const action = finger && this.#release(event, finger, runtime, isTurning);
			this.#forgetPointer(event.pointerId);
			this.#perform(action);
		} else if (finger && isTurning) {
			finger.restart();
		} else if (finger) {
			this.#move(event, finger, runtime);
		}
	}

	#press(event: PointerEngineEvent): void {
		if (isTakenByDocument(event)) {
			return;
		}
		this.#pointers.add(event.pointerId);
		const isMainButton = event.pointerType === "mouse" ? event.buttons === 1 : event.isPrimary;
		if (isMainButton && this.#pointers.size === 1) {
			const { pointerDragThresholdPx } = this.#model.getOptions().gestureOptions.swipeNavigation;
			this.#finger = new DragMeter(event, pointerDragThresholdPx);
			this.#selectionAtPress = this.#model.getPropertyStore().getSelection();
		}
	}

	#move(event: PointerEngineEvent, finger: DragMeter, runtime: RendererRuntime): void {
		const drag = finger.getDrag();
		if (!this.#model.getActiveGestureType()) {
			if (isTakenByDocument(event)) {
				this.#forgetPointer(event.pointerId);
			} else if (this.#isSwipe(drag, runtime)) {
				this.#model.setActiveGestureType(ReaderViewGestureType.SWIPE_NAVIGATION);
			}
		}
		if (this.#isActive()) {
			this.#perform(runtime.handlePointerEngineEvent(event, drag));
		}
	}

	#release(
		event: PointerEngineEvent,
		finger: DragMeter,
		runtime: RendererRuntime,
		isTurning: boolean,
	): NavigationAction | null {
		const action =
			!isTurning && this.#isActive() ? runtime.handlePointerEngineEvent(event, finger.getDrag()) : null;
		const drag = finger.getWholeDrag();
		if (event.type === "pointercancel" || isTurn(action) || !this.#isSwipe(drag, runtime)) {
			return action;
		}
		if (!isTurning) {
			// The last turn may have ended only just before the finger was lifted.
			const wholeAction = finger.hasRestarted() ? runtime.handlePointerEngineEvent(event, drag) : null;
			return isTurn(wholeAction) ? wholeAction : action;
		}
		// A swipe over pages that are being left for another place is not meant for that place.
		if (this.#model.getReaderView().getActiveNavigationAction() !== NavigationAction.GOTO) {
			this.#waitingSwipe = { event, drag };
		}
		return null;
	}

	#performWaitingSwipe(): void {
		const runtime = this.#model.getCurrentRuntimeEntry()?.runtime;
		if (
			this.#waitingSwipe &&
			runtime &&
			this.#model.isGestureAllowed(ReaderViewGestureType.SWIPE_NAVIGATION)
		) {
			const { event, drag } = this.#waitingSwipe;
			const action = runtime.handlePointerEngineEvent(event, drag);
			// Otherwise the page beside is still to come.
			if (isTurn(action)) {
				this.#waitingSwipe = null;
				this.#perform(action);
			}
		}
	}

	#perform(action: NavigationAction | null): void {
		if (action) {
			this.#model.navigate(action).catch(logFailure);
		}
	}

	#isActive(): boolean {
		return this.#model.getActiveGestureType() === ReaderViewGestureType.SWIPE_NAVIGATION;
	}

	#isSwipe(drag: Drag, runtime: RendererRuntime): boolean {
		const way = runtime.getSwipeNavigationAxis() === Axis.X ? drag.x : drag.y;
		return this.#pointers.size === 1 && Math.abs(way) > drag.slack && !this.#isSelecting();
	}

	/** A finger that has selected a word goes on to select more. */
	#isSelecting(): boolean {
		const selection = this.#model.getPropertyStore().getSelection();
		return selection !== this.#selectionAtPress && selection !== null && selection.isRange;
	}

	#forgetPointer(pointerId: number): void {
		this.#pointers.delete(pointerId);
		if (this.#finger?.pointerId === pointerId) {
			this.#finger = null;
		}
	}

	#reset(): void {
		this.#pointers.clear();
		this.#finger = null;
		this.#waitingSwipe = null;
	}
}

function isTurn(action: NavigationAction | null): boolean {
	return action !== null && action !== NavigationAction.CURRENT;
}
