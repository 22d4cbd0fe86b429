/*
 * Tests the scroll renderer with documents that are really 4000 pixels high in a view of 400, so
 * that the browser itself scrolls and clamps. Before each test, stretch replaces what the fake
 * documents answer about ranges and rectangles, so that the answers agree with that height. The
 * variables book, runtime and scroller are shared by the helpers and set anew for each test. After
 * a new layout the runtime is another one, and scroller must be read from it again.
 */
import { afterEach, beforeEach, describe, expect, it } from "vitest";
import type { IContentLocation } from "../../src/engine/contracts/content.ts";
import type { NavigationContentRanges, ScrollInfo } from "../../src/engine/view/rendererTypes.ts";
import { ScrollTracker } from "../../src/renderers/scroll/ScrollTracker.ts";
import { SingleDocumentScrollRenderer } from "../../src/renderers/scroll/SingleDocumentScrollRenderer.ts";
import type { SingleDocumentScrollRendererRuntime } from "../../src/renderers/scroll/SingleDocumentScrollRendererRuntime.ts";
import { SinglePageSwipeRenderer } from "../../src/renderers/swipe/SinglePageSwipeRenderer.ts";
import { FakeContentLocation } from "../support/FakeContentLocation.ts";
import type { FakeReaderDocument } from "../support/FakeReaderDocument.ts";
import { openRendererView } from "./openRendererView.ts";

const pageHeight = 800;
const pages = 5;
/**
 * 5 pages of 800 make 4000, so the furthest scroll position in a view of 400 is 3600.
 */
const height = pages * pageHeight;

/** Nobody knows what is in view of a document that scripts have changed. */
let isChanged = false;

/** Makes a document as high as its pages together, with places where they belong. */
function stretch(readerDocument: FakeReaderDocument): void {
	// Bound before the method is replaced below, so that the replacement can call the original
	// without calling itself.
	const create = readerDocument.createRenderableDocument.bind(readerDocument);
	const getVisible = (top: number, bottom: number) =>
		isChanged ? FakeContentLocation.create(readerDocument, 0, pages) : getRange(top, bottom);
	const getRange = (top: number, bottom: number) => {
		// Edges become page numbers within 0 and 5: 400 and 1200 give 0.5 to 1.5. If both lie
		// beyond the end they become 5 and 5, and the empty range is null.
		const [start, end] = [top, bottom].map((edge) => Math.max(0, Math.min(pages, edge / pageHeight)));
		return start !== undefined && end !== undefined && start < end
			? FakeContentLocation.create(readerDocument, start, end)
			: null;
	};
	readerDocument.createRenderableDocument = async (context) =>
		Object.assign(await create(context), {
			fetchContentRangeByTopOffsets: async (top: number, bottom: number) => getVisible(top, bottom),
			// Four offsets border three adjoining ranges, so no line falls between two of them.
			fetchContentRangesByTopOffsets: async ([a, b, c, d]: readonly number[]) => ({
				previous: getRange(a ?? 0, b ?? 0),
				visible: getVisible(b ?? 0, c ?? 0),
				next: getRange(c ?? 0, d ?? 0),
			}),
			fetchOverlayRectsForContentLocation: async (location: IContentLocation) => {
				const top = (location as FakeContentLocation).getStartIn(readerDocument) * pageHeight;
				const length = (location as FakeContentLocation).end - (location as FakeContentLocation).start;
				return { collapsed: length === 0, rects: [new DOMRect(0, top, 100, length * pageHeight)] };
			},
		});
}

let book: ReturnType<typeof openRendererView>;
let runtime: SingleDocumentScrollRendererRuntime;
let scroller: HTMLElement;
const rules = document.createElement("style");
// Without this the paragraph would be a line high, and there would be nothing to scroll.
rules.textContent = `.lumestra-renderer-scrolled-document p { margin: 0; height: ${height}px }`;

