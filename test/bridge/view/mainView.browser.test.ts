/*
 * Runs the bridge's view classes and commands against hand-made views, with a real element in the
 * document. Where events matter, the tested object has to be built first, since it registers its
 * listeners then, and tell plays the events to it afterwards. Timers are faked for each test, so
 * delayed reactions happen only when a test moves the clock.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { MainViewElement } from "../../../src/bridge/view/MainViewElement.ts";
import { ViewFocus } from "../../../src/bridge/view/ViewFocus.ts";
import { createViewCommands } from "../../../src/bridge/view/viewCommands.ts";
import type { EngineEventType } from "../../../src/engine/events/EngineEvent.ts";
import type { ReaderView } from "../../../src/engine/view/ReaderView.ts";
import type { IRenderer } from "../../../src/engine/view/rendererTypes.ts";

/** A view that is busy as long as the test wants. */
function createFakeView() {
	const listeners: [EngineEventType, () => void][] = [];
	const state = { isBusy: false };
	const view = {
		addEngineEventListener: (type: EngineEventType, listener: () => void) => listeners.push([type, listener]),
		focusOnReadingPosition: vi.fn(async (_options: object) => {}),
		isNavigating: () => state.isBusy,
		isVisibleContentRendering: () => false,
		refresh: vi.fn(),
		renderTo: vi.fn(),
	};
	const tell = (type: EngineEventType, isBusy: boolean) => {
		// Set before the listeners run, because they may ask isNavigating while they handle the
		// event.
		state.isBusy = isBusy;
		for (const [heard, listener] of listeners) {
			if (heard === type) {
				listener();
			}
		}
	};
	// The mocks lie beside the view as the same functions, so calls made through the view can be
	// checked on them.
	return { ...view, tell, view: view as unknown as ReaderView };
}

let element: HTMLElement;

beforeEach(() => {
	vi.useFakeTimers();
	element = document.createElement("div");
	element.id = "main-view";
	// Taken out of the flow, an empty div has neither width nor height; otherwise it would be as
	// wide as the body.
	element.style.position = "absolute";
	element.setAttribute("aria-hidden", "true");
	document.body.append(element);
});
afterEach(() => {
	element.remove();
	vi.useRealTimers();
	vi.restoreAllMocks();
});

it("attaches the view once its element has a size, and warns the host while it has none", () => {
	const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
	const { view, refresh, renderTo } = createFakeView();
	const mainView = new MainViewElement(view);
	mainView.setRefreshOnResize(false);
	mainView.maybeCallRenderTo();
	mainView.maybeCallRenderTo();
	// Two calls and ten seconds without a size must still give a single warning.
	vi.advanceTimersByTime(10_000);
	expect(warn).toHaveBeenCalledOnce();
	expect(renderTo).not.toHaveBeenCalled();

	// Appending keeps the absolute position from the setup, while the new rules give the element
	// its first size.
	element.style.cssText += "inset: 0; width: 100px; height: 100px";
	const resize = () => {
		window.dispatchEvent(new Event("resize"));
		// The reaction to a resize may be delayed, so time has to pass before anything is checked.
		vi.advanceTimersByTime(100);
	};
	resize();
	expect(renderTo).toHaveBeenCalledWith(element);
	// The view is attached by now, so this resize would call for a refresh if that weren't
	// switched off.
	resize();
	expect(refresh).not.toHaveBeenCalled();
	// For the size that was passed over.
	mainView.setRefreshOnResize(true);
	vi.advanceTimersByTime(100);
	expect(refresh).toHaveBeenCalledOnce();
	resize();
	// One attachment in all, and two refreshes: the one made up for and the one for the last
	// resize.
	expect([renderTo.mock.calls.length, refresh.mock.calls.length]).toEqual([1, 2]);
});

it("takes margins in device pixels", () => {
	vi.spyOn(window, "devicePixelRatio", "get").mockReturnValue(2);
	const { view, refresh } = createFakeView();
	new MainViewElement(view).setMargins({ left: 40, top: 0, right: 10, bottom: 5 });
	const { left, top, right, bottom } = element.style;
	// With two device pixels to a CSS pixel, 40 becomes 20px and 5 becomes 2.5px, so fractions
	// aren't rounded away.
	expect([left, top, right, bottom]).toEqual(["20px", "0px", "5px", "2.5px"]);
	expect(refresh).toHaveBeenCalledWith(true);
});

