/*
 * Puts a view model through a fixed run of navigations in a real DOM and lets listeners interfere
 * from within, by destroying the model or navigating elsewhere. readOn is the run, outcome turns
 * each navigation into a word, and the tests repeat it for the listed event types. Whatever the
 * listener does, navigations have to settle, nothing may be logged and no resources may stay open.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { LumestraError } from "../../../src/core/errors/LumestraError.ts";
import { Logger } from "../../../src/core/logging/Logger.ts";
import type { EngineEventType } from "../../../src/engine/events/EngineEvent.ts";
import { ReadingSystemEngine } from "../../../src/engine/ReadingSystemEngine.ts";
import { ReaderViewModel } from "../../../src/engine/view/ReaderViewModel.ts";
import { completeReaderViewOptions } from "../../../src/engine/view/readerViewOptions.ts";
import { FakeReaderPublication } from "../../support/FakeReaderPublication.ts";
import { FakeRenderer } from "../../support/FakeRenderer.ts";

const logged: unknown[] = [];
let element: HTMLElement;
let model: ReaderViewModel;
let renderer: FakeRenderer;
let publication: FakeReaderPublication;

beforeEach(() => {
	// The array is shared by all tests and collects errors as well as warnings, so it has to start
	// empty.
	logged.length = 0;
	vi.spyOn(Logger, "logError").mockImplementation((error) => logged.push(error));
	vi.spyOn(Logger, "logWarning").mockImplementation((error) => logged.push(error));
	const engine = new ReadingSystemEngine();
	publication = new FakeReaderPublication([3, 2], { engine });
	element = document.createElement("div");
	element.style.cssText = "width: 400px; height: 600px";
	document.body.append(element);
	const options = completeReaderViewOptions({ rendererTransitionTimeoutMs: 0 });
	model = new ReaderViewModel(engine, engine.createReaderView(), options);
	renderer = new FakeRenderer();
});
afterEach(() => {
	model.destroy();
	element.remove();
	vi.restoreAllMocks();
});

/**
 * Handles rejection as soon as the navigation starts, so none goes unhandled while readOn is still
 * waiting. An abort is an expected end; other errors keep their text and fail the comparisons.
 */
const outcome = (navigation: Promise<void>): Promise<string> =>
	navigation.then(
		() => "done",
		(error) => (LumestraError.isLumestraAbortedError(error) ? "aborted" : String(error)),
	);

/** Much of what a view goes through, up to a new runtime under a navigation. */
async function readOn(): Promise<string[]> {
	model.setReaderDocuments(publication.documents);
	model.renderTo(element);
	model.getRenderers().add(renderer, null);
	const first = outcome(model.goTo("https://book.test/0.xhtml"));
	await new Promise((resolve) => setTimeout(resolve, 20));
	// Not awaited: the new options have to arrive while this navigation is still under way.
	const second = outcome(model.navigate("NEXT_RENDERABLE_PAGE"));
	model.setOptions({ ...model.getOptions() });
	await new Promise((resolve) => setTimeout(resolve, 20));
	const third = outcome(model.goTo("https://book.test/1.xhtml"));
	return Promise.all([first, second, third]);
}

// Events inside a view arrive in the middle of the operation that raised them.
const eventsInside: EngineEventType[] = [
	"activeNavigationTaskChanged",
	"activeRendererChanged",
	"activeRendererRuntimeConfigChanged",
	"canPerformGoToChanged",
	"canPerformNextChanged",
	"navigationEnded",
	"navigationRangeResultChanged",
	"navigationStarted",
	"readerDocumentLoaded",
	"readerViewDocumentsChanged",
	"readerViewOptionsChanged",
	"readingPositionChanged",
	"rendererTransitionEnded",
	"rendererTransitionStarted",
	"visibleContentRendered",
	"visibleContentRendering",
	"visiblePagesChanged",
	"visibleRangeChanged",
];

describe("a listener inside the view", () => {
	it.each(eventsInside)("may destroy it on %s", async (type) => {
		let calls = 0;
		model.addEngineEventListener(type, () => {
			calls++;
			// The event can come again, and afterEach destroys the model too, so destroy has to
			// bear being repeated. readOn also goes on calling the destroyed model.
			model.destroy();
		});
		const outcomes = readOn();
		// Only "done" and "aborted" are allowed, joined by commas; the text of any other error
		// would not match.
		expect((await outcomes).join()).toMatch(/^(done|aborted|,)+$/);
		expect(calls).toBeGreaterThan(0);
		expect(logged).toEqual([]);
		expect(element.childElementCount).toBe(0);
		expect(renderer.runtimes.every((runtime) => runtime.destroyed)).toBe(true);
		expect(publication.documents.map((document) => document.openIterators)).toEqual([0, 0]);
	});

	it.each(eventsInside)("may go elsewhere on %s", async (type) => {
		let detour: Promise<string> | null = null;
		model.addEngineEventListener(type, () => {
			if (!detour) {
				// Set before goTo is called, because goTo can raise the same event at once and the
				// listener would otherwise call itself without end.
				detour = Promise.resolve("");
				detour = outcome(model.goTo("https://book.test/1.xhtml#page=1"));
			}
		});
		const outcomes = await readOn();
		expect(await detour).toMatch(/done|aborted/);
		// The detour may be cut short by the later steps of readOn, but the last goTo must win:
		// "1:0" is the first page of the second document.
		expect(outcomes.pop()).toBe("done");
		expect(element.textContent).toBe("1:0");
		await vi.waitFor(() => expect(model.isVisibleContentRendering()).toBe(false));
		expect([model.isNavigating(), logged]).toEqual([false, []]);
	});

	it("may go elsewhere when a navigation takes over from another", async () => {
		// The run is completed before the listener is added, so the detour starts at the takeover
		// and not during the first loading.
		await readOn();
		const first = outcome(model.goTo("https://book.test/0.xhtml"));
		let detour: Promise<string> | null = null;
		model.addEngineEventListener("activeNavigationTaskChanged", () => {
			if (!detour) {
				detour = Promise.resolve("");
				detour = outcome(model.goTo("https://book.test/1.xhtml#page=1"));
			}
		});
		const second = outcome(model.goTo("https://book.test/0.xhtml"));
		// The second navigation displaces the first and is itself displaced by the detour, which
		// its own start set off. Only the detour arrives, on page 1 of document 1.
		expect(await Promise.all([first, second, detour])).toEqual(["aborted", "aborted", "done"]);
		expect(model.getVisiblePages().map(String)).toEqual(["1:1"]);
	});
});