beforeEach(async () => {
	isChanged = false;
	document.head.append(rules);
	const renderer = new SingleDocumentScrollRenderer({ ignoreAspectRatio: true });
	const createRuntime = renderer.createRuntime.bind(renderer);
	// The view creates its runtimes itself, again with each new layout. Catching them here keeps
	// the variable on the latest.
	renderer.createRuntime = (host) => {
		runtime = createRuntime(host);
		return runtime;
	};
	book = openRendererView(renderer, { documents: [pages, pages, pages, pages] });
	// Has to come before the first navigation, which lays out documents.
	book.publication.documents.forEach(stretch);
	await book.view.goToStart();
	scroller = runtime.getRendererElement();
});
afterEach(() => {
	book.close();
	rules.remove();
});

const locate = (index: number, page: number) => {
	const readerDocument = book.publication.documents[index];
	if (!readerDocument) {
		throw new Error(`There is no document ${index}.`);
	}
	return FakeContentLocation.create(readerDocument, page);
};
/** The text of what can be seen, and how far it is scrolled. */
const look = () => {
	const box = scroller.getBoundingClientRect();
	const seen = [...scroller.querySelectorAll("p")].filter((text) => {
		const { left, bottom } = text.getBoundingClientRect();
		return getComputedStyle(text).visibility === "visible" && left >= box.left && bottom > box.top;
	});
	return [seen.map((text) => text.textContent).join(), Math.round(scroller.scrollTop)];
};

