/*
 * Drives a real view in the browser with synthetic pointer, mouse and keyboard events and checks
 * the gestures that result. Tests call start first, which opens a view on a fake renderer and
 * stores the view and its first runtime in shared variables; the finger helpers read these
 * variables at the moment they send an event. Swipes are steered by replacing the runtime's
 * pointer handler, and zooming is read back from the transform manager. After a test the view is
 * closed, and an error logged on the way makes that test fail.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { Logger } from "../../../src/core/logging/Logger.ts";
import { SelectionChangedEngineEvent } from "../../../src/engine/events/documentEvents.ts";
import { ReadingSystemUtils } from "../../../src/engine/ReadingSystemUtils.ts";
import { FakeRenderer, type FakeRendererRuntime } from "../../support/FakeRenderer.ts";
import { type OpenView, openView } from "../view/openView.ts";

let opened: OpenView;
let runtime: FakeRendererRuntime;
/**
 * Collects errors that would otherwise just be logged. It is emptied before each test and must
 * still be empty after it.
 */
const logged: unknown[] = [];

/**
 * Going to the start has to be awaited: the runtime is fetched from the renderer afterwards, and
 * the helpers need its element.
 */
const start = async (options: Parameters<typeof openView>[0] = {}) => {
	opened = openView(options);
	await opened.view.goToStart();
	runtime = opened.renderer.runtimes[0] as FakeRendererRuntime;
};
beforeEach(async () => {
	logged.length = 0;
	vi.spyOn(Logger, "logError").mockImplementation((error) => logged.push(error));
});
// The view is closed before the check, so errors logged while closing count too.
afterEach(() => {
	opened.close();
	expect(logged).toEqual([]);
	vi.restoreAllMocks();
});

/** A finger on the view; positions are relative to it. */
function createFinger(pointerId: number) {
	// The box is measured anew for each event, so positions stay relative to the view. The event
	// goes to the runtime's element and bubbles up from there.
	const send = (type: string, x: number, y: number, prevented = false) => {
		const box = opened.element.getBoundingClientRect();
		const position = { clientX: box.x + x, clientY: box.y + y, screenX: box.x + x, screenY: box.y + y };
		const event = new PointerEvent(type, {
			...position,
			bubbles: true,
			buttons: type === "pointerup" ? 0 : 1,
			cancelable: true,
			isPrimary: pointerId === 1,
			pointerId,
			pointerType: "touch",
		});
		// Cancelling before dispatch makes the event arrive already prevented, as if the document
		// had claimed it.
		if (prevented) {
			event.preventDefault();
		}
		runtime.element.dispatchEvent(event);
	};
	return {
		down: (x: number, y: number, prevented?: boolean) => send("pointerdown", x, y, prevented),
		move: (x: number, y: number, prevented?: boolean) => send("pointermove", x, y, prevented),
		up: (x: number, y: number) => send("pointerup", x, y),
	};
}
const first = createFinger(1);
const second = createFinger(2);
const gesture = () => opened.view.getActiveGestureType();
/**
 * No active transform counts as scale 1.
 */
const scale = () => opened.view.getTransformManager().getActiveTransform()?.scale ?? 1;

it("a click beside the text ends the selection", async () => {
	await start();
	const selections: boolean[] = [];
	opened.view.addEngineEventListener("selectionChanged", ({ isRange }) => selections.push(isRange));
	const selection = { contentLocation: null, isRange: true, readerView: opened.view, selectionText: "word" };
	const [context] = opened.publication.documents[0]?.contexts ?? [];
	context?.onSelectionChanged(new SelectionChangedEngineEvent(selection), null);
	// A click on the page itself, away from any text, has to produce a second selection event with
	// isRange false.
	runtime.element.click();
	await expect.poll(() => selections).toEqual([true, false]);
});

