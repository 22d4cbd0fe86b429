/*
 * Draws pages of one small PDF in a real browser and checks what is seen, selected, copied and
 * clicked. The PDF is opened once for all tests, while showPage gives each test a new context and
 * a new page, kept in the variables below. Whatever is logged during a test lands in a list that
 * must be empty at its end, so a test that expects an entry has to take it out itself.
 */
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { page as browserPage } from "vitest/browser";
import { Locator } from "../../src/core/locators/Locator.ts";
import { Logger } from "../../src/core/logging/Logger.ts";
import { ContentDocumentFlowMode } from "../../src/core/publication/enumerations.ts";
import type { EngineEvent } from "../../src/engine/events/EngineEvent.ts";
import type { PdfRenderableDocument } from "../../src/pdf/page/PdfRenderableDocument.ts";
import { createPageContext } from "./createPageContext.ts";
import { openPdfView } from "./openPdfView.ts";

let opened: Awaited<ReturnType<typeof openPdfView>>;
let view: ReturnType<typeof createPageContext>;
let page: PdfRenderableDocument;
let logged: unknown[];
const logger = Logger.getInstance();

beforeAll(async () => {
	// Rectangles and text positions count from the bottom of the page. The third link spans 660 to
	// 690 and so lies over "at nine." at 670, but not over the line at 700. The two empty pages
	// exist as targets for the first two links.
	opened = await openPdfView({
		destinations: { end: 2 },
		pages: [
			{
				texts: [
					{ text: "The lamp was lit", x: 50, y: 700 },
					{ text: "at nine.", x: 50, y: 670 },
				],
				links: [
					{ rect: [50, 100, 100, 120], target: "end" },
					{ rect: [50, 200, 100, 220], target: 1 },
					{ rect: [40, 660, 300, 690], target: "https://example.org/" },
				],
				notes: [100, 200, 300, 400].map((y) => ({ text: "MMMM", y })),
			},
			{},
			{},
		],
	});
});

afterAll(() => opened.close());

beforeEach(async () => {
	// The publication outlives the single test, so options that an earlier test changed are reset
	// here, before the page is drawn.
	opened.reader.setOptions({ clipboardOptions: undefined, maxCanvasPixels: undefined });
	logged = [];
	const log = (...values: unknown[]) => logged.push(...values);
	// Has to be in place before showPage, or complaints from the first drawing would be missed.
	Logger.setLogger({ logError: log, logInfo() {}, logWarning: log });
	await showPage();
});

afterEach(() => {
	page.destroy();
	// Restored before the assertion, which may throw.
	Logger.setLogger(logger);
	expect(logged).toEqual([]);
});

/**
 * Replaces view and page without destroying the previous page. A test that calls this itself must
 * call page.destroy() first, because afterEach reaches the latest page alone.
 */
async function showPage(flowMode?: ContentDocumentFlowMode) {
	view = createPageContext(opened.view, flowMode);
	const [readerDocument] = opened.reader.getSpine();
	page = (await readerDocument?.createRenderableDocument(view.context)) as PdfRenderableDocument;
	page.renderTo(opened.element);
	page.setVisible(true);
	await waitUntilDrawn();
}

const waitUntilDrawn = () => expect.poll(() => page.isRenderingCompleted(), { timeout: 10_000 }).toBe(true);

/**
 * Looked up anew on each call, since a frame gets another document when it is moved.
 */
const getFrameDocument = () => opened.element.querySelector("iframe")?.contentDocument as Document;

/** The canvases that the reader sees, by their widths in pixels. */
const getShownWidths = () =>
	[...opened.element.querySelectorAll("canvas")]
		.filter(({ style }) => style.visibility !== "hidden")
		.map((canvas) => canvas.width);