describe("scrolled documents", () => {
	it("show any place at the top of the reading area, and the end of a document at the bottom", async () => {
		await book.view.goTo(locate(0, 2));
		// 10 % of the view lie above the reading area, and 5 % are left free.
		await expect.poll(look).toEqual(["0:0", 2 * pageHeight - 60]);
		await book.view.goTo(locate(2, 1));
		expect(look()).toEqual(["2:0", pageHeight - 60]);
		await book.view.goTo(locate(3, 4.9));
		// Page 4.9 begins at 3920 and would need 3860, beyond the furthest position of 3600.
		expect(look()).toEqual(["3:0", height - 400]);
		await book.view.previous();
		// Going back from the first place leads to the document's start, not to where the reader
		// had been in it.
		expect(look()).toEqual(["2:0", 0]);
	});

	it("show a place near the one before, wherever the reader has scrolled meanwhile", async () => {
		await expect.poll(() => book.shown()).toEqual(["0:0"]);
		await book.view.goTo(locate(0, 0.95));
		// 0.95 of 800 is 760, less the 60 pixels above each place.
		await expect.poll(look).toEqual(["0:0", 700]);
		await expect.poll(() => book.view.isScrolling()).toBe(false);
		await expect.poll(() => String(book.view.getReadingPosition())).toBe("0:0.95");
		scroller.scrollTop = 2 * pageHeight;
		await expect.poll(() => book.view.isScrolling()).toBe(true);
		// Asks for the last known position while the reader is scrolling away. Comparing it with
		// that position alone would wrongly leave the view at 1600.
		await book.view.goTo(locate(0, 0.95));
		await expect.poll(look).toEqual(["0:0", 700]);
	});

	it("show a place also where all counts as visible, and stay if it is in view", async () => {
		isChanged = true;
		const goTo = async (page: number) => {
			await book.view.goTo(locate(1, page));
			await expect.poll(() => book.view.isScrolling()).toBe(false);
			// The whole document counts as visible at any scroll position, so this range can't
			// tell whether a place is in view.
			await expect.poll(() => String(book.view.getVisibleRange())).toBe("1:0-1:5");
			return look();
		};
		await goTo(0);
		expect(await goTo(2)).toEqual(["1:0", 2 * pageHeight - 60]);
		// 2.2 lies at 1760, within the 1540 to 1940 on screen, so nothing moves.
		expect(await goTo(2.2)).toEqual(["1:0", 2 * pageHeight - 60]);
	});

	it("don't scroll when all of a short one is in view", async () => {
		isChanged = true;
		await book.view.goTo(locate(1, 0));
		for (const text of scroller.querySelectorAll("p")) {
			text.style.height = "100px";
		}
		await expect.poll(() => String(book.view.getVisibleRange())).toBe("1:0-1:5");
		await expect.poll(() => book.view.isScrolling()).toBe(false);
		await book.view.goTo(locate(1, 2));
		await new Promise((resolve) => setTimeout(resolve, 100));
		// A scroll that can't move fires no scroll event. Waiting for one would leave the view
		// scrolling for ever.
		expect(book.view.isScrolling()).toBe(false);
	});

	it("keep the neighbours laid out, and only them", async () => {
		await book.view.goTo(locate(2, 0));
		const names = () => [...scroller.querySelectorAll("p")].map((text) => text.textContent).sort();
		await expect.poll(names).toEqual(["1:0", "2:0", "3:0"]);
		const element = [...scroller.querySelectorAll("p")].find((text) => text.textContent === "3:0");
		await book.view.next();
		await expect.poll(names).toEqual(["2:0", "3:0"]);
		// The neighbour laid out beforehand is the very element now shown; it wasn't made again.
		expect(element?.isConnected).toBe(true);
		expect(runtime.getRenderablePageByElement(element ?? scroller)?.getReaderDocument()).toBe(
			book.publication.documents[3],
		);
		// Hidden neighbours must not add to the length that can be scrolled.
		expect(scroller.scrollHeight).toBe(height);
	});

	it("show a notice as high as the view in place of a document that fails", async () => {
		// The new book isn't stretched. It takes the place of the old one in the variable, so
		// afterEach closes it.
		book.close();
		book = openRendererView(new SingleDocumentScrollRenderer(), {
			documents: [1, { error: new Error("lost") }],
		});
		book.view.setContentOnLoadError("<b>Try again</b>");
		await book.view.goToStart();
		await book.view.next();
		const notice = book.element.querySelector("b")?.parentElement;
		await expect.poll(() => notice?.getBoundingClientRect().height).toBe(400);
	});

	it("are all laid out for the page that the first was laid out for", () => {
		const first = runtime.getPageContainerDimensions();
		book.view.getActiveRenderer()?.setOptions({ ignoreAspectRatio: false });
		// Changed options must wait for the next layout, or neighbours would be laid out for
		// another size than the document on show.
		expect(runtime.getPageContainerDimensions()).toEqual(first);
	});

	it("leave no line out when the reader goes forwards and backwards by the screen", async () => {
		let ranges: NavigationContentRanges | null = null;
		const result = {
			notifyContentRangesChanged: (changed: NavigationContentRanges) => {
				ranges = changed;
			},
			notifyVisibleRangeChanged: () => {},
		};
		const step = async (action: "NEXT_CONTENT_RANGE" | "PREVIOUS_CONTENT_RANGE") => {
			// Cleared first, so that the poll waits for ranges reported by this step and not by
			// the one before. The next step needs them for the new position.
			ranges = null;
			await runtime.navigate(action, result);
			await expect.poll(() => ranges !== null && !runtime.getScrollState()?.scrolling).toBe(true);
			return look();
		};
		await runtime.navigateTo(locate(1, 0), result);
		await expect.poll(() => ranges !== null).toBe(true);
		// The old lower edge at 400 lands 60 below the top, hence 340, and then 740 gives 680.
		// Going back moves by a whole view, 680 to 280, so the old upper edge becomes the lower
		// one. The start stops the next step at 0.
		expect(await step("NEXT_CONTENT_RANGE")).toEqual(["1:0", 340]);
		expect(await step("NEXT_CONTENT_RANGE")).toEqual(["1:0", 680]);
		expect(await step("PREVIOUS_CONTENT_RANGE")).toEqual(["1:0", 280]);
		expect(await step("PREVIOUS_CONTENT_RANGE")).toEqual(["1:0", 0]);
		expect(await step("PREVIOUS_CONTENT_RANGE")).toEqual(["0:0", height - 400]);
		expect(await step("NEXT_CONTENT_RANGE")).toEqual(["1:0", 0]);
	});

	it("turn to the next document by a sideways swipe, also after the app asked for a zoom", async () => {
		await book.view.getTransformManager().zoomToClientPosition(100, 100, 2);
		await expect.poll(() => book.view.canPerformNext()).toBe(true);
		book.press("touch", [400, 200], [340, 200], [200, 200]);
		book.lift("touch", 200, 200);
		await expect.poll(look).toEqual(["1:0", 0]);
	});

	it("tell where the reader is before the neighbours are there and the view has come to rest", async () => {
		const told: string[] = [];
		for (const type of ["readingPositionChanged", "rendererScrollEnded"] as const) {
			book.view.addEngineEventListener(type, () => told.push(type));
		}
		// The neighbour after document 2 never arrives, and neither the jump nor the events may
		// wait for it.
		Object.assign(book.publication.documents[3] ?? {}, {
			createRenderableDocument: () => new Promise(() => {}),
		});
		await book.view.goTo(locate(2, 1));
		await expect.poll(() => told).toEqual(["readingPositionChanged", "rendererScrollEnded"]);
		expect(String(book.view.getReadingPosition())).toBe("2:1");
	});

	it("are laid out anew where the reader is, though he has just gone there", async () => {
		const layOutAnew = async () => {
			const old = runtime;
			book.view.refresh(true);
			// A different runtime shows that the new layout has begun, and the end of the
			// navigation that it is in place.
			await expect.poll(() => runtime !== old && !book.view.isNavigating()).toBe(true);
			scroller = runtime.getRendererElement();
		};
		await expect.poll(() => book.view.canPerformNext()).toBe(true);
		await book.view.next();
		await layOutAnew();
		expect(look()).toEqual(["1:0", 0]);
		scroller.scrollTop = 2 * pageHeight;
		await expect.poll(() => book.view.isScrolling()).toBe(true);
		await layOutAnew();
		// The place at the top of the reading area, with the 5 % above it that every place gets.
		expect(look()).toEqual(["1:0", 2 * pageHeight - 20]);
		scroller.scrollTop = pageHeight;
		await expect.poll(() => book.view.isScrolling()).toBe(true);
		const other = new SinglePageSwipeRenderer();
		book.view.addRenderer(other);
		book.view.setActiveRenderer(other);
		// Scrolled to 800, the reading area begins at 840, place 1.05, so the other renderer must
		// open page 1.
		await expect.poll(() => book.shown()).toEqual(["1:1"]);
	});

	it("tell where the reader is once he stops scrolling", async () => {
		await expect.poll(() => book.shown()).toEqual(["0:0"]);
		expect(book.view.scrollBy({ value: 50, unit: "PERCENT" })).toBe(true);
		// The reading area begins 40 pixels below the top of the view.
		await expect.poll(() => String(book.view.getReadingPosition())).toBe("0:0.3");
		expect(scroller.scrollTop).toBe(200);
	});
});

