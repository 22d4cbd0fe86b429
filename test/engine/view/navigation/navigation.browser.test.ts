/*
 * Drives whole views through navigations and checks how each one ends, what the reader then sees
 * and which events were told. Navigations are often started without being awaited, so that a test
 * can interfere while they run: start another, replace the renderer, or take parts of the view
 * away. A gate holds back the showing of pages for this, and fake timers stand in for long waits.
 * Failures are turned into text, so that success, abortion and errors compare alike.
 */
import { describe, expect, it, vi } from "vitest";
import { LumestraError } from "../../../../src/core/errors/LumestraError.ts";
import { FakeContentLocation } from "../../../support/FakeContentLocation.ts";
import { FakeReaderPublication } from "../../../support/FakeReaderPublication.ts";
import { FakeRenderer, type FakeRendererRuntime } from "../../../support/FakeRenderer.ts";
import { useViews } from "../useViews.ts";

const { logged, open } = useViews();

/** "done", or the code and text of the failure. */
const outcome = (navigation: Promise<void>): Promise<string> =>
	navigation.then(
		() => "done",
		(error) =>
			error instanceof LumestraError ? `${error.errorType} ${error.errorMessage}`.trim() : String(error),
	);

const announcements = ["navigationStarted", "navigationEnded"] as const;

/** Lets a test decide when pages are shown. */
function createGate() {
	// In order of request: entry 0 belongs to the first showing that was held back, entry 1 to the
	// next.
	const waiting: { open: () => void; fail: (error: unknown) => void }[] = [];
	return {
		// The promise's own resolve and reject are handed out, so a showing hangs until the test
		// calls one of them.
		beforeShowing: () => new Promise<void>((open, fail) => waiting.push({ open, fail })),
		waiting,
	};
}