/** On the screen: the pixels of a canvas can be right and nobody sees them. */
async function countDarkPixels(): Promise<number> {
	const picture = new Image();
	picture.src = `data:image/png;base64,${await browserPage.screenshot({ save: false })}`;
	await picture.decode();
	const { width, height } = picture;
	const context = Object.assign(document.createElement("canvas"), { width, height }).getContext("2d");
	context?.drawImage(picture, 0, 0);
	// Reads four bytes as one number. On little-endian machines the lowest byte is red, so black
	// text gives 0 and counts as dark, while white gives 255 and doesn't.
	const pixels = new Uint32Array(context?.getImageData(0, 0, width, height).data.buffer ?? []);
	return pixels.filter((pixel) => (pixel & 0xff) < 100).length;
}

/**
 * Listeners are called within set(), so whatever a page does at once for a new zoom has happened
 * when this returns.
 */
const zoom = (scale: number) => view.set("activeTransform", { scale, x: 0, y: 0 } as never);

/** Whether the page begins another picture for this zoom. */
function startsPictureFor(scale: number): boolean {
	// The spy is removed right after the zoom, so a canvas that is created later would not be
	// noticed.
	const createElement = vi.spyOn(document, "createElement");
	zoom(scale);
	const names = createElement.mock.calls.map(([name]) => name);
	createElement.mockRestore();
	return names.includes("canvas");
}