describe("a swipe", () => {
	it("begins beyond 32 pixels along the runtime's axis, and turns the page it is asked to turn", async () => {
		await start();
		const offsets: [string, number, number][] = [];
		runtime.handlePointerEngineEvent = (event, { x, y }) => {
			offsets.push([event.type, x, y]);
			return event.type === "pointerup" ? "NEXT_RENDERABLE_PAGE" : null;
		};
		first.down(200, 100);
		// From 200 to 168 is exactly 32 pixels, which is not yet enough; the 200 pixels downwards
		// don't count, as the axis is horizontal.
		first.move(168, 300);
		expect(gesture()).toBeNull();
		// 33 pixels are enough. This is the first move the handler gets to see, with offsets
		// measured from where the finger went down: 167 - 200 = -33 and 110 - 100 = 10.
		first.move(167, 110);
		expect(gesture()).toBe("SWIPE_NAVIGATION");
		first.up(150, 110);
		expect(offsets).toEqual([
			["pointermove", -33, 10],
			["pointerup", -50, 10],
		]);
		expect([gesture(), opened.view.isNavigating()]).toEqual([null, true]);
		await vi.waitFor(() => expect(opened.shown()).toEqual(["0:1"]));
	});

	it("that turns no page is over when the finger is lifted", async () => {
		await start();
		first.down(200, 100);
		first.move(100, 100);
		expect(gesture()).toBe("SWIPE_NAVIGATION");
		// A second finger that comes and goes must not end the swipe of the first.
		second.down(10, 10);
		second.up(10, 10);
		expect(gesture()).toBe("SWIPE_NAVIGATION");
		first.up(100, 100);
		expect([gesture(), opened.view.isNavigating()]).toEqual([null, false]);
	});

	it("that turns no page leaves the reader where he is, also when the pages are laid out anew", async () => {
		await start();
		await opened.view.next();
		// The handler answers with the current page on release, so the swipe ends where it began.
		runtime.handlePointerEngineEvent = ({ type }) => (type === "pointerup" ? "CURRENT" : null);
		first.down(200, 100);
		first.move(100, 100);
		first.up(100, 100);
		// A further renderer has the pages laid out again. The page reached by next() must still
		// be shown, not the start.
		const renderer = new FakeRenderer({ area: 2 });
		opened.view.addRenderer(renderer);
		await vi.waitFor(() => expect(renderer.runtimes[0]?.page).toBeTruthy());
		await vi.waitFor(() => expect([opened.view.isNavigating(), opened.shown()]).toEqual([false, ["0:1"]]));
	});

	it("is over when the pages are taken away", async () => {
		await start();
		first.down(200, 100);
		first.move(100, 100);
		opened.view.renderTo(null);
		expect(gesture()).toBeNull();
	});

	it("does not begin with a move that the document needs itself", async () => {
		await start();
		first.down(200, 100);
		// The prevented move is just 10 pixels long, yet it rules out a swipe until the finger is
		// lifted: the 100 pixels that follow begin nothing. Below, a prevented press has the same
		// effect.
		first.move(190, 100, true);
		first.move(100, 100);
		first.up(100, 100);
		first.down(200, 100, true);
		first.move(100, 100);
		expect(gesture()).toBeNull();
	});
});

describe("two fingers", () => {
	it("zoom about the point between them, beyond 32 pixels each", async () => {
		await start();
		first.down(150, 300);
		second.down(250, 300);
		first.move(118, 300);
		second.move(282, 300);
		// Both fingers have moved 32 pixels outwards. The gesture is active but the scale is still
		// 1, so the way to the threshold doesn't make the page jump.
		expect([gesture(), scale()]).toEqual(["PAN_ZOOM", 1]);
		first.move(100, 300);
		// The fingers are now 200 pixels apart instead of 164, with their middle still at x = 200.
		second.move(300, 300);
		expect(scale()).toBeGreaterThan(1.1);
		const box = runtime.element.getBoundingClientRect();
		const view = opened.element.getBoundingClientRect();
		// The middle of the content stays between the fingers.
		expect(box.x + box.width / 2 - view.x).toBeCloseTo(200, 0);
		const reached = scale();
		second.up(300, 300);
		// The remaining finger goes on panning: 30 pixels down move the page by 30 and leave the
		// scale alone.
		first.move(150, 330);
		expect(runtime.element.getBoundingClientRect().y - box.y).toBeCloseTo(30, 0);
		first.up(150, 330);
		expect([gesture(), scale()]).toEqual([null, reached]);
		// A zoomed page moves under one finger, where another one would be turned.
		first.down(200, 300);
		first.move(100, 300);
		expect(gesture()).toBe("PAN_ZOOM");
	});

	// With the option on, scales 1 and 1.04 are put back on release and 1.06 is kept; with it off,
	// 1.04 is kept as well. An undefined entry means that no transform is left.
	it.each([
		{ removeTransformOnZoomOutGesture: true, kept: [undefined, undefined, 1.06] },
		{ removeTransformOnZoomOutGesture: false, kept: [undefined, 1.04, 1.06] },
	])("that leave the page almost as it was put it back: %o", async ({ kept, ...panZoom }) => {
		// Without an animation the transform is gone as soon as the finger is lifted, so the
		// result can be read at once.
		await start({
			options: {
				gestureOptions: { panZoom },
				transformManagerOptions: { removeTransformAnimationDurationMs: 0 },
			},
		});
		const manager = opened.view.getTransformManager();
		for (const [index, left] of [1, 1.04, 1.06].entries()) {
			manager.applyTransform({ scale: left, x: 20, y: 0 });
			first.down(150, 300);
			// One pixel is enough here, as a transform is already active.
			first.move(151, 300);
			expect(gesture()).toBe("PAN_ZOOM");
			first.up(151, 300);
			expect([gesture(), manager.getActiveTransform()?.scale]).toEqual([null, kept[index]]);
		}
	});

	it("can't zoom while a page is being turned, nor when the host forbids it", async () => {
		await start();
		first.down(200, 100);
		first.move(100, 100);
		second.down(300, 100);
		// 90 pixels would do for a zoom, but the swipe under way takes precedence.
		second.move(390, 100);
		expect([gesture(), scale()]).toEqual(["SWIPE_NAVIGATION", 1]);
		// Forbidding the gestures ends the running one at once, and further moves of the same
		// finger can't start another.
		opened.view.setAllowedGestureTypes([]);
		expect(gesture()).toBeNull();
		first.move(10, 100);
		expect([gesture(), scale()]).toEqual([null, 1]);
	});

	it("that went down while a page turned zoom the next one", async () => {
		const turns: (() => void)[] = [];
		await start();
		// Holds the page turn open until the test resolves the stored promise, so the fingers can
		// go down in the middle of it.
		opened.renderer.options.beforeShowing = () => new Promise((resolve) => turns.push(resolve));
		const turn = opened.view.next();
		await expect.poll(() => turns.length).toBe(1);
		first.down(150, 300);
		second.down(250, 300);
		second.move(300, 300);
		expect([gesture(), scale()]).toEqual([null, 1]);
		turns[0]?.();
		await turn;
		// The first move after the turn begins the gesture at scale 1, so the 50 pixels moved
		// during the turn are not made up for. From here the distance grows from 160 to 240
		// pixels.
		second.move(310, 300);
		expect([gesture(), scale()]).toEqual(["PAN_ZOOM", 1]);
		second.move(390, 300);
		expect(scale()).toBeGreaterThan(1.1);
	});
});