describe("a navigation", () => {
	it("waits for the parts of the view that come after it", async () => {
		// The navigation starts with neither element nor renderer, and each is supplied while it
		// waits.
		const { view, element, shown, renderer } = open();
		view.renderTo(null);
		view.removeRenderer(renderer);
		const navigation = view.goTo("https://book.test/1.xhtml");
		view.renderTo(element);
		view.addRenderer(renderer);
		expect(await outcome(navigation)).toBe("done");
		expect(shown()).toEqual(["1:0"]);
	});

	it.each([
		["element", "INVALID_VIEW_OPERATION ReaderView.renderTo() has not been called with a valid element"],
		["documents", "READER_DOCUMENTS_EMPTY Unable to navigate with no reader documents"],
		["renderer", "INVALID_RENDERER No renderer has been set using ReaderView.addRenderer()"],
	])("fails after five seconds without %s", async (missing, message) => {
		const { view, renderer } = open();
		if (missing === "element") {
			view.renderTo(null);
		} else if (missing === "documents") {
			view.setReaderDocuments([]);
		} else {
			view.removeRenderer(renderer);
		}
		// Set before the navigation starts, so that its time limit runs on the fake clock. At 4999
		// ms it must still be pending, and at 5001 ms it must have failed.
		vi.useFakeTimers();
		let result = "";
		outcome(view.goToStart()).then((text) => {
			result = text;
		});
		await vi.advanceTimersByTimeAsync(4999);
		expect(result).toBe("");
		await vi.advanceTimersByTimeAsync(2);
		expect(result).toBe(message);
	});

	it("waits longer for a book that has yet to tell the shape of its pages", async () => {
		const { view, publication, shown } = open();
		// A placeholder until the view asks for the ratio. From then on it settles that request,
		// so the test decides when the book answers.
		let tell = (_ratio: number) => {};
		publication.fetchPreferredPageAspectRatio = () =>
			new Promise((resolve) => {
				tell = resolve;
			});
		// The view already got these documents in open(), before the method was replaced. Taking
		// them out and setting them again makes it begin anew.
		view.setReaderDocuments([]);
		view.setReaderDocuments(publication.documents);
		vi.useFakeTimers();
		const navigation = outcome(view.goToStart());
		// Well past the five seconds after which a view without documents gives up. The navigation
		// must still be pending, or the ratio told below would come too late.
		await vi.advanceTimersByTimeAsync(12_000);
		vi.useRealTimers();
		tell(0.7);
		expect(await navigation).toBe("done");
		expect(shown()).toEqual(["0:0"]);
	});

	it("to a place in view is no jump, and steps are refused while one runs", async () => {
		const { view, publication } = open();
		await view.goToStart();
		const actions: string[] = [];
		view.addEngineEventListener("navigationStarted", (event) => actions.push(event.navigationAction));
		const document = publication.documents[0];
		// Deliberately not awaited, since next() has to meet a navigation that is still running.
		// The target 0.5 lies on page 0, which is in view, so the action is CURRENT, but the
		// reading position still moves to the exact place.
		const navigation = document && view.goTo(FakeContentLocation.create(document, 0.5));
		expect(await outcome(view.next())).toBe("ABORTED");
		await navigation;
		expect([actions, String(view.getReadingPosition())]).toEqual([["CURRENT"], "0:0.5"]);
	});

	it("cancels the one before it", async () => {
		const { view, shown, record, events } = open();
		record(...announcements);
		const first = outcome(view.goTo("https://book.test/1.xhtml"));
		const second = outcome(view.goToStart());
		// Two calls, but a single pair of events: the one that was replaced is told to its caller
		// as ABORTED and not announced.
		expect([await first, await second, shown()]).toEqual(["ABORTED", "done", ["0:0"]]);
		// The first had not begun to show anything.
		expect(events).toEqual(["navigationStarted", "navigationEnded"]);
	});

	it.each([
		[
			"https://other.test/",
			"RENDERABLE_DOCUMENT_PAGE_NOT_FOUND LocatorResolver: No ContentLocation matching: https://other.test/",
		],
		[
			"https://book.test/1.xhtml",
			"RENDERABLE_DOCUMENT_PAGE_NOT_FOUND LocatorResolver: https://book.test/1.xhtml",
		],
		[null, "UNABLE_TO_PERFORM_NAVIGATION Navigation task unable to perform navigation."],
	])(
		"to %s, which the view does not show, fails and leaves the reader where he is",
		async (target, message) => {
			const { view, publication, shown } = open();
			// With the second document taken out, its address can no longer be resolved, although
			// the book still has it.
			view.setReaderDocuments(publication.documents.slice(0, 1));
			await view.goToStart();
			// Moves off the first page, so that staying in place can be told apart from a return
			// to the start.
			await view.next();
			expect(await outcome(view.goTo(target as string))).toBe(message);
			// The promise may settle before the view has finished with the navigation, so the
			// state is waited for.
			await vi.waitFor(() => expect(view.isNavigating()).toBe(false));
			expect([shown(), logged]).toEqual([["0:1"], []]);
		},
	);

	it("tells its end before the state that follows from it", async () => {
		const { view, events } = open();
		await view.goToStart();
		view.addEngineEventListener("navigationEnded", () => events.push("ended"));
		view.addEngineEventListener("readerViewStateDataChanged", () => {
			// The text carries the answer at the time of the event. A late report from the start
			// page would read "false" and so can't be mistaken for the one sought here.
			events.push(`can turn back: ${view.canPerformPrevious()}`);
		});
		await view.next();
		await vi.waitFor(() => expect(events).toContain("can turn back: true"));
		expect(events.indexOf("can turn back: true")).toBeGreaterThan(events.indexOf("ended"));
		expect(events).toContain("ended");
	});

	it("tells its end to background work even if it was never announced", async () => {
		const { view, record, events } = open();
		record(...announcements, "readerViewStateDataChanged");
		await outcome(view.goTo("https://other.test/"));
		expect(view.isNavigating()).toBe(false);
		// One turn of the microtask queue has to be enough for the state event to arrive.
		await Promise.resolve();
		expect(events.pop()).toBe("readerViewStateDataChanged");
		expect(events).not.toContain("navigationEnded");
	});

	it("begins again when its runtime is replaced", async () => {
		const gate = createGate();
		const { view, shown } = open({ renderer: { beforeShowing: gate.beforeShowing } });
		const navigation = outcome(view.goTo("https://book.test/1.xhtml"));
		await vi.waitFor(() => expect(gate.waiting).toHaveLength(1));
		// The old runtime is stuck at the gate when the new renderer comes, and the gate opens
		// afterwards. The navigation has to finish on the new runtime, which is why that runtime's
		// page is checked too.
		const other = new FakeRenderer({ area: 2, name: "other" });
		view.addRenderer(other);
		gate.waiting[0]?.open();
		expect(await navigation).toBe("done");
		expect([shown(), other.runtimes[0]?.page?.getPageIndex()]).toEqual([["1:0"], 0]);
	});

	it("is done when its page has turned before the new runtime takes over", async () => {
		const gate = createGate();
		// The views of these tests otherwise have no transition time. Here the old page needs
		// some, so that it can still turn while the new runtime is getting ready.
		const { view, element, shown, renderer } = open({ options: { rendererTransitionTimeoutMs: 100 } });
		await view.goToStart();
		// Only pages that the reader sees stay until the new ones are there.
		await vi.waitFor(() => expect(element.firstElementChild).toHaveProperty("style.opacity", "1"));
		// Installed after the first navigation, so that just the step to the next page is held
		// back.
		renderer.options.beforeShowing = gate.beforeShowing;
		const navigation = outcome(view.next());
		await vi.waitFor(() => expect(gate.waiting).toHaveLength(1));
		view.addRenderer(new FakeRenderer({ area: 2 }));
		gate.waiting[0]?.open();
		// From 0:0 a single step leads to 0:1. Were the step repeated on the new runtime, the
		// reader would be one page too far.
		expect([await navigation, shown()]).toEqual(["done", ["0:1"]]);
	});

	it("reads on at its target, also when at first nothing can be seen", async () => {
		const { view, renderer } = open();
		await view.goToStart();
		const runtime = renderer.runtimes[0] as FakeRendererRuntime;
		const { navigateTo } = runtime;
		// Reports an empty range first and then does the real work. The empty report must not wipe
		// out the target, 1:1.5.
		runtime.navigateTo = (location, result) => {
			result.notifyVisibleRangeChanged(null, []);
			return navigateTo(location, result);
		};
		await view.goTo("https://book.test/1.xhtml#page=1.5");
		expect(String(view.getReadingPosition())).toBe("1:1.5");
	});

	it("leads to its target on a new runtime too, when the old one has not told the place yet", async () => {
		const { view, shown, renderer } = open();
		await view.goToStart();
		// Resolves without reporting a visible range, so the view hears of no new place from this
		// runtime. The new one must still go to the target and not back to 0:0.
		(renderer.runtimes[0] as FakeRendererRuntime).navigateTo = async () => {};
		await view.goTo("https://book.test/1.xhtml");
		view.addRenderer(new FakeRenderer({ area: 2 }));
		await vi.waitFor(() => expect(shown()).toEqual(["1:0"]));
	});

	it("outlives the zoom that a new runtime takes away", async () => {
		const { view, shown } = open();
		await view.goToStart();
		// The zoom belongs to the old runtime. Losing it in the middle of the navigation must not
		// count as a reason to abort.
		view.getTransformManager().applyTransform({ scale: 2, x: 0, y: 0 });
		const navigation = outcome(view.goTo("https://book.test/1.xhtml"));
		view.addRenderer(new FakeRenderer({ area: 2 }));
		expect([await navigation, shown()]).toEqual(["done", ["1:0"]]);
	});

	it("that fails takes the reader back, but only once", async () => {
		const gate = createGate();
		const { view, shown, renderer, record, events } = open();
		await view.goToStart();
		// The gate now holds back both showings that follow: the target, and then the way back to
		// the old place.
		renderer.options.beforeShowing = gate.beforeShowing;
		record(...announcements);
		const broken = new Error("broken");
		const navigation = outcome(view.goTo("https://book.test/1.xhtml"));
		await vi.waitFor(() => expect(gate.waiting).toHaveLength(1));
		gate.waiting[0]?.fail(broken);
		expect(await navigation).toBe("Error: broken");
		await vi.waitFor(() => expect(gate.waiting).toHaveLength(2));
		// The way back fails as well. No third attempt may follow, and the whole affair is
		// announced as one navigation that starts and ends once.
		gate.waiting[1]?.fail(broken);
		await vi.waitFor(() => expect(view.isNavigating()).toBe(false));
		expect([shown(), logged]).toEqual([["0:0"], ["Error: broken"]]);
		await vi.waitFor(() => expect(events).toEqual(["navigationStarted", "navigationEnded"]));
	});

	it("shows the loader when it takes long", async () => {
		const gate = createGate();
		const { view, element, renderer } = open();
		const hasLoader = () => element.querySelector(".lumestra-loader") !== null;
		await view.goToStart();
		renderer.options.beforeShowing = gate.beforeShowing;
		// Switched on once the start page is there, so that the fake clock measures this
		// navigation alone. The loader is absent after 140 ms, present after 160 ms, and gone when
		// the navigation is done.
		vi.useFakeTimers();
		const navigation = view.goTo("https://book.test/1.xhtml");
		await vi.advanceTimersByTimeAsync(140);
		expect(hasLoader()).toBe(false);
		await vi.advanceTimersByTimeAsync(20);
		expect(hasLoader()).toBe(true);
		gate.waiting[0]?.open();
		await navigation;
		expect(hasLoader()).toBe(false);
	});
});

