/*
 * Runs whole reader views on real elements, with fake books and renderers behind them. A view
 * takes documents and options, lets a renderer make a runtime for each layout, and the tests read
 * the outcome from the element, the state of the view and the list of runtimes. The length of that
 * list tells how often a book was laid out. Pages with an infinite rendering time stay unfinished
 * until a test completes them, which lets it look at the time between loading and readiness. Tests
 * that count delays switch to fake timers only after the first navigation has ended.
 */
import { describe, expect, it, vi } from "vitest";
import type { IReaderDocument } from "../../../src/engine/contracts/publication.ts";
import type { VisiblePage } from "../../../src/engine/view/VisiblePage.ts";
import { FakeContentLocation } from "../../support/FakeContentLocation.ts";
import { FakeReaderPublication } from "../../support/FakeReaderPublication.ts";
import { FakeRenderer } from "../../support/FakeRenderer.ts";
import { useViews } from "./useViews.ts";

const { logged, open } = useViews();

/**
 * Ends after the promise callbacks that are already queued, which gives work put off to the end of
 * a burst a chance to run. With fake timers it would wait until somebody advances the clock, so
 * tests that use those advance it themselves.
 */
const nextTurn = () => new Promise((resolve) => setTimeout(resolve));

describe("a reader view", () => {
	it("shows the first page and turns pages across documents", async () => {
		const { view, shown, element } = open();
		await view.goToStart();
		expect([shown(), element.textContent, view.isAtStart(), view.isAtEnd()]).toEqual([
			["0:0"],
			"0:0",
			true,
			false,
		]);
		// The first document has three pages and the second two, so the fourth turn reaches the
		// end of the book.
		for (const page of ["0:1", "0:2", "1:0", "1:1"]) {
			await view.next();
			expect(shown()).toEqual([page]);
		}
		expect([view.canPerformNext(), view.isAtEnd()]).toEqual([false, true]);
		await view.previous();
		expect([shown(), String(view.getReadingPosition())]).toEqual([["1:0"], "1:0"]);
	});

	it("tells its state once after a burst of changes, and writes its locators only when they change", async () => {
		const { view, events, record } = open();
		expect(view.toJSON()).toMatchObject({
			atStart: false,
			atEnd: false,
			visiblePages: [],
			visibleRange: null,
		});
		await view.goToStart();
		// Lets the state change caused by the navigation be told before recording starts, or else
		// it would be counted with the burst below.
		await nextTurn();
		record(
			"readerViewStateDataChanged",
			"activeGestureTypeChanged",
			"navigationStarted",
			"activeTransformChanged",
		);
		// Two changes in the same turn, of the transform and of the gestures, must end in a single
		// state event. Navigation and gesture events are recorded as well to show that setting a
		// transform from code causes neither.
		view.getTransformManager().applyTransform({ scale: 2, x: 0, y: 0 });
		view.setAllowedGestureTypes(["PAN_ZOOM"]);
		await nextTurn();
		expect(events).toEqual(["activeTransformChanged", "readerViewStateDataChanged"]);
		const state = view.toJSON();
		// The comparison covers names and order, so a property that is added, dropped or moved
		// makes this fail.
		expect(Object.keys(state)).toEqual(
			(
				"activeNavigationAction activeTransform activeRendererName activeGestureType allowedGestureTypes atStart " +
				"atEnd canPerformGoTo canPerformNext canPerformPrevious canTransform contentSelectionEnabled destroyed " +
				"offscreenContentRendering pageProgressionDirection readingPosition responsiveRendererSelectionEnabled " +
				"scriptedContentDocumentEventHandlersEnabled scrollState name visibleContentRendering visiblePages visibleRange"
			).split(" "),
		);
		expect(state).toMatchObject({
			activeRendererName: "fake",
			activeTransform: { scale: 2 },
			atStart: true,
			canPerformNext: true,
			pageProgressionDirection: "LTR",
			readingPosition: { sourceUrl: "https://book.test/0.xhtml" },
			visiblePages: [{ pageIndexInReflowedDocument: 0, boundingClientRect: { width: 800, height: 1200 } }],
		});
		view.getTransformManager().applyTransform({ scale: 3, x: 0, y: 0 });
		// Compares identity, not content: while the same pages are in view the array is reused,
		// even when the transform changes, so a host can tell by reference whether it has to look
		// again. Turning the page must give a new array.
		expect(view.toJSON().visiblePages).toBe(state.visiblePages);
		await view.next();
		expect(view.toJSON().visiblePages).not.toBe(state.visiblePages);
	});

	it("refuses documents that don't belong together, and leaves out those that can't be shown", () => {
		const { view, engine, publication } = open({ documents: [1, { renderable: false }, 1] });
		const documents = publication.documents;
		// These documents come from a publication made without the engine of the view. The next
		// ones share the engine but belong to another book, so the two lists fail for different
		// reasons.
		const alien = new FakeReaderPublication([1]).documents;
		const other = new FakeReaderPublication([1], { engine }).documents;
		const setting = (list: readonly IReaderDocument[]) => () => view.setReaderDocuments(list);
		expect(setting(alien)).toThrow("from another ReadingSystemEngine instance");
		expect(setting([...documents, ...other])).toThrow("from multiple publication sources");
		expect(setting([...documents].reverse())).toThrow("must follow the same order as the publication spine");
		// The three refused calls have left the former list in place, and document 1 is absent
		// from it because it can't be rendered.
		expect(view.getReaderDocuments()).toEqual([documents[0], documents[2]]);
		expect(logged.length).toBeGreaterThan(0);
		expect(logged[0]).toMatch(/READER_DOCUMENT_NOT_RENDERABLE .* Index in spine:1$/);
	});

	// The last column is the ratio that must reach the renderer. A valid override wins over the
	// book, which wins over the fallback of 10 / 15. Impossible values count as not stated: with
	// an override of -1 the 0.7 of the book stays in force, and an infinite ratio of the book
	// leads to 10 / 15.
	it.each([
		["its own", { pageAspectRatio: 0.7 }, {}, 0.7],
		["none", { pageAspectRatio: null }, {}, 10 / 15],
		["an impossible one", { pageAspectRatio: Number.POSITIVE_INFINITY }, {}, 10 / 15],
		["one that the host overrides", { pageAspectRatio: 0.7 }, { forcePageAspectRatio: 1.5 }, 1.5],
		["one that no page can have", { pageAspectRatio: 0.7 }, { forcePageAspectRatio: -1 }, 0.7],
	])(
		"takes the page aspect ratio from the book when it states %s",
		async (_, publication, options, ratio) => {
			const { view, renderer } = open({ publication, options });
			await view.goToStart();
			// Looks at the first runtime, so the ratio must be known before the first layout and
			// not be corrected by a second one.
			expect(renderer.runtimes[0]?.host.getPreferredPageAspectRatio()).toBe(ratio);
		},
	);

	it("asks the book for its aspect ratio only when a renderer needs it", async () => {
		const { view, renderer, publication } = open({
			publication: { pageAspectRatio: 0.7 },
			renderer: { fillsView: true },
		});
		const fetchRatio = vi.spyOn(publication, "fetchPreferredPageAspectRatio");
		// The spy is set after the view was opened, so the list is emptied and set again to have
		// the documents taken up under observation.
		view.setReaderDocuments([]);
		view.setReaderDocuments(publication.documents);
		await view.goToStart();
		expect(fetchRatio).not.toHaveBeenCalled();
		// A renderer that fills the view gets the fallback instead of 0.7, which shows that the
		// book wasn't asked on its behalf.
		expect(renderer.runtimes.pop()?.host.getPreferredPageAspectRatio()).toBe(10 / 15);
		const other = new FakeRenderer({ area: 2 });
		view.addRenderer(other);
		// The new renderer takes over and does need the ratio, which arrives later, hence the
		// polling. Each attempt takes the newest runtime off the list, and an empty list only
		// leads to another attempt.
		await expect.poll(() => other.runtimes.pop()?.host.getPreferredPageAspectRatio()).toBe(0.7);
		expect(fetchRatio).toHaveBeenCalledOnce();
	});

	it("asks the next book for its aspect ratio after an empty list", async () => {
		const { view, renderer, publication } = open({ publication: { pageAspectRatio: 0.7 } });
		// While a ratio is forced and the list is empty there is no book to ask. Neither state may
		// be remembered as an answer, or the book set afterwards would get the fallback instead of
		// its own 0.7.
		view.setOptions({ forcePageAspectRatio: 1.5 });
		view.setReaderDocuments([]);
		await nextTurn();
		view.setOptions({ forcePageAspectRatio: null });
		view.setReaderDocuments(publication.documents);
		await view.goToStart();
		expect(renderer.runtimes.pop()?.host.getPreferredPageAspectRatio()).toBe(0.7);
	});

	it("lays out a book on show by new options, and as before when they are taken back", async () => {
		const { view, renderer } = open({ publication: { pageAspectRatio: null } });
		await view.goToStart();
		// The rows build on each other, because options that aren't named keep their values. The
		// third row only takes back the forced values, so the defaults of the first, 1.2 and
		// "RTL", must come through again. The book states no ratio that could hide this.
		for (const [options, ratio, direction] of [
			[{ defaultPageAspectRatio: 1.2, defaultPageProgressionDirection: "RTL" }, 1.2, "RTL"],
			[{ forcePageAspectRatio: 1.5, forcePageProgressionDirection: "LTR" }, 1.5, "LTR"],
			[{ forcePageAspectRatio: null, forcePageProgressionDirection: null }, 1.2, "RTL"],
		] as const) {
			view.setOptions(options);
			await expect
				.poll(() => {
					// Read anew at every attempt, since a change of options is answered by a
					// further runtime.
					const host = renderer.runtimes[renderer.runtimes.length - 1]?.host;
					return [host?.getPreferredPageAspectRatio(), host?.getPageProgressionDirection()];
				})
				.toEqual([ratio, direction]);
		}
	});

	it("answers rectangles only for content on a page in view", async () => {
		const { view, publication } = open({
			documents: [{ pages: 3, renderingTimeMs: Number.POSITIVE_INFINITY }],
		});
		const [document] = publication.documents;
		await view.goToStart();
		const [page] = view.getVisiblePages();
		if (!document || !page) {
			throw new Error("No page.");
		}
		const fetchRects = (from: number, to: number) =>
			view
				.fetchRectsForVisibleContent(page, FakeContentLocation.create(document, from, to))
				.then((rects) => String(rects.contentLocation));
		// Asked before the page has rendered, so the answer has to wait for the next line. Page 0
		// covers 0 to 1, and of the range from 0.5 to 2.5 only 0.5 to 1 remains.
		const clipped = fetchRects(0.5, 2.5);
		document.pagesMade[0]?.completeRendering();
		expect(await clipped).toBe("0:0.5-0:1");
		// The range from 2 to 3 has nothing in common with page 0, so it is refused and not cut
		// down to an empty one.
		await expect(fetchRects(2, 3)).rejects.toThrow("CONTENT_LOCATION_OUTSIDE_VISIBLE_PAGE");
		await expect(view.fetchRectsForVisibleContent({} as VisiblePage)).rejects.toThrow(
			"not an instance of VisiblePage",
		);
		await view.next();
		// The range lies within the page that was passed, but that page has left the view. A page
		// object kept from before a turn is no longer a valid key.
		await expect(fetchRects(0, 1)).rejects.toThrow("VISIBLE_PAGE_OUTDATED");
	});

	it("moves the focus once the page with the reading position is ready", async () => {
		const { view, publication } = open({
			documents: [{ pages: 2, renderingTimeMs: Number.POSITIVE_INFINITY }],
		});
		const navigation = view.goToStart();
		const focused = view.focusOnReadingPosition();
		// A second request while the first is pending shares its promise, so the focus moves once
		// for both.
		expect(view.focusOnReadingPosition()).toBe(focused);
		await navigation;
		const page = publication.documents[0]?.pagesMade[0];
		const focus = page && vi.spyOn(page, "focusOnContentLocation");
		// Leaves time for a focus that comes too early to show up, as the page exists by now but
		// hasn't rendered.
		await nextTurn();
		expect(focus).not.toHaveBeenCalled();
		page?.completeRendering();
		await focused;
		expect(focus).toHaveBeenCalledTimes(1);
		// A settled request isn't shared any longer: this one moves the focus again.
		await view.focusOnReadingPosition();
		expect(focus).toHaveBeenCalledTimes(2);
	});
});

