/*
 * Checks how EngineEventDispatcher turns browser events and media states into engine events, and
 * how it finds the part of the view that a node belongs to. A minimal view model collects what is
 * emitted and answers page look-ups from a small piece of markup. The onEvent hook runs during
 * emit, so a test can prevent an event while the browser's own event is still being handled.
 */
import { afterEach, beforeEach, expect, it } from "vitest";
import { userEvent } from "vitest/browser";
import type { IContentLocation } from "../../../src/engine/contracts/content.ts";
import type { PublicationMediaElementEngineEvent } from "../../../src/engine/events/documentEvents.ts";
import type { EngineEvent } from "../../../src/engine/events/EngineEvent.ts";
import { EngineEventDispatcher } from "../../../src/engine/events/EngineEventDispatcher.ts";
import type { KeyboardEngineEvent } from "../../../src/engine/events/inputEvents.ts";
import type { IReaderViewModel } from "../../../src/engine/view/readerViewModelTypes.ts";

const pageStart = {} as IContentLocation;
let raised: EngineEvent[] = [];
let dispatcher: EngineEventDispatcher;
let onEvent: (event: EngineEvent) => void = () => {};

const find = (id: string) => document.getElementById(id) as HTMLElement;

beforeEach(() => {
	// One place for each kind of target: outside the view, in the view but off the page, in the
	// page's text, and in an annotation layer that lies within the page.
	document.body.innerHTML = `<input id="outside"><div id="view"><p id="chrome"></p><div id="page"><p id="text">text</p>
		<div class="lumestra-reader-view-annotation-layer"><b id="annotation"></b></div></div></div>`;
	raised = [];
	dispatcher = new EngineEventDispatcher({
		emit(event: EngineEvent) {
			raised.push(event);
			onEvent(event);
		},
		getHostElement: () => find("view"),
		getReaderView: () => ({}),
		getCurrentRuntimeEntry: () => ({
			runtime: {
				getRenderablePageByElement: (element: Element) =>
					find("page").contains(element) ? { getStartContentLocation: () => pageStart } : null,
			},
		}),
	} as unknown as IReaderViewModel);
});
afterEach(() => {
	document.body.innerHTML = "";
	onEvent = () => {};
});

it("a key that an engine listener prevents does nothing in the page", async () => {
	const input = find("outside") as HTMLInputElement;
	// Calls the dispatcher inside the browser's own listener, since preventing the default after
	// that would come too late to stop the letter.
	input.addEventListener("keydown", (event) =>
		dispatcher.dispatchKeyboardEvent(event, null, "NOT_PROCESSED", event.isTrusted),
	);
	onEvent = (event) => {
		if ((event as KeyboardEngineEvent).code === "KeyB") {
			event.preventDefault();
		}
	};
	await userEvent.type(input, "ab");
	await userEvent.keyboard("{Shift>}c{/Shift}");
	// Only b is prevented, so a and c arrive. Lower case is compared because the c is typed with
	// Shift held.
	expect(input.value.toLowerCase()).toBe("ac");
	// Leaves out the events of the Shift key itself, whose code does not start with Key.
	const letters = (raised as KeyboardEngineEvent[]).filter((event) => event.code.startsWith("Key"));
	expect(letters.map((event) => [event.code, event.defaultPrevented, event.modifiers.shift])).toEqual([
		["KeyA", false, false],
		["KeyB", true, false],
		["KeyC", false, true],
	]);
	expect(letters.every((event) => event.willEmitDomEvent && event.isTrusted)).toBe(true);
});

it("an event from a frame's document is not tied to the page, and other key events are ignored", () => {
	const event = new KeyboardEvent("keyup", { cancelable: true, key: "a" });
	// With PROCESSED the engine event stands alone: preventing it marks only itself and leaves the
	// browser's event as it was. The keypress below raises nothing.
	dispatcher.dispatchKeyboardEvent(event, null, "PROCESSED", true);
	dispatcher.dispatchKeyboardEvent(new KeyboardEvent("keypress"), null, "PROCESSED", true);
	expect(raised).toHaveLength(1);
	raised[0]?.preventDefault();
	expect([raised[0]?.willEmitDomEvent, raised[0]?.defaultPrevented, event.defaultPrevented]).toEqual([
		false,
		true,
		false,
	]);
});

// Media elements report NaN before the length is known and Infinity for endless streams. Both
// become 0, and finite times are rounded, as 1234.5 to 1235.
it.each([
	[8000.4, 8000],
	[Number.NaN, 0],
	[Number.POSITIVE_INFINITY, 0],
])("media times are whole milliseconds: %s", (durationMs, expected) => {
	const target = dispatcher.getEngineEventTargetForTopFrameEvent(null);
	const state = { currentTimeMs: 1234.5, durationMs, paused: false, ready: true };
	const resource = { getResourceUrl: () => null, toJSON: () => null };
	dispatcher.dispatchMediaElementEvent("mediaElementPlay", state, resource, target);
	const event = raised[0] as PublicationMediaElementEngineEvent;
	expect([event.currentTimeMs, event.durationMs]).toEqual([1235, expected]);
});

// The innermost part decides the component, so an annotation wins over the page around it but
// still gets the page's start as its location. The text node inside the page counts as APP_WINDOW
// because it is not an element.
it("tells what part of the page a node belongs to", () => {
	for (const [node, component, location] of [
		[find("outside"), "APP_WINDOW", null],
		[window, "APP_WINDOW", null],
		[find("text").firstChild, "APP_WINDOW", null],
		[find("chrome"), "READER_VIEW", null],
		[find("view"), "READER_VIEW", null],
		[find("text"), "READER_DOCUMENT", pageStart],
		[find("annotation"), "READER_VIEW_ANNOTATION", pageStart],
	] as const) {
		expect(dispatcher.getEngineEventTargetForTopFrameEvent(node)).toEqual({
			contentLocation: location,
			frameworkComponent: component,
			mediaType: "",
			nodeData: null,
		});
	}
});