describe("listeners of a view's events", () => {
	it("may go elsewhere in the middle of a report", async () => {
		const { view, shown, element } = open();
		let navigation: Promise<string> | undefined;
		view.addEngineEventListener("visiblePagesChanged", () => {
			// The new navigation changes the visible pages too and so calls this listener again.
			// The assignment happens once, which keeps it from navigating without end.
			navigation ??= outcome(view.goTo("https://book.test/1.xhtml"));
		});
		// The listener may abort this navigation, so its outcome is awaited without being checked.
		await outcome(view.goToStart());
		// Undefined until the listener has run. After that waitUntil() awaits the promise and
		// returns its text.
		expect(await vi.waitUntil(() => navigation)).toBe("done");
		expect([shown(), element.textContent, String(view.getReadingPosition())]).toEqual([
			["1:0"],
			"1:0",
			"1:0",
		]);
	});

	it("follows a second book instead of the first", async () => {
		const { view, engine, shown } = open();
		await view.goToStart();
		const other = new FakeReaderPublication([1], { engine, url: "https://other.test/" });
		view.setReaderDocuments(other.documents);
		// Checked without waiting: pages, position and the way forward of the first book must be
		// gone as soon as the documents are replaced.
		expect([shown(), view.getReadingPosition(), view.canPerformNext()]).toEqual([[], null, false]);
		await view.goToStart();
		expect(view.toJSON().readingPosition).toMatchObject({ sourceUrl: "https://other.test/0.xhtml" });
	});
});
