/*
 * Drives the two pointer trackers with bare event targets that carry only the members the trackers
 * are given, so events go out synchronously and no page is needed. Both suites pass the same
 * report function, which appends one short string per report to a shared array. Each take empties
 * that array, so an expectation covers just what came since the take before it. Presses are sent
 * to the start element, while moves and ends go to the window. A last table checks the
 * touch-action text on its own.
 */
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { type PointerReport, PointerTracking } from "../../../src/engine/input/PointerTracking.ts";
import { TouchMouseTracking } from "../../../src/engine/input/TouchMouseTracking.ts";
import { touchActionValue } from "../../../src/engine/input/touchAction.ts";

/** Reads "pointerdown 1" for pointer 1; "*" marks the primary pointer, "!" what can't be cancelled. */
const reports: string[] = [];
/**
 * The marks follow the id in a fixed order, so a primary pointer whose report can't be cancelled
 * reads "pointercancel 1*!".
 */
const report = ({ type, pointerId, isPrimary, cancelable, isDefaultPrevented }: PointerReport) => {
	const marks = `${isPrimary ? "*" : ""}${cancelable ? "" : "!"}${isDefaultPrevented ? " (dealt with)" : ""}`;
	reports.push(`${type} ${pointerId}${marks}`);
};
/**
 * Taking also empties the list, so a take whose result is ignored serves to drop the reports of a
 * test's preparation.
 */
const take = () => reports.splice(0).join(", ");

const createWindow = (selection: { isCollapsed: boolean } | null = null) => {
	const documentElement = Object.assign(new EventTarget(), { nodeType: 1 });
	// As in a document with a picture of that name.
	const document = { documentElement, getSelection: {} };
	// Only the window's getSelection can be called; calling the document's plain object would
	// throw. The key ontouchstart exists although its value is null, so a check with "in" finds
	// it.
	const members = { document, getSelection: () => selection, ontouchstart: null };
	return Object.assign(new EventTarget(), members) as unknown as Window;
};

/**
 * Dispatch is synchronous, so the returned event already shows in defaultPrevented whether a
 * listener prevented it.
 */
const send = (target: EventTarget, type: string, fields: object): Event => {
	const event = Object.assign(new Event(type, { cancelable: true }), fields);
	target.dispatchEvent(event);
	return event;
};

beforeEach(() => {
	reports.length = 0;
});