it("finds a renderer by its id after its options were changed", () => {
	const renderers: IRenderer[] = [];
	const view = {
		addRenderer: (renderer: IRenderer) => void renderers.push(renderer),
		getRendererByName: (name: string) => renderers.find((renderer) => renderer.getName() === name) ?? null,
	} as ReaderView;
	const commands = createViewCommands(view, {} as never, new Map(), {} as never, {} as never);
	const configuration = { rendererId: 1, type: "STACK" };
	commands.get("IViewAddRendererNotification")?.({ type: "", configuration });
	// The name in these options is null and must not replace the renderer's own. If the first
	// round took it over, the second would find no renderer named "1" and the colour would stay
	// "#111".
	for (const pageBackgroundColor of ["#111", "#222"]) {
		commands.get("IViewSetRendererOptionsNotification")?.({
			type: "",
			configuration: { ...configuration, options: { name: null, pageBackgroundColor } },
		});
	}
	expect(renderers[0]?.getOptions()).toMatchObject({ name: "1", pageBackgroundColor: "#222" });
});

it("warns of options that don't exist, not of those that were left out before", () => {
	const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
	const view = {
		getOptions: () => options,
		setOptions: (given: object) => void Object.assign(options, given),
	};
	// Filled by setOptions, so the second call is compared with what the first one left here.
	const options = {};
	const commands = createViewCommands(view as never, {} as never, new Map(), {} as never, {} as never);
	const setStyle = (publicationStyleOptions: object) =>
		commands.get("IViewSetViewOptionsNotification")?.({ type: "", options: { publicationStyleOptions } });
	setStyle({ textAlignment: { defaultAlignment: "left" } });
	// Both preserved and fontSise are absent from the stored options, but only fontSise is unknown
	// as an option, so it alone is warned of, with its full path.
	setStyle({ textAlignment: { defaultAlignment: "left", preserved: ["center"] }, fontSise: 2 });
	expect(warn.mock.calls.flat()).toEqual(["Unexpected option: publicationStyleOptions.fontSise"]);
});

it("hides the pages from screen readers while they change, even when no end is announced", () => {
	const { view, tell } = createFakeView();
	new MainViewElement(view);
	const marks = () => [element.getAttribute("aria-hidden"), element.getAttribute("aria-busy")];
	tell("navigationStarted", true);
	// Rendered content doesn't end the change while the view is still navigating. The element
	// keeps its first aria-hidden, and aria-busy isn't set until the pages have been shown once.
	tell("visibleContentRendered", true);
	expect(marks()).toEqual(["true", null]);
	tell("navigationEnded", false);
	expect(marks()).toEqual([null, "false"]);
	tell("navigationStarted", true);
	expect(marks()).toEqual(["true", "true"]);
	// No navigationEnded comes here; any state change that finds the view idle has to bring the
	// pages back.
	tell("readerViewStateDataChanged", false);
	expect(marks()).toEqual([null, "false"]);
});

it("moves the focus once for all requests of one navigation, as the last one wants it", async () => {
	const { view, tell, focusOnReadingPosition } = createFakeView();
	const focus = new ViewFocus(view);
	tell("navigationStarted", true);
	const requests = [
		focus.focusOnReadingPosition({}),
		focus.focusOnReadingPosition({ focusOnPageContainer: true }),
	];
	expect(focusOnReadingPosition).not.toHaveBeenCalled();
	// Ends the wait of both requests: each promise resolves, although the view is asked just once,
	// with the options of the later request.
	tell("navigationEnded", false);
	await Promise.all(requests);
	expect(focusOnReadingPosition.mock.calls).toEqual([[{ focusOnPageContainer: true }]]);

	// With no navigation going on, the view's failure reaches the caller, and it must not spoil
	// the request after it.
	focusOnReadingPosition.mockRejectedValueOnce("nothing there");
	await expect(focus.focusOnReadingPosition({})).rejects.toBe("nothing there");
	await focus.focusOnReadingPosition({});
});
