/*
 * Turns touch and mouse events into one kind of pointer report. While enabled, presses are awaited
 * on the start target; listeners for moves and ends are added to the window when a press begins
 * and removed when it ends. The object is its own listener, so one handler sorts the events by
 * type. Touch and mouse share state: a recent touch keeps a mousedown from counting, and a
 * starting touch cancels a mouse press.
 */
import { isTouchTakenByContent } from "./iosZoomPreventer.ts";
import {
	copyMousePosition,
	type InputWindow,
	type PointerEventType,
	type PointerReport,
} from "./PointerTracking.ts";

export interface TouchMouseTrackingOptions {
	/** Where a press must begin to be tracked. */
	startTarget: Pick<EventTarget, "addEventListener" | "removeEventListener">;
	/** The window of that target: moves and ends are followed all over it. */
	window: InputWindow;
	/** A content frame ends a mouse press for good when a touch begins, and silently when it goes away. */
	isContentFrame?: boolean;
	report: (report: PointerReport) => void;
}

const touchFollowingTypes = ["touchmove", "touchend", "touchcancel"] as const;
const mouseFollowingTypes = ["mousemove", "mouseup"] as const;

/** Browsers repeat a tap as mouse events; after this time a press is a real one. */
const emulatedMouseMs = 1000;

const mousePointerId = -1;

// Browsers take touch listeners on a window for passive ones unless told otherwise.
const cancelableTouches = { passive: false };

/** Makes pointer reports from touch and mouse events, where pointer events are missing or unusable. */
export class TouchMouseTracking {
	readonly #options: TouchMouseTrackingOptions;
	readonly #hasTouch: boolean;
	#enabled = false;
	/**
	 * Set from the touch list at each start and lowered at each lift. Between events, zero means
	 * that no touch listeners are left on the window.
	 */
	#activeTouches = 0;
	/**
	 * The first touch reported since none was down. It is kept until all are gone, so a second
	 * finger doesn't become primary when the first one lifts.
	 */
	#primaryTouch: number | null = null;
	/**
	 * Kept so that a cancel can be made later, from the touches it lists and their last positions.
	 */
	#lastTouchEvent: TouchEvent | null = null;
	#lastTouchTime = 0;
	/** The last event of the mouse press in progress. */
	#lastMouseEvent: MouseEvent | null = null;

	constructor(options: TouchMouseTrackingOptions) {
		this.#options = options;
		this.#hasTouch = "ontouchstart" in options.window;
	}

	enable(): void {
		if (this.#enabled) {
			return;
		}
		this.#enabled = true;
		const { startTarget, window } = this.#options;
		if (this.#hasTouch) {
			startTarget.addEventListener("touchstart", this, cancelableTouches);
		}
		startTarget.addEventListener("mousedown", this);
		window.addEventListener("dragstart", this);
	}

	/** Cancels what is in progress, so that nobody waits for a pointer to be lifted. */
	disable(): void {
		if (!this.#enabled) {
			return;
		}
		this.#enabled = false;
		const { startTarget, window, isContentFrame } = this.#options;
		// Removal goes by type, listener and capture, so the passive option needn't be repeated.
		startTarget.removeEventListener("touchstart", this);
		startTarget.removeEventListener("mousedown", this);
		window.removeEventListener("dragstart", this);
		// Its touch list holds the fingers still down, while its changed ones may already be
		// lifted.
		const touchEvent = this.#activeTouches > 0 ? this.#lastTouchEvent : null;
		const mouseEvent = isContentFrame ? null : this.#lastMouseEvent;
		const reports = touchEvent
			? this.#touchReports("pointercancel", touchEvent, Array.from(touchEvent.touches))
			: [];
		if (mouseEvent) {
			reports.push(mouseReport("pointercancel", mouseEvent));
		}
		// State is cleared after the reports are made, since they need the primary touch, but
		// before they are sent: a receiver that calls back in here must find nothing in progress.
		this.#endTouches();
		this.#endMousePress();
		for (const report of reports) {
			this.#options.report({ ...report, target: null, cancelable: false });
		}
	}

	handleEvent(event: Event): void {
		switch (event.type) {
			case "touchstart":
				this.#startTouches(event as TouchEvent);
				break;
			case "touchmove":
				this.#lastTouchTime = Date.now();
				if (this.#activeTouches > 0) {
					this.#lastTouchEvent = event as TouchEvent;
					this.#touchReports("pointermove", event as TouchEvent).forEach(this.#options.report);
				}
				break;
			case "touchend":
				this.#liftTouches("pointerup", event as TouchEvent);
				break;
			case "touchcancel":
				this.#liftTouches("pointercancel", event as TouchEvent);
				break;
			// Once the browser starts a drag it sends no more mouse events, so no mouseup would
			// end the press.
			case "dragstart":
				this.#cancelMousePress();
				this.#endMousePress();
				break;
			default:
				this.#handleMouseEvent(event as MouseEvent);
		}
	}

