import type { MousePositionRecord } from "../events/inputEvents.ts";

export type PointerEventType = "pointerdown" | "pointermove" | "pointerup" | "pointercancel";

/** One step of one pointer, told by a pointer, touch or mouse event. */
export interface PointerReport extends MousePositionRecord {
	type: PointerEventType;
	domEvent: PointerEvent | TouchEvent | MouseEvent;
	/** What the DOM event was aimed at; null for a cancellation made by the tracking itself. */
	target: EventTarget | null;
	/** Whether the page's content had prevented the default before the tracking saw the event. */
	isDefaultPrevented: boolean;
	cancelable: boolean;
	isPrimary: boolean;
	isTrusted: boolean;
	pointerId: number;
	pointerType: string;
}

/** A window, or what hears its events in its place. */
export type InputWindow = Pick<
	Window,
	"addEventListener" | "document" | "getSelection" | "removeEventListener"
>;

export interface PointerTrackingOptions {
	/** Where a press must begin to be tracked. */
	startTarget: Pick<EventTarget, "addEventListener" | "removeEventListener">;
	/** The window of that target: moves and ends are followed all over it. */
	window: InputWindow;
	isMouseSwipeAllowed: boolean;
	/** Takes the capture over from the pressed element once the pointer is dragged. */
	dragTarget?: Element;
	/** Whether a finger on this place moves pages, and not the browser. Not given where the browser pans. */
	isGestureActive?: (target: EventTarget | null, finger?: ActivePointer) => boolean;
	report: (report: PointerReport) => void;
}

export interface ActivePointer {
	last: PointerEvent;
	/** Where the press began. Browsers let every touch capture it, unless something else does. */
	pressed: Element;
	captured: Element | null;
	isDragged: boolean;
	startX: number;
	startY: number;
}

const followingTypes = ["pointermove", "pointerup", "pointercancel"] as const;

/** A pen never stands quite still during a click, and a capture that moves takes the click with it. */
const clickJitterPx = 4;

/** Follows the pointers that go down on an element until they are lifted or cancelled. */
export class PointerTracking {
	readonly #options: PointerTrackingOptions;
	readonly #active = new Map<number, ActivePointer>();
	/** Looks for pressed elements that go away, such as the loading content of a page that has just come. */
	#removals: MutationObserver | null = null;
	#enabled = false;

	constructor(options: PointerTrackingOptions) {
		this.#options = options;
	}

	enable(): void {
		if (!this.#enabled) {
			this.#enabled = true;
			this.#options.startTarget.addEventListener("pointerdown", this);
			if (this.#options.isGestureActive) {
				this.#options.startTarget.addEventListener("touchmove", this, { passive: false });
			}
		}
	}

