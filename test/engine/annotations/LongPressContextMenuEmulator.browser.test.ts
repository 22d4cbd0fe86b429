/*
 * Checks when a held press becomes a contextmenu event, with pointer events and with touch events.
 * The tests send made-up input to one element, move a fake clock on, and compare the menus and
 * clicks that the element hears.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { LongPressContextMenuEmulator } from "../../../src/engine/annotations/LongPressContextMenuEmulator.ts";

const element = document.createElement("div");
const heard: string[] = [];
let emulator: LongPressContextMenuEmulator | null = null;

beforeEach(() => {
	vi.useFakeTimers();
	heard.length = 0;
	document.body.append(element);
	for (const type of ["contextmenu", "click"] as const) {
		// The element outlives each test, but adding the same function again has no effect, so
		// events are not noted twice.
		element.addEventListener(type, note);
	}
});
afterEach(() => {
	emulator?.destroy();
	element.remove();
	vi.useRealTimers();
});

const note = (event: MouseEvent) => heard.push(`${event.type} ${event.clientX}`);

const send = (type: string, clientX: number, pointerId = 1) => {
	const position = { bubbles: true, clientX, clientY: 5, screenX: clientX, screenY: 5 };
	if (type.startsWith("touch")) {
		// Not every browser lets a script make touches.
		const changedTouches = [{ ...position, identifier: pointerId, target: element }];
		element.dispatchEvent(Object.assign(new Event(type, { bubbles: true }), { changedTouches }));
	} else {
		element.dispatchEvent(new PointerEvent(type, { ...position, pointerId }));
	}
};

it.each([
	{ start: "pointerdown", move: "pointermove", end: "pointerup", usesTouchEvents: false },
	{ start: "touchstart", move: "touchmove", end: "touchend", usesTouchEvents: true },
])("sends a menu for a long press, told by $start", ({ start, move, end, usesTouchEvents }) => {
	emulator = new LongPressContextMenuEmulator(element, usesTouchEvents);
	// Presses at x 100, plays the events in between, waits a second, then releases and clicks. A
	// menu swallows the click that follows it.
	const press = (...meanwhile: [type: string, x: number, pointerId?: number][]) => {
		heard.length = 0;
		send(start, 100);
		for (const event of meanwhile) {
			send(...event);
		}
		vi.advanceTimersByTime(1000);
		send(end, 100);
		send("click", 100);
		return [...heard];
	};
	// A move of 9 pixels still counts as holding still, while 10 pixels, a second finger or an
	// early release leave an ordinary click.
	expect(press([move, 109])).toEqual(["contextmenu 100"]);
	expect(press([move, 110])).toEqual(["click 100"]);
	expect(press([start, 130, 2])).toEqual(["click 100"]);
	expect(press([end, 100])).toEqual(["click 100"]);
	emulator.destroy();
	expect(press()).toEqual(["click 100"]);
});