describe("input on the view", () => {
	it("can be prevented by the listeners of its engine event", async () => {
		await start();
		const types: string[] = [];
		for (const type of ["keydown", "click", "dblclick"] as const) {
			opened.view.addEngineEventListener(type, (event) => {
				types.push(event.type);
				event.preventDefault();
			});
		}
		const options = { bubbles: true, cancelable: true };
		// dispatchEvent returns false for a prevented event, hence the negation. Nobody listens
		// for mouseover, so it stays unprevented, and the dblclick listener must not be called by
		// a single click.
		const prevented = [
			new KeyboardEvent("keydown", { ...options, key: "a" }),
			new MouseEvent("click", options),
			new MouseEvent("mouseover", options),
		].map((event) => !runtime.element.dispatchEvent(event));
		expect([types, prevented]).toEqual([
			["keydown", "click"],
			[true, true, false],
		]);
	});

	it("comes from touch and mouse events where the platform needs them", async () => {
		vi.spyOn(ReadingSystemUtils, "isTouchEventsForced").mockReturnValue(true);
		await start();
		const pointers: string[] = [];
		opened.view.addEngineEventListener("pointerdown", ({ pointerType, pointerId }) =>
			pointers.push(`${pointerType} ${pointerId}`),
		);
		// With touch events forced, the pointer event has to be ignored; the mouse event alone
		// yields a pointerdown, with -1 as its id.
		first.down(10, 10);
		runtime.element.dispatchEvent(new MouseEvent("mousedown", { bubbles: true }));
		expect(pointers).toEqual(["mouse -1"]);
		opened.view.refresh(true);
		// The listener is added after the refresh, so the cancellation has to arrive later and not
		// during the call.
		const cancelled = new Promise((resolve) => opened.view.addEngineEventListener("pointercancel", resolve));
		expect(await cancelled).toMatchObject({ cancelable: false, pointerId: -1 });
	});
});

describe("a mouse that may swipe", () => {
	it("still presses the buttons on a page, but not at the end of a drag", async () => {
		const pointerTypes = { mouse: true, pen: false, touch: true };
		await start({ options: { gestureOptions: { swipeNavigation: { pointerTypes } } } });
		const button = document.createElement("button");
		button.textContent = "Retry";
		button.style.cssText = "position: absolute; left: 50px; top: 50px; width: 200px; height: 40px";
		runtime.element.append(button);
		const pressed = vi.fn();
		button.addEventListener("click", pressed);
		const clicks: unknown[] = [];
		opened.view.addEngineEventListener("click", (event) => clicks.push(event.target?.frameworkComponent));
		await userEvent.click(button);
		expect([pressed.mock.calls.length, clicks]).toEqual([1, ["READER_DOCUMENT"]]);
		// Dragged 130 pixels but released on the same button, for which a browser would still send
		// a click. The count must stay at 1.
		await userEvent.dragAndDrop(button, button, {
			sourcePosition: { x: 150, y: 10 },
			targetPosition: { x: 20, y: 10 },
		});
		expect(pressed).toHaveBeenCalledTimes(1);
	});
});