describe("The picture of a PDF page", () => {
	it("holds all texts that somebody typed onto the page", () => {
		const [canvas] = opened.element.querySelectorAll("canvas");
		// The page is 600 units wide, so this is the number of canvas pixels for one unit.
		const scale = (canvas?.width ?? 0) / 600;
		const isDark = (y: number) => {
			// Turns a height from the bottom into rows from the top: for y = 100 the area begins
			// at 800 - 100 - 40 = 660 and ends at 700, before scaling.
			const area = [300, 800 - y - 40, 200, 40].map((length) => length * scale) as [
				number,
				number,
				number,
				number,
			];
			return canvas
				?.getContext("2d")
				?.getImageData(...area)
				.data.some((value) => value < 100);
		};
		// There is no note at 500. It shows that the check can fail.
		expect([100, 200, 300, 400, 500].map(isDark)).toEqual([true, true, true, true, false]);
	});

	it("is drawn with more pixels while the reader looks closer", async () => {
		const [normalWidth = 0] = getShownWidths();
		// 300 is the page width that createPageContext allows.
		expect(normalWidth).toBe(300 * window.devicePixelRatio);
		// The page is three to four, so this limit is used up by exactly 1200 by 1600 pixels. That
		// is the width expected below, although 300 * 1.1 is just 330.
		opened.reader.setOptions({ maxCanvasPixels: 1200 * 1600 });
		let stateChanges = 0;
		page.addStateChangeListener(() => {
			stateChanges++;
		});
		// The threshold of 1.1 belongs to the zooms that get a new picture, and 1.09 stays below
		// it.
		expect(startsPictureFor(1.09)).toBe(false);
		expect(startsPictureFor(1.1)).toBe(true);
		await expect.poll(getShownWidths, { timeout: 10_000 }).toEqual([1200]);
		// Highlights and loading signs hang on the page's state.
		expect(stateChanges).toBe(0);
		zoom(1);
		expect(getShownWidths()).toEqual([normalWidth]);
		// A single canvas is expected here, so the closer picture has left the page after zooming
		// back. A width of 0 lets the browser give up the pixels even while something still refers
		// to the canvas.
		const canvases = [...opened.element.querySelectorAll("canvas")];
		page.destroy();
		expect(canvases.map((canvas) => canvas.width)).toEqual([0]);
	});

	it("stays as it is while it is scrolled, since it is not zoomed then", async () => {
		page.destroy();
		await showPage(ContentDocumentFlowMode.SCROLLED_DOC);
		expect(startsPictureFor(3)).toBe(false);
	});

	it("is the normal one again after the page was hidden in the middle of drawing the other", async () => {
		const widths = getShownWidths();
		zoom(3);
		page.setVisible(false);
		// The zoom ends while the page is hidden. When it is shown again it must count as drawn at
		// once, without a wait, and without a leftover of the unfinished picture.
		view.set("activeTransform", null);
		page.setVisible(true);
		expect(page.isRenderingCompleted()).toBe(true);
		expect(getShownWidths()).toEqual(widths);
	});

	it("moves to another container without being drawn again", async () => {
		const canvas = opened.element.querySelector("canvas");
		const other = document.createElement("div");
		opened.element.append(other);
		page.renderTo(other);
		page.setVisible(true);
		// The same element, not an equal one: a new canvas would mean that the page was drawn
		// twice.
		expect(other.querySelector("canvas")).toBe(canvas);
		// The browser reloads a frame that changes its place in the document, so its text is there
		// only after this wait.
		await waitUntilDrawn();
		expect(getFrameDocument().body.textContent).toContain("The lamp");
	});

	it("is seen again when it comes back into the page", async () => {
		const place = document.createElement("div");
		// Covers the window in white, so that dark pixels on the screenshot can come from the page
		// in it and from nothing behind it.
		place.style.cssText = "position: fixed; inset: 0; z-index: 1; background: white";
		document.body.append(place);
		const show = () => {
			page.renderTo(place);
			page.setVisible(true);
		};
		const [normalWidth] = getShownWidths();
		const zoomIn = async () => {
			zoom(2);
			const widths = () => [...place.querySelectorAll("canvas")].map(({ width }) => width);
			// Waits for the closer picture to be the first canvas. Without this the screenshot
			// could still show the normal one and prove nothing.
			await expect.poll(() => widths()[0], { timeout: 10_000 }).not.toBe(normalWidth);
		};
		// Each step shows a picture that was on the screen before.
		const steps = [show, () => page.remove(), show, zoomIn, () => zoom(1), zoomIn];
		const isSeen: boolean[] = [];
		for (const step of steps) {
			await step();
			// After page.remove() there is no target, and the step is expected to show nothing, so
			// there is no drawing to wait for.
			if (page.getTargetElement()) {
				await waitUntilDrawn();
			}
			isSeen.push((await countDarkPixels()) > 100);
		}
		place.remove();
		expect(isSeen).toEqual([true, false, true, true, true, true]);
	});

	it("is drawn in a hidden page too, which gets no animation frames", async () => {
		page.destroy();
		// Accepts the request and never calls back, as browsers do for a hidden page.
		const requestFrame = vi.fn(() => 0);
		vi.stubGlobal("requestAnimationFrame", requestFrame);
		const drawn = showPage();
		// Drawing must already hang on a frame before the page is hidden. This tests the change in
		// the middle, and the second showPage below tests a start in a hidden page.
		await expect.poll(() => requestFrame.mock.calls.length).toBeGreaterThan(0);
		const isHidden = vi.spyOn(document, "hidden", "get").mockReturnValue(true);
		document.dispatchEvent(new Event("visibilitychange"));
		await drawn;
		page.destroy();
		await showPage();
		isHidden.mockRestore();
		vi.unstubAllGlobals();
	});

	it("is announced while the reader waits for it, and drawn before those of other pages", async () => {
		page.destroy();
		const [first, second] = opened.reader.getSpine();
		const open = async (readerDocument: typeof first) =>
			(await readerDocument?.createRenderableDocument(view.context)) as PdfRenderableDocument;
		page = await open(first);
		// Paused before it has a container, so the picture can't be finished before the loading
		// sign is looked for.
		page.setRenderingPaused(true);
		page.renderTo(opened.element);
		page.setVisible(true);
		const other = await open(second);
		other.renderTo(opened.element);
		const getLoader = () => opened.element.querySelector(".lumestra-loader");
		await expect.poll(getLoader).not.toBeNull();
		// The second page is not paused itself, but it has to wait for the visible one.
		expect(other.isRenderingCompleted()).toBe(false);
		page.setRenderingPaused(false);
		await waitUntilDrawn();
		expect(getLoader()).toBeNull();
		await expect.poll(() => other.isRenderingCompleted()).toBe(true);
		// Not held in the page variable, so afterEach would not destroy it.
		other.destroy();
	});
});

