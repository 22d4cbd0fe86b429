/*
 * Checks that an annotation covers its words on screen, in the paged renderers and in the
 * scrolling one, after the text size, the page width or the content above has changed. A long
 * chapter holds one marked phrase, and a locator addresses it by its place in the markup.
 * `readPlaces` measures the words inside the frames and the marks outside them in the same
 * coordinates, and the tests poll until both agree, since layout takes time.
 */
import { afterEach, expect, it } from "vitest";
import { SingleDocumentScrollRenderer } from "../../../src/renderers/scroll/SingleDocumentScrollRenderer.ts";
import { pagedRenderers } from "../../renderers/renderers.ts";
import { openBook, openView, writeBook } from "./openBook.ts";

const marked = "words that a reader marked, and that run over more than one line of the page";
const filler = "<p>Some text that fills a page or two before and after what matters here.</p>".repeat(30);
// What the page leaves out, or splits, mustn't move the mark.
const chapter = `<script>var hidden;</script>${filler}<p>Here are <i>${marked}</i>.</p>${filler}`;
/**
 * `/4` is the body and `/64` its 32nd element: the script, 30 filler paragraphs, then the one with
 * the phrase. `/2/1` is the first text in its `<i>`. A change to the number of fillers changes the
 * 64.
 */
const locator = `https://book.test/#epubcfi(/6/2!/4/64/2/1,:0,:${marked.length})`;

/** Pages take their time on a busy machine. */
const patience = { timeout: 20_000 };

let close = () => {};
afterEach(() => close());

/**
 * Whole pixels, so that fractions don't make equal places differ.
 */
const toText = ({ x, y, width, height }: DOMRect) => [x, y, width, height].map(Math.round).join(" ");

/** The lines of the marked words, and the marks, as the reader sees them. */
function readPlaces(element: HTMLElement) {
	const lines: string[] = [];
	for (const frame of Array.from(element.querySelectorAll("iframe"))) {
		const words = frame.contentDocument?.querySelector("i");
		const { x, y } = frame.getBoundingClientRect();
		for (const rect of Array.from(words?.getClientRects() ?? [])) {
			// Rects inside a frame count from the frame's own corner, so its position is added to
			// compare them with the marks, which lie in the outer page.
			lines.push(toText(new DOMRect(rect.x + x, rect.y + y, rect.width, rect.height)));
		}
	}
	const marks = Array.from(element.querySelectorAll(".lumestra-reader-view-annotation > div"));
	return { lines, marks: marks.map((mark) => toText(mark.getBoundingClientRect())) };
}

it.each([
	...pagedRenderers,
	{ name: "scroll", create: (options?: object) => new SingleDocumentScrollRenderer(options) },
])("A mark stays on its words when their size and the page's change: $name", async ({ create }) => {
	const book = await openBook(writeBook({ "one.xhtml": chapter }), { allowDocumentScripting: false });
	const { element, view, close: closeView } = openView(book, create({ disableAnimations: true }));
	close = closeView;
	const layer = view.createAnnotationLayer("marks");
	layer.createAnnotations([locator]);
	await view.goTo(locator);
	const check = () =>
		expect
			.poll(() => {
				const { lines, marks } = readPlaces(element);
				// More than one line is required, which also keeps two empty lists from passing.
				// On a mismatch both lists are returned, so a failure shows where they were.
				return lines.length > 1 && lines.join() === marks.join() ? "on its words" : { lines, marks };
			}, patience)
			.toBe("on its words");
	await check();
	const { lines } = readPlaces(element);
	view.setOptions({ publicationStyleOptions: { fontSizeScaleFactor: 1.5 } });
	// Waits until the words have really moved; otherwise the next check could pass on the old
	// layout.
	await expect.poll(() => readPlaces(element).lines.join(), patience).not.toBe(lines.join());
	// Larger letters may push the words out of a spread, which keeps its first ones.
	await view.goTo(locator);
	await check();
	element.style.width = "300px";
	view.refresh(true);
	await check();
});

it("A mark follows its words when the chapter grows above them", async () => {
	const book = await openBook(writeBook({ "one.xhtml": chapter }), { allowDocumentScripting: false });
	const { element, view, close: closeView } = openView(book, new SingleDocumentScrollRenderer());
	close = closeView;
	view.createAnnotationLayer("marks").createAnnotations([locator]);
	await view.goTo(locator);
	// The marks have to be drawn before the chapter changes, or they might first appear in the
	// right place.
	await expect.poll(() => readPlaces(element).marks.length, patience).toBeGreaterThan(1);
	const frame = element.querySelector("iframe") as HTMLIFrameElement;
	(frame.contentDocument as Document).body.style.paddingTop = "200px";
	// The frame grows by the same 200px as the padding. Nothing tells the view about it, so the
	// marks have to follow without a refresh.
	frame.style.height = `${frame.offsetHeight + 200}px`;
	await expect.poll(() => readPlaces(element).marks, patience).toEqual(readPlaces(element).lines);
});