describe("pointer tracking", () => {
	beforeAll(() => {
		// The class does nothing, so no mutation is ever delivered during these tests.
		vi.stubGlobal(
			"MutationObserver",
			class {
				disconnect() {}
				observe() {}
			},
		);
	});
	afterAll(() => {
		vi.unstubAllGlobals();
	});

	const createElement = () =>
		Object.assign(new EventTarget(), {
			nodeType: 1,
			setPointerCapture: vi.fn(),
			releasePointerCapture: vi.fn(),
		});
	// The start element and the drag target are separate objects with their own spies, which lets
	// a test tell which of them captured a pointer.
	const open = (selection: { isCollapsed: boolean } | null = null) => {
		const window = createWindow(selection);
		const element = createElement();
		const dragTarget = createElement();
		const tracking = new PointerTracking({
			startTarget: element,
			window,
			isMouseSwipeAllowed: false,
			dragTarget: dragTarget as unknown as Element,
			report,
		});
		tracking.enable();
		return { window, element, dragTarget, tracking };
	};
	// Only pointer 1 is primary. The distance from a press at 0 is set through screenX alone.
	const touch = (pointerId: number, screenX = 0) => ({
		pointerId,
		pointerType: "touch",
		isPrimary: pointerId === 1,
		buttons: 1,
		screenX,
		screenY: 0,
	});

	// Pointer 3 never went down, so its move is missing from the reports. Moves are prevented
	// while two fingers are down, and no longer once pointer 1 is up and one finger is left. After
	// its cancel, pointer 2 is forgotten too.
	it("follows fingers to their end, and keeps the platform from pinching with them", () => {
		const { window, element } = open();
		expect(send(element, "pointerdown", touch(1)).defaultPrevented).toBe(false);
		expect(send(element, "pointerdown", touch(2)).defaultPrevented).toBe(true);
		expect(send(window, "pointermove", touch(1)).defaultPrevented).toBe(true);
		send(window, "pointermove", touch(3));
		send(window, "pointerup", touch(1));
		expect(send(window, "pointermove", touch(2)).defaultPrevented).toBe(false);
		send(window, "pointercancel", touch(2));
		send(window, "pointermove", touch(2));
		expect(take()).toBe(
			"pointerdown 1*, pointerdown 2, pointermove 1*, pointerup 1*, pointermove 2, pointercancel 2",
		);
	});

	// The second press is prevented by the tracking itself, as the test before shows, yet its
	// report carries no mark.
	it("tells what the page's content has dealt with, but not what it prevented itself", () => {
		const { element } = open();
		send(element, "pointerdown", touch(1));
		send(element, "pointerdown", touch(2));
		// This press is built by hand because it has to be prevented before it is dispatched,
		// which send can't do.
		const press = Object.assign(new Event("pointerdown", { cancelable: true }), touch(3));
		press.preventDefault();
		element.dispatchEvent(press);
		expect(take()).toBe("pointerdown 1*, pointerdown 2, pointerdown 3 (dealt with)");
	});

	// A move of 3 leaves the capture with the pressed element and a move of 9 hands it to the drag
	// target, so the limit lies between the two. Lifting the finger releases the drag target's
	// capture.
	it("captures the pressed element first, and the drag target once the finger moves away", () => {
		const { window, element, dragTarget } = open();
		send(element, "pointerdown", touch(1));
		send(window, "pointermove", touch(1, 3));
		expect([element.setPointerCapture.mock.calls, dragTarget.setPointerCapture.mock.calls]).toEqual([
			[[1]],
			[],
		]);
		send(window, "pointermove", touch(1, 9));
		send(window, "pointerup", touch(1));
		expect([dragTarget.setPointerCapture.mock.calls, dragTarget.releasePointerCapture.mock.calls]).toEqual([
			[[1]],
			[[1]],
		]);
	});

	// The press is still reported in both cases; only the capture is left out. A selection that is
	// not collapsed means that some text is selected.
	it.each([
		["a mouse that must not swipe", null, { ...touch(1), pointerType: "mouse" }],
		["a finger over selected text", { isCollapsed: false }, touch(1)],
	])("leaves %s uncaptured", (_, selection, press) => {
		const { element } = open(selection);
		send(element, "pointerdown", press);
		expect(element.setPointerCapture).not.toHaveBeenCalled();
		expect(take()).toBe("pointerdown 1*");
	});

	it("cancels what is down when it is disabled", () => {
		const { window, element, tracking } = open();
		send(element, "pointerdown", touch(1));
		send(element, "pointerdown", touch(2));
		// Drops the two presses, so that only what disabling causes is compared.
		take();
		tracking.disable();
		send(window, "pointerup", touch(1));
		send(element, "pointerdown", touch(1));
		expect(take()).toBe("pointercancel 1*!, pointercancel 2!");
	});
});