describe("The text of a PDF page", () => {
	it("is selected across its pieces", async () => {
		const document = getFrameDocument();
		const [first, second] = [...document.querySelectorAll("span")].map((span) => span.firstChild as Text);
		// Offset 4 skips "The " and offset 2 ends behind "at". The pieces are separate lines, and
		// the reported text has a space between them.
		document.getSelection()?.setBaseAndExtent(first as Text, 4, second as Text, 2);
		await expect.poll(() => view.selections.length).toBe(1);
		expect(view.selections[0]).toMatchObject({ isRange: true, selectionText: "lamp was lit at" });
		document.getSelection()?.removeAllRanges();
		await expect.poll(() => view.selections, { message: "the platform cleared it" }).toHaveLength(2);
		expect(view.selections[1]).toBeNull();
		view.set("contentSelectionEnabled", false);
		expect(document.getSelection()?.rangeCount).toBe(0);
		// dispatchEvent returns false when a listener has prevented the event, which keeps a new
		// selection from starting.
		expect(document.dispatchEvent(new Event("selectstart", { cancelable: true }))).toBe(false);
	});

	it("leaves taps to the page below it until its frame hears them", async () => {
		const place = document.createElement("div");
		place.style.cssText = "position: fixed; inset: 0; z-index: 1";
		document.body.append(place);
		const isHit = () => document.elementFromPoint(100, 200)?.localName === "iframe";
		page.renderTo(place);
		page.setVisible(true);
		// Read in the same turn as the move, while the frame is still loading. Later it would be
		// true already.
		const isHitBefore = isHit();
		await expect.poll(isHit).toBe(true);
		place.remove();
		expect(isHitBefore).toBe(false);
	});

	it("has no gaps beside the end of a selection, until the pointer goes down or up", async () => {
		const document = getFrameDocument();
		const [first, second] = document.querySelectorAll("span");
		// The point lies in the corner, beside the texts. Normally the text layer is hit there,
		// and during a selection an element that fills the gaps.
		const getFence = () => document.elementFromPoint(1, 1);
		const layer = getFence();
		const select = (from: Node, to: Node) => document.getSelection()?.setBaseAndExtent(from, 1, to, 2);
		select(first?.firstChild as Text, second?.firstChild as Text);
		await expect.poll(() => getFence()?.previousSibling).toBe(second);
		// Selected backwards, the moving end is in the first span. The filling element then stands
		// before that span instead of behind it.
		select(second?.firstChild as Text, first?.firstChild as Text);
		await expect.poll(() => getFence()?.nextSibling).toBe(first);
		// Drops the first two numbers, the left and right edge: of highlight=10,110,20,35 it keeps
		// 20 and 35. The end may move sideways in a gap, but not to another line.
		const readHeight = () =>
			String(view.selections.at(-1)?.contentLocation?.getLocator().getSelectors()).split(",").slice(2);
		const height = readHeight();
		const count = view.selections.length;
		// In a gap the selection ends at what fills it.
		document.getSelection()?.setBaseAndExtent(second?.firstChild as Text, 1, getFence() as Element, 0);
		await expect.poll(() => view.selections.length).toBeGreaterThan(count);
		expect(readHeight()).toEqual(height);
		const fence = getFence();
		document.dispatchEvent(new PointerEvent("pointerdown", { pointerType: "touch" }));
		expect(getFence()).toBe(layer);
		expect(fence?.isConnected, "or the finger on it would be lost").toBe(true);
	});

	it.each([
		[{ allowCopy: false, textToAppendOnCopy: "!" }, ""],
		[{ textToPrependOnCopy: "<", textToAppendOnCopy: ">" }, "<The lamp was lit>"],
		[{}, "The lamp was lit"],
	])("is copied as %o allow, without its invisible looks", (clipboardOptions, copied) => {
		opened.reader.setOptions({ clipboardOptions });
		const document = getFrameDocument();
		document.getSelection()?.selectAllChildren(document.querySelector("span") as Element);
		const clipboardData = new DataTransfer();
		// An event made by hand carries its own data, so the result can be read without access to
		// the real clipboard.
		const event = new ClipboardEvent("copy", { bubbles: true, cancelable: true, clipboardData });
		document.body.dispatchEvent(event);
		// Prevented even where copying is forbidden. Otherwise the browser would put the selection
		// on the clipboard itself, styles included.
		expect(event.defaultPrevented).toBe(true);
		expect(clipboardData.getData("text/plain")).toBe(copied);
	});

	it("is found again line by line", async () => {
		const { rects } = await page.fetchRectsForVisibleContent(page.getRangeContentLocation());
		expect(rects.map(({ contentLocation }) => String(contentLocation.getLocator().getSelectors()))).toEqual([
			expect.stringMatching(/^page=1&highlight=50,/),
			expect.stringMatching(/^page=1&highlight=50,/),
		]);
		// As search names a hit that goes on in the next line.
		const lines = rects.flatMap(({ contentLocation }) => contentLocation.getLocator().getSelectors());
		// The two selectors go back in as one locator, and must give two rectangles again instead
		// of one around both lines.
		const hit = await opened.reader.fetchContentLocation(
			new Locator(opened.reader.getDefaultLocatorUrl(), lines),
		);
		expect((await page.fetchRectsForVisibleContent(hit)).rects).toHaveLength(2);
		const [, second] = opened.reader.getSpine();
		const elsewhere = await second?.fetchContentLocationForEntireDocument();
		// A location on another page is refused, not answered with an empty list.
		const missing = elsewhere && page.fetchRectsForVisibleContent(elsewhere);
		await expect(missing).rejects.toMatchObject({ errorType: "ABORTED" });
	});
});