	#startTouches(event: TouchEvent): void {
		const { window, isContentFrame } = this.#options;
		if (this.#activeTouches === 0) {
			for (const type of touchFollowingTypes) {
				window.addEventListener(type, this, cancelableTouches);
			}
		}
		const changed = touchIds(event.changedTouches);
		// A touch that begins now doesn't count as still down, so a lost one whose identifier is
		// used again gets its cancel too.
		const stillDown = touchIds(event.touches).filter((id) => !changed.includes(id));
		// Must run before the last event is replaced, as lost touches are read from it. Say touch
		// 1 was lifted unnoticed and touch 2 starts: stillDown is empty and one active touch is
		// more than none, so touch 1 is cancelled and touch 2 becomes primary.
		this.#cancelLostTouches(stillDown);
		this.#activeTouches = event.touches.length;
		this.#lastTouchEvent = event;
		this.#lastTouchTime = Date.now();
		this.#touchReports("pointerdown", event).forEach(this.#options.report);
		this.#cancelMousePress();
		// Elsewhere the press stays on record after its cancel, so its later moves and release are
		// still reported.
		if (isContentFrame) {
			this.#endMousePress();
		}
	}

	/** The platform does not always tell that a finger was lifted. */
	#cancelLostTouches(stillDown: number[]): void {
		const event = this.#lastTouchEvent;
		if (!event || this.#activeTouches <= stillDown.length) {
			return;
		}
		const lost = Array.from(event.touches).filter(({ identifier }) => !stillDown.includes(identifier));
		const reports = this.#touchReports("pointercancel", event, lost);
		if (stillDown.length === 0) {
			this.#primaryTouch = null;
		}
		for (const report of reports) {
			this.#options.report({ ...report, target: null });
		}
	}

	#liftTouches(type: "pointerup" | "pointercancel", event: TouchEvent): void {
		// Made before the state is reset, or a lifted touch would be taken for a new primary one.
		const reports = this.#touchReports(type, event);
		// With two fingers down, a touchend for one leaves 1 and the listeners stay; the next
		// leaves 0 and ends the tracking.
		this.#activeTouches = Math.max(0, this.#activeTouches - event.changedTouches.length);
		this.#lastTouchEvent = event;
		this.#lastTouchTime = Date.now();
		if (this.#activeTouches === 0) {
			this.#endTouches();
		}
		reports.forEach(this.#options.report);
	}

	#endTouches(): void {
		for (const type of touchFollowingTypes) {
			this.#options.window.removeEventListener(type, this);
		}
		this.#activeTouches = 0;
		this.#primaryTouch = null;
		this.#lastTouchEvent = null;
	}

	#handleMouseEvent(event: MouseEvent): void {
		if (event.type === "mousedown") {
			// After a touch at 5000 ms, a mousedown at 5300 is ignored, and so is one at exactly
			// 6000; one at 6001 begins a press. An ignored one adds no listeners, so its mouseup
			// is not reported either.
			if (this.#activeTouches === 0 && Date.now() - this.#lastTouchTime > emulatedMouseMs) {
				for (const type of mouseFollowingTypes) {
					this.#options.window.addEventListener(type, this);
				}
				this.#lastMouseEvent = event;
				this.#options.report(mouseReport("pointerdown", event));
			}
		} else if (this.#lastMouseEvent) {
			this.#lastMouseEvent = event;
			if (event.type === "mouseup") {
				// Ended before the report goes out, so that a receiver which disables tracking
				// doesn't cause a cancel after the release.
				this.#endMousePress();
			}
			this.#options.report(mouseReport(event.type === "mouseup" ? "pointerup" : "pointermove", event));
		}
	}

	/**
	 * Only reports, at the place of the last event. The press stays on record until it is ended
	 * separately.
	 */
	#cancelMousePress(): void {
		if (this.#lastMouseEvent) {
			const report = mouseReport("pointercancel", this.#lastMouseEvent);
			this.#options.report({ ...report, target: null, cancelable: false });
		}
	}

	#endMousePress(): void {
		for (const type of mouseFollowingTypes) {
			this.#options.window.removeEventListener(type, this);
		}
		this.#lastMouseEvent = null;
	}

	/**
	 * Makes one report for each touch without sending any. Positions come from the touch, but
	 * target and modifier keys from the event, so touches of one event share them. Moves prevented
	 * by the zoom preventer don't count as taken by the content.
	 */
	#touchReports(
		type: PointerEventType,
		event: TouchEvent,
		touches: Touch[] = Array.from(event.changedTouches),
	): PointerReport[] {
		return touches.map((touch) => {
			this.#primaryTouch ??= touch.identifier;
			return {
				type,
				domEvent: event,
				target: event.target,
				isDefaultPrevented: isTouchTakenByContent(event),
				buttons: 1,
				cancelable: event.cancelable,
				clientX: touch.clientX,
				clientY: touch.clientY,
				ctrlKey: event.ctrlKey,
				isPrimary: touch.identifier === this.#primaryTouch,
				isTrusted: event.isTrusted,
				metaKey: event.metaKey,
				pageX: touch.pageX,
				pageY: touch.pageY,
				pointerId: touch.identifier,
				pointerType: "touch",
				screenX: touch.screenX,
				screenY: touch.screenY,
			};
		});
	}
}

function touchIds(touches: TouchList): number[] {
	return Array.from(touches, ({ identifier }) => identifier);
}

function mouseReport(type: PointerEventType, event: MouseEvent): PointerReport {
	return {
		...copyMousePosition(event),
		type,
		domEvent: event,
		target: event.target,
		isDefaultPrevented: event.defaultPrevented,
		cancelable: event.cancelable,
		isPrimary: event.button === 0,
		isTrusted: event.isTrusted,
		pointerId: mousePointerId,
		pointerType: "mouse",
	};
}