describe("the host element", () => {
	it("must have a size, becomes a positioned one, and is emptied in the end", async () => {
		const { view, element } = open();
		// Never attached to the document, so it measures 0 by 0.
		const hidden = document.createElement("div");
		expect(() => view.renderTo(hidden)).toThrow(/has no dimensions. \(width: 0px, height: 0px$/);
		view.renderTo(element);
		expect(element.style.position).toBe("relative");
		const readUserSelect = () => getComputedStyle(element).getPropertyValue("-webkit-user-select");
		view.setContentSelectionEnabled(false);
		expect(readUserSelect()).toBe("none");
		view.setContentSelectionEnabled(true);
		expect(readUserSelect()).not.toBe("none");
		await view.goToStart();
		// Rendering to null takes the view out of its element. Nothing may remain in there, and
		// navigation is refused until there is a new element.
		view.renderTo(null);
		expect([element.childElementCount, view.canPerformGoTo()]).toEqual([0, false]);
	});

	it("keeps its pages while it is hidden, and gets new ones when it is shown again", async () => {
		const { view, element, renderer, shown } = open();
		await view.goToStart();
		await view.next();
		element.style.display = "none";
		view.setOptions({ publicationStyleOptions: { fontSizeScaleFactor: 2 } });
		// Two turns give a layout that shouldn't happen the time to happen. A hidden element has
		// no size to lay out for, so the new font size must wait.
		await nextTurn();
		await nextTurn();
		expect(renderer.runtimes).toHaveLength(1);
		element.style.display = "";
		view.refresh();
		await vi.waitFor(() => expect(renderer.runtimes).toHaveLength(2));
		// The element holds only the text of the page being read, so the pages of the former
		// layout are gone and the position has survived the change.
		await vi.waitFor(() => expect(element.textContent).toBe("0:1"));
		expect(shown()).toEqual(["0:1"]);
	});

	it("is laid out anew once after many changes, and only for another size unless forced", async () => {
		const { view, element, renderer } = open();
		await view.goToStart();
		vi.useFakeTimers();
		// Returns how many layouts a series of refreshes causes. Unforced calls are 149 ms apart,
		// and the last millisecond completes 150 ms after the final one. Three of them come at 0,
		// 149 and 298 ms, and the count is taken at 448 ms. A forced call gets no such delay and
		// must be done within that 1 ms.
		const refresh = async (...forces: boolean[]) => {
			const before = renderer.runtimes.length;
			for (const force of forces) {
				view.refresh(force);
				await vi.advanceTimersByTimeAsync(force ? 0 : 149);
			}
			await vi.advanceTimersByTimeAsync(1);
			return renderer.runtimes.length - before;
		};
		expect(await refresh(false)).toBe(0);
		element.style.width = "300px";
		expect(await refresh(false, false, false)).toBe(1);
		expect(await refresh(true)).toBe(1);
		// The size of the element stays the same here, so the single layout comes from the
		// options, and twenty changes share it.
		for (let size = 1; size <= 20; size++) {
			view.setOptions({ publicationStyleOptions: { fontSizeScaleFactor: size } });
		}
		expect(await refresh(false)).toBe(1);
	});

	it("keeps its layout while a video of a page fills the screen", async () => {
		const { view, element, renderer } = open();
		await view.goToStart();
		const page = renderer.runtimes[0]?.element.firstElementChild ?? null;
		// Stands in for a real fullscreen request with an element from inside the runtime. The
		// view is resized meanwhile, but a new layout would remove the very element that fills the
		// screen.
		const fullscreen = vi.spyOn(document, "fullscreenElement", "get").mockReturnValue(page);
		vi.useFakeTimers();
		element.style.width = "300px";
		view.refresh();
		await vi.advanceTimersByTimeAsync(200);
		expect(renderer.runtimes).toHaveLength(1);
		fullscreen.mockReturnValue(null);
		// The width is still 300px, so the first refresh after fullscreen catches up on the layout
		// that was held back.
		view.refresh();
		await vi.advanceTimersByTimeAsync(200);
		expect(renderer.runtimes).toHaveLength(2);
	});
});

describe("what a view shows in place of pages", () => {
	it("changes at once", async () => {
		const { view, element, renderer } = open();
		view.renderTo(null);
		view.setContentOnLoading("Wait");
		view.renderTo(element);
		await view.goToStart();
		expect(element.textContent).toBe("0:0");
		view.setReaderDocuments([]);
		view.renderTo(element);
		// With no documents left there is nothing to render, and the loading content returns. It
		// is checked without waiting, as the changes below must show at once, too.
		expect(element.textContent).toBe("Wait");
		view.setContentOnLoading("Wait a little longer");
		expect(element.textContent).toBe("Wait a little longer");
		view.setContentOnLoading(null);
		expect(element.querySelector(".lumestra-loader__spinner")).not.toBeNull();
		// The pages shown before came from a runtime, so the list isn't empty and the check has
		// something to prove.
		expect(renderer.runtimes.every((runtime) => runtime.destroyed)).toBe(true);
	});
});

describe("the choice of the renderer", () => {
	it("follows rules and area, until the host chooses one itself", async () => {
		const { view, renderer, element } = open();
		const active = () => view.getActiveRenderer()?.getName() ?? null;
		const wide = new FakeRenderer({ name: "wide", area: 0 });
		const never = new FakeRenderer({ name: "never", area: 9 });
		await view.goToStart();
		// Rules go before area: "wide" has area 0 but a rule that holds, and it wins. "never" has
		// the largest area, but its media query fails in a window wider than 1px.
		view.addRenderer(wide, () => true);
		view.addRenderer(never, "(max-width: 1px)");
		expect(active()).toBe("wide");
		view.removeRenderer(wide);
		expect(active()).toBe("fake");
		// An explicit choice ignores the failing media query and turns the automatic selection
		// off, so that the view doesn't undo it.
		view.setActiveRenderer(never);
		expect([active(), view.isResponsiveRendererSelectionEnabled()]).toEqual(["never", false]);
		expect(() => view.setActiveRenderer(wide)).toThrow(
			/Renderer "wide" has not been added to the ReaderView "view_\d+"\.$/,
		);
		view.setContentOnActiveRendererMissing("No pages");
		// Null is a choice as well: the view stays without a renderer and shows the replacement
		// content until automatic selection is turned on again.
		view.setActiveRenderer(null);
		expect([active(), element.textContent]).toEqual([null, "No pages"]);
		view.setResponsiveRendererSelectionEnabled(true);
		expect([active(), element.textContent?.includes("No pages")]).toEqual(["fake", false]);
		expect(view.getRendererByName("fake")).toBe(renderer);
		expect(view.getRendererByName("wide")).toBeNull();
	});

	it("leaves the readable pages in place until new ones have rendered", async () => {
		const { view, element, publication } = open({
			documents: [{ pages: 2, renderingTimeMs: Number.POSITIVE_INFINITY }],
			options: { rendererTransitionTimeoutMs: 5000 },
		});
		const [document] = publication.documents;
		// The opacity tells the layers apart: "1" for the one the reader sees, "0" for one still
		// being prepared.
		const containers = () => Array.from(element.children, (child) => (child as HTMLElement).style.opacity);
		const render = () => {
			// The document keeps the pages of former layouts in this list, so they are completed
			// along with those of the newest.
			for (const page of document?.pagesMade ?? []) {
				page.completeRendering();
			}
		};
		await view.goToStart();
		render();
		await vi.waitFor(() => expect(containers()).toEqual(["1"]));
		for (const fontSizeScaleFactor of [2, 3]) {
			view.setOptions({ publicationStyleOptions: { fontSizeScaleFactor } });
			await nextTurn();
			await nextTurn();
		}
		// Two layouts were started, but only the newest waits beside the readable one. The layer
		// of the first has been dropped without ever being seen.
		expect(containers()).toEqual(["1", "0"]);
		await vi.waitFor(() => expect(view.isNavigating()).toBe(false));
		render();
		await vi.waitFor(() => expect(containers()).toEqual(["1"]), { timeout: 3000 });
		expect(view.getVisiblePages()).toHaveLength(1);
	});
});
