/**
 * Turns a press that stays in place for 500 ms into a "contextmenu" event on the pressed element.
 * A start event sets the timer and adds listeners to the window, which stay only while a press is
 * watched. Lifting, cancelling, moving too far or a second press ends the watch without a menu.
 * After a menu, clicks in the element are stopped until the next press begins.
 */
const longPressMs = 500;
/** A finger never lies quite still. */
const toleratedDistancePx = 10;

/**
 * The fields that touches and pointer events have in common.
 */
type Press = Pick<Touch, "clientX" | "clientY" | "screenX" | "screenY"> & {
	readonly target: EventTarget | null;
};

const pointerEvents = {
	start: "pointerdown",
	move: "pointermove",
	following: ["pointermove", "pointerup", "pointercancel"],
};
const touchEvents = {
	start: "touchstart",
	move: "touchmove",
	following: ["touchmove", "touchend", "touchcancel"],
};

/**
 * Sends "contextmenu" for a long press, which iOS doesn't do by itself, and keeps back the click that iOS sends when
 * the finger is lifted.
 */
export class LongPressContextMenuEmulator {
	readonly #element: HTMLElement;
	readonly #events: typeof pointerEvents;
	#press: Press | null = null;
	#timer = 0;
	/** From the menu to the next press. */
	#isClickKeptBack = false;

	constructor(element: HTMLElement, usesTouchEvents: boolean) {
		this.#element = element;
		this.#events = usesTouchEvents ? touchEvents : pointerEvents;
		// The object itself is the listener, so all events arrive in handleEvent(). Removal needs
		// the same object and the same capture flag.
		element.addEventListener(this.#events.start, this, true);
		element.addEventListener("click", this, true);
	}

	destroy(): void {
		this.#cancel();
		this.#element.removeEventListener(this.#events.start, this, true);
		this.#element.removeEventListener("click", this, true);
	}

	handleEvent(event: Event): void {
		if (event.type === "click") {
			if (this.#isClickKeptBack) {
				event.stopImmediatePropagation();
			}
			return;
		}
		const presses: Press[] =
			"changedTouches" in event ? Array.from((event as TouchEvent).changedTouches) : [event as PointerEvent];
		if (event.type === this.#events.start) {
			for (const press of presses) {
				this.#start(press);
			}
		} else if (event.type !== this.#events.move || presses.some((press) => this.#hasMoved(press))) {
			// Any followed event other than a move is the end or the cancellation of a press.
			this.#cancel();
		}
	}

	#start(press: Press): void {
		this.#isClickKeptBack = false;
		if (this.#press) {
			// Two fingers want something else.
			this.#cancel();
			return;
		}
		// A copy: the event's target changes on its way through the page.
		const { clientX, clientY, screenX, screenY, target } = press;
		this.#press = { clientX, clientY, screenX, screenY, target };
		this.#timer = window.setTimeout(() => this.#fire(), longPressMs);
		for (const type of this.#events.following) {
			window.addEventListener(type, this, true);
		}
	}

	/**
	 * Measured from the start of the press, on each axis by itself: from 100, 200 to 109, 209 is
	 * still tolerated, 110, 200 is not.
	 */
	#hasMoved({ screenX, screenY }: Press): boolean {
		return (
			this.#press !== null &&
			(Math.abs(screenX - this.#press.screenX) >= toleratedDistancePx ||
				Math.abs(screenY - this.#press.screenY) >= toleratedDistancePx)
		);
	}

	#fire(): void {
		const press = this.#press;
		// Clears #press, which is why it was read before.
		this.#cancel();
		if (press?.target instanceof Element) {
			this.#isClickKeptBack = true;
			const { clientX, clientY, screenX, screenY } = press;
			press.target.dispatchEvent(
				new MouseEvent("contextmenu", { bubbles: true, clientX, clientY, screenX, screenY }),
			);
		}
	}

	#cancel(): void {
		clearTimeout(this.#timer);
		this.#press = null;
		for (const type of this.#events.following) {
			window.removeEventListener(type, this, true);
		}
	}
}