it("a scroll tracker tells the reader's scrolling from its own", async () => {
	const ends: (ScrollInfo | null)[] = [];
	let starts = 0;
	const tracker = new ScrollTracker(
		scroller,
		() => starts++,
		(end) => ends.push(end),
	);
	tracker.setListening(true);
	const settle = async (count: number) => {
		await expect.poll(() => ends.length).toBe(count);
		return ends[count - 1];
	};
	// Fractions are rounded, so the end is reported at 500.
	tracker.scrollTo(499.6);
	expect(await settle(1)).toEqual({ scrollTop: 500, userGenerated: false, scrollDistance: 500 });
	tracker.scrollTo(501);
	// A target one pixel away doesn't move the view, but a start and an end are reported all the
	// same, with distance 0.
	expect(await settle(2)).toEqual({ scrollTop: 500, userGenerated: false, scrollDistance: 0 });
	// Set past the tracker, and therefore counted as the reader's own scrolling.
	scroller.scrollTop = 700;
	expect(await settle(3)).toEqual({ scrollTop: 700, userGenerated: true, scrollDistance: 200 });
	tracker.scrollTo(100_000);
	await expect.poll(() => tracker.isScrolling()).toBe(true);
	tracker.reset();
	// The second reset must report nothing more. The first ends the scroll with null but leaves
	// the view where the browser clamped it, at 3600.
	tracker.reset();
	expect([await settle(4), starts, scroller.scrollTop]).toEqual([null, 4, height - 400]);
	tracker.destroy();
});
