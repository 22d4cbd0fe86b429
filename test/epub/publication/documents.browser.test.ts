/*
 * Shows single documents in a scrolling view and measures the frames they are put in, then reads
 * the sizes that documents declare for themselves. The first part needs real layout, so show waits
 * until rendering has ended before it hands out the frame. The second part mostly works on parsed
 * markup without a book. What was opened is kept in close and shut after each test, once the mocks
 * are restored.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import {
	readSvgViewport,
	readXhtmlViewport,
} from "../../../src/epub/publication/documents/viewportDimensions.ts";
import { SingleDocumentScrollRenderer } from "../../../src/renderers/scroll/SingleDocumentScrollRenderer.ts";
import { openBook, openView, writeBook } from "./openBook.ts";

let close = () => {};
afterEach(() => {
	vi.restoreAllMocks();
	close();
	close = () => {};
});

/**
 * Cleanup is set before the view starts to render, so a chapter that fails to show is still
 * closed. The frame is looked up last, when the content is in place.
 */
async function show(chapters: Record<string, string>, options?: object) {
	const book = await openBook(writeBook(chapters), options);
	const opened = openView(book, new SingleDocumentScrollRenderer());
	close = opened.close;
	await opened.view.goToStart();
	await expect.poll(() => opened.view.isVisibleContentRendering()).toBe(false);
	return { ...opened, ...book, frame: opened.element.querySelector("iframe") };
}

describe("a document shown whole", () => {
	it("is as high as its text", async () => {
		const paragraphs = Array.from({ length: 60 }, (_, index) => `<p>Paragraph ${index} of the chapter.</p>`);
		const { frame } = await show({ "one.xhtml": paragraphs.join("") });
		expect(frame?.contentDocument?.body.textContent).toContain("Paragraph 59");
		// Sixty paragraphs of at least 20 pixels each make 1200, so a frame that is no higher
		// would cut off text.
		expect(frame?.offsetHeight).toBeGreaterThan(1200);
		expect(frame?.style.visibility).toBe("");
	});

	it("keeps vertical text and columns within its width", async () => {
		// Set on the root element, vertical text would grow sideways and columns would add width.
		// The paragraph has to stay between 0 and 400 pixels and grow in height instead.
		const style = "writing-mode: vertical-rl; column-count: 2";
		const chapter = `<html xmlns="http://www.w3.org/1999/xhtml" style="${style}"><head><title>T</title></head>
			<body><p>${"人の世を作ったものは神でもなければ鬼でもない。".repeat(200)}</p></body></html>`;
		const { frame } = await show({ "one.xhtml": chapter });
		const { left = 0, right = 0 } = frame?.contentDocument?.querySelector("p")?.getBoundingClientRect() ?? {};
		expect([left >= 0, right > 300, right <= 400]).toEqual([true, true, true]);
		expect(frame?.offsetHeight).toBeGreaterThan(1200);
	});

	it("answers where the focus goes when it has no text", async () => {
		const { view } = await show({ "one.xhtml": "" });
		await expect.poll(() => view.getVisiblePages().length).toBe(1);
		// With no text to focus on, the promise is still fulfilled.
		await expect(view.focusOnReadingPosition()).resolves.toBeUndefined();
	});

	it("may be a picture, which is shut off from the reader page", async () => {
		const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 300 200"><rect/></svg>`;
		const { frame, readerPublication } = await show({ "one.svg": svg }, { allowDocumentScripting: false });
		// The svg has no width or height of its own, so the size comes from its viewBox.
		expect([frame?.style.width, frame?.style.height]).toEqual(["300px", "200px"]);
		// Without "allow-same-origin" a sandboxed frame gets an origin of its own, so the picture
		// can't reach the page around it.
		expect(frame?.sandbox.value).toBe("allow-scripts");
		const location = await readerPublication.getSpine()[0]?.fetchContentLocationForEntireDocument();
		expect(location?.getPositions()).toEqual({
			start: { path: [], offset: 0 },
			end: { path: [], offset: 1 },
			sideBiasBefore: false,
		});
	});
});

describe("the size that a document declares", () => {
	it("is read again after a failure", async () => {
		const page = `<html xmlns="http://www.w3.org/1999/xhtml"><head>
			<meta name="viewport" content="width=30, height=40"/></head><body/></html>`;
		const { backing, engine, readerPublication } = await openBook(writeBook({ "one.xhtml": page }));
		close = () => engine.destroy();
		// Only the next read fails, and the book is already open by then. If the failed promise
		// were kept, the second call would be rejected as well.
		vi.spyOn(backing, "fetch").mockRejectedValueOnce(new Error("offline"));
		const [document] = readerPublication.getSpine();
		await expect(document?.fetchViewportDimensions()).rejects.toThrow("offline");
		expect(await document?.fetchViewportDimensions()).toEqual({ width: 30, height: 40 });
	});

	const head = (content: string) => `<html><head><meta name="viewport" content="${content}"/></head></html>`;
	const svg = (attributes: string) => `<svg xmlns="http://www.w3.org/2000/svg" ${attributes}/>`;

	// In a viewport, min-width=800 serves as the width, but device-width is no size, and a meta
	// element in the body doesn't count. For an svg, a width in percent makes the viewBox decide.
	// A huge viewBox is scaled down in proportion, 40000 by 30000 becoming 2000 by 1500, while the
	// same numbers given as width and height stay as they are.
	it.each([
		[head("width=1200, height=1600"), 1200, 1600],
		[head("initial-scale=1, min-width=800, height = 600"), 800, 600],
		[head("width=device-width"), null, null],
		[`<html><body><meta name="viewport" content="width=1, height=1"/></body></html>`, null, null],
		[svg(`width="600" height="800"`), 600, 800],
		[svg(`width="100%" height="800" viewBox=" 0 0  60 80 "`), 60, 80],
		[svg(`viewBox="0,0,60,80"`), null, null],
		[svg(`viewBox="0 0 40000 30000"`), 2000, 1500],
		[svg(`width="40000" height="30000"`), 40000, 30000],
	])("%s", (markup, width, height) => {
		const document = new DOMParser().parseFromString(markup, "text/xml");
		const read = markup.startsWith("<svg") ? readSvgViewport : readXhtmlViewport;
		// Where the width is null the whole answer must be null, not an object with empty sizes.
		expect(read(document)).toEqual(width && { width, height });
	});
});