	/** Cancels what is in progress, so that nobody waits for a pointer to be lifted. */
	disable(): void {
		if (!this.#enabled) {
			return;
		}
		this.#enabled = false;
		this.#options.startTarget.removeEventListener("pointerdown", this);
		this.#options.startTarget.removeEventListener("touchmove", this);
		const pointers = [...this.#active.values()];
		this.#active.clear();
		this.#stopFollowing();
		for (const { captured, last, pressed } of pointers) {
			// A frame that is removed with a captured touch takes all further touches of the page with it.
			release(captured ?? pressed, last.pointerId);
			this.#options.report({
				...pointerReport("pointercancel", last, false),
				target: null,
				cancelable: false,
			});
		}
	}

	handleEvent(event: Event): void {
		const pointerEvent = event as PointerEvent;
		// Read before the tracking prevents the platform's own pinch: that is not the content's doing.
		const isDefaultPrevented = event.defaultPrevented;
		switch (event.type) {
			case "pointerdown":
				this.#start(pointerEvent);
				this.#options.report(pointerReport("pointerdown", pointerEvent, isDefaultPrevented));
				break;
			case "pointermove":
				if (this.#move(pointerEvent)) {
					this.#options.report(pointerReport("pointermove", pointerEvent, isDefaultPrevented));
				}
				break;
			case "touchmove":
				// Chromium lets a quick swipe end in a fling even if nothing pans, and takes the next tap for its end.
				if (event.cancelable && this.#options.isGestureActive?.(event.target, ...this.#active.values())) {
					event.preventDefault();
				}
				break;
			case "pointerup":
			case "pointercancel":
				if (this.#end(pointerEvent)) {
					this.#options.report(pointerReport(event.type, pointerEvent, isDefaultPrevented));
				}
				break;
		}
	}

	#start(event: PointerEvent): void {
		if (this.#active.size === 0) {
			for (const type of followingTypes) {
				this.#options.window.addEventListener(type, this);
			}
			this.#watchRemovals();
		}
		const pressed = this.#pressedElement(event);
		this.#active.set(event.pointerId, {
			last: event,
			pressed,
			captured: this.#mayCapture(event) ? capture(pressed, event.pointerId) : null,
			isDragged: false,
			startX: event.screenX,
			startY: event.screenY,
		});
		this.#preventPlatformPinch(event);
	}

	#move(event: PointerEvent): boolean {
		this.#preventPlatformPinch(event);
		const pointer = this.#active.get(event.pointerId);
		if (!pointer) {
			return false;
		}
		pointer.last = event;
		const distance = Math.hypot(event.screenX - pointer.startX, event.screenY - pointer.startY);
		if (pointer.captured && !pointer.isDragged && distance > clickJitterPx) {
			pointer.isDragged = true;
			const { dragTarget } = this.#options;
			if (dragTarget) {
				pointer.captured = capture(dragTarget, event.pointerId);
			}
		}
		return true;
	}

	#end(event: PointerEvent): boolean {
		this.#preventPlatformPinch(event);
		const pointer = this.#active.get(event.pointerId);
		if (!pointer) {
			return false;
		}
		if (pointer.isDragged && event.pointerType === "mouse") {
			swallowClick(this.#options.window);
		}
		release(pointer.captured, event.pointerId);
		this.#active.delete(event.pointerId);
		if (this.#active.size === 0) {
			this.#stopFollowing();
		}
		return true;
	}

	/** Without its element a finger goes on in the frame below, and nobody here would hear that it was lifted. */
	#watchRemovals(): void {
		const { dragTarget } = this.#options;
		if (dragTarget) {
			this.#removals = new MutationObserver(() => {
				for (const [pointerId, pointer] of this.#active) {
					if (!(pointer.captured ?? pointer.pressed).isConnected) {
						pointer.captured = capture(dragTarget, pointerId);
					}
				}
			});
			this.#removals.observe(dragTarget, { childList: true, subtree: true });
		}
	}

	#stopFollowing(): void {
		this.#removals?.disconnect();
		this.#removals = null;
		for (const type of followingTypes) {
			this.#options.window.removeEventListener(type, this);
		}
	}

	#mayCapture(event: PointerEvent): boolean {
		const isSwipe =
			event.pointerType !== "mouse" || (this.#options.isMouseSwipeAllowed && event.buttons === 1);
		// A captured pointer cannot extend a text selection. The window is asked, since pictures of a book can take
		// the place of its document's members.
		const selection = this.#options.window.getSelection();
		return isSwipe && (!selection || selection.isCollapsed);
	}

	#pressedElement(event: PointerEvent): Element {
		const target = event.target as Node | null;
		return target?.nodeType === 1 ? (target as Element) : this.#options.window.document.documentElement;
	}

	#preventPlatformPinch(event: PointerEvent): void {
		if (event.cancelable && this.#active.size >= 2) {
			event.preventDefault();
		}
	}
}

function capture(element: Element, pointerId: number): Element | null {
	try {
		element.setPointerCapture(pointerId);
		return element;
	} catch {
		// The pointer may have ended already.
		return null;
	}
}

function release(element: Element | null, pointerId: number): void {
	try {
		element?.releasePointerCapture(pointerId);
	} catch {
		// The platform may have released it already.
	}
}

/** WebKit presses what a drag began on, even when something else has captured the pointer. */
function swallowClick(window: InputWindow): void {
	const swallow = (event: Event): void => {
		event.preventDefault();
		event.stopImmediatePropagation();
	};
	window.addEventListener("click", swallow, true);
	// The browser sends it right after the release, if at all.
	setTimeout(() => window.removeEventListener("click", swallow, true), 0);
}

function pointerReport(
	type: PointerEventType,
	event: PointerEvent,
	isDefaultPrevented: boolean,
): PointerReport {
	return {
		...copyMousePosition(event),
		type,
		domEvent: event,
		target: event.target,
		isDefaultPrevented,
		cancelable: event.cancelable,
		isPrimary: event.isPrimary,
		isTrusted: event.isTrusted,
		pointerId: event.pointerId,
		pointerType: event.pointerType,
	};
}

/** Reads the fields that a DOM event only answers through its prototype. */
export function copyMousePosition(event: MousePositionRecord): MousePositionRecord {
	const { buttons, clientX, clientY, ctrlKey, metaKey, pageX, pageY, screenX, screenY } = event;
	return { buttons, clientX, clientY, ctrlKey, metaKey, pageX, pageY, screenX, screenY };
}