describe("touch and mouse tracking", () => {
	beforeEach(() => {
		// With a fake clock the pause between a tap and a mouse press is exact to the millisecond.
		vi.useFakeTimers({ now: 100_000 });
	});
	afterEach(() => {
		vi.useRealTimers();
	});

	const open = (isContentFrame = false) => {
		const window = createWindow();
		const element = new EventTarget();
		const tracking = new TouchMouseTracking({ startTarget: element, window, isContentFrame, report });
		tracking.enable();
		return {
			tracking,
			// The mouse has no identifier of its own and appears in the reports as pointer -1.
			mouse: (type: string) => send(type === "mousedown" ? element : window, type, { button: 0, buttons: 1 }),
			/** `changed` and `down` are the identifiers of fingers. */
			touch: (type: string, changed: number[], down: number[]) => {
				const list = (ids: number[]) => ids.map((identifier) => ({ identifier }));
				send(type === "touchstart" ? element : window, type, {
					changedTouches: list(changed),
					touches: list(down),
				});
			},
		};
	};

	// Finger 8 does not become primary when 7 is lifted. Finger 9 does, because nothing is down
	// when it starts. The second move of 8 comes after its cancel and is left out.
	it("reports each finger that changed, the first one as the primary", () => {
		const { touch } = open();
		touch("touchstart", [7, 8], [7, 8]);
		touch("touchmove", [8], [7, 8]);
		touch("touchend", [7], [8]);
		touch("touchcancel", [8], []);
		touch("touchmove", [8], [8]);
		touch("touchstart", [9], [9]);
		expect(take()).toBe(
			"pointerdown 7*, pointerdown 8, pointermove 8, pointerup 7*, pointercancel 8, pointerdown 9*",
		);
	});

	// The second touchstart lists only finger 2 as down, so finger 1 must be gone. Its cancel
	// comes before the new press, which is why 2 counts as primary.
	it("cancels fingers whose end the platform kept to itself", () => {
		const { touch } = open();
		touch("touchstart", [1], [1]);
		touch("touchstart", [2], [2]);
		expect(take()).toBe("pointerdown 1*, pointercancel 1*, pointerdown 2*");
	});

	// A mouse press up to and including 1000 ms after the touch is dropped; at 1001 ms it counts
	// as a real one.
	it.each([
		[500, ""],
		[1000, ""],
		[1001, "pointerdown -1*"],
	])("takes a mouse press %i ms after a tap for what it is", (pause, expected) => {
		const { touch, mouse } = open();
		touch("touchstart", [1], [1]);
		touch("touchend", [1], []);
		take();
		vi.advanceTimersByTime(pause);
		mouse("mousedown");
		expect(take()).toBe(expected);
	});

	// The last two columns are what follows the touch's press and what a later mouse move and
	// disabling add. Outside a frame that move is still reported and disabling cancels the mouse
	// once more; in a frame both are silent.
	it.each([
		[false, "pointercancel -1*!", "pointermove -1*, pointercancel -1*!"],
		[true, "pointercancel -1*!", ""],
	])("ends a mouse press by touch, drag or disabling (in a frame: %s)", (isContentFrame, byTouch, after) => {
		const { touch, mouse, tracking } = open(isContentFrame);
		mouse("mousedown");
		mouse("dragstart");
		mouse("mousemove");
		expect(take()).toBe("pointerdown -1*, pointercancel -1*!");
		mouse("mousedown");
		touch("touchstart", [1], [1]);
		expect(take()).toBe(`pointerdown -1*, pointerdown 1*, ${byTouch}`);
		touch("touchend", [1], []);
		take();
		mouse("mousemove");
		tracking.disable();
		expect(take()).toBe(after);
	});

	// Finger 1 is already lifted, so only 2 is cancelled, and without the primary mark. Its late
	// touchend adds nothing.
	it("cancels the fingers that are down when it is disabled", () => {
		const { touch, tracking } = open();
		touch("touchstart", [1, 2], [1, 2]);
		touch("touchend", [1], [2]);
		take();
		tracking.disable();
		touch("touchend", [2], []);
		expect(take()).toBe("pointercancel 2!");
	});
});

// The first value says whether the platform supports the single pan values. Without that support
// the result is "manipulation" even though both directions are asked for.
it.each([
	[true, false, false, "none"],
	[true, true, false, "pan-x"],
	[true, true, true, "pan-x pan-y"],
	[false, true, true, "manipulation"],
])("leaves native panning to the platform (%s, %s, %s)", (isSupported, panX, panY, expected) => {
	expect(touchActionValue(isSupported, panX, panY)).toBe(expected);
});