it("shows a page whose text can't be read", async () => {
	page.destroy();
	// The spy takes effect because the library hands out the same object for a page number each
	// time.
	const pdfPage = await opened.publication._getPdfDocumentProxy().getPage(1);
	const getTextContent = vi.spyOn(pdfPage, "getTextContent").mockRejectedValue("unreadable");
	await showPage();
	getTextContent.mockRestore();
	// splice empties the list as it reads it, so the check in afterEach passes.
	expect(logged.splice(0)).toEqual(["unreadable"]);
});

describe("The links of a PDF page", () => {
	it("tell where they lead, and have the text below them as their names", async () => {
		const events: EngineEvent[] = [];
		for (const type of ["click", "navigationIntent"] as const) {
			opened.engine.addEngineEventListener(type, (event) => void events.push(event));
		}
		const getLinks = () => [...opened.element.querySelectorAll("a")];
		await expect
			.poll(() => getLinks().map((link) => link.getBoundingClientRect().top))
			.toEqual([340, 290, 55]);
		expect(getLinks().map((link) => link.ariaLabel)).toEqual(["", "", "at nine."]);
		for (const link of getLinks()) {
			link.click();
		}
		// Three links, each with a click and a navigation intent.
		await expect.poll(() => events.length).toBe(6);
		const intents = events.map((event) => event.toJSON()).filter(({ type }) => type === "navigationIntent");
		const signature = opened.reader.getDefaultLocatorUrl();
		expect(
			intents.map(({ locator, readerDocumentIndexInSpine }) => [locator, readerDocumentIndexInSpine]),
		).toEqual(
			expect.arrayContaining([
				[{ sourceUrl: signature, selectors: ["nameddest=end"] }, 2],
				[{ sourceUrl: signature, selectors: ["page=2"] }, 1],
				[{ sourceUrl: "https://example.org/", selectors: [] }, null],
			]),
		);
	});
});
