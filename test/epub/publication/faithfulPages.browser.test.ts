/*
 * Shows one chapter full of awkward markup and measures how it comes out, both cut into pages and
 * scrolled. openChapter opens it with larger text and a palette of its own; readPages then turns
 * page after page and notes the place and style of what has an id. The tests compare these notes,
 * so they hold after the pages have gone. Shorter chapters are made by replacing the body of the
 * big one, which keeps its styles.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { ReaderView } from "../../../src/engine/view/ReaderView.ts";
import type { IRenderer } from "../../../src/engine/view/rendererTypes.ts";
import { SingleDocumentScrollRenderer } from "../../../src/renderers/scroll/SingleDocumentScrollRenderer.ts";
import { SinglePageSwipeRenderer } from "../../../src/renderers/swipe/SinglePageSwipeRenderer.ts";
import { openBook, openView, writeBook } from "./openBook.ts";

/**
 * A picture of exactly the given size that needs no file. The angle brackets are escaped because
 * the URL stands in attributes of XML, where a bare "<" would end the parsing.
 */
const drawing = (width: number, height: number) =>
	`data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' width='${width}' height='${height}'/%3E`;
const row = (cells: string) => `<tr>${cells}</tr>`;

/** One of each thing that books hold and that is easily shown wrong. */
const chapter = `<?xml-stylesheet type="text/css" href="linked.css"?><html xmlns="http://www.w3.org/1999/xhtml" xmlns:epub="http://www.idpf.org/2007/ops">
<head><title>Faithful</title><style>
	:root { --ink: #111; --paper: #fdfdfd; --size: 20px }
	body { margin: 0 15em 0 0; font: 16px/20px serif; background: var(--paper) }
	#ink { color: var(--ink); font-size: var(--size) } #modern { color: oklch(20% 0.1 200) }
	td { padding: 2px } .wide td { min-width: 220px } .wide tr { height: 60px }
	p, h2 { margin: 1px }
</style></head><body>
	<p><span id="ink">Ink</span> and <span id="modern">modern ink</span></p>
	<h2 id="heading"><span style="display: block; width: 362px">A heading a little too wide</span></h2>
	<p>A sentence with <img id="icon" alt="" src="${drawing(25, 24)}" style="width: 12px; height: 12px"/> an icon.</p>
	<img id="picture" alt="" src="${drawing(800, 400)}" width="800" height="400"/>
	<p><form><label id="label">Who reads forms</label></form> <x-note id="note">reads notes</x-note></p>
	<s:svg xmlns:s="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" width="60" height="30"
		><s:image id="image" href="${drawing(30, 30)}" xlink:href="${drawing(30, 30)}" width="30" height="30"/></s:svg>
	<svg xmlns="http://www.w3.org/2000/svg" width="60" height="30"><text id="letters" x="30" y="20" fill="#000">a</text></svg>
	<details id="details" name="one"><summary id="summary">More</summary><p id="more">${"What is behind it<br/>".repeat(6)}</p></details>
	<details name="one" style="display: none"></details>
	<table id="columns"><colgroup><col/><col/></colgroup>${row("<td>One</td><td>Two</td>").repeat(40)}</table>
	<table id="wide" class="wide">${row("<td>a</td><td>b</td><td>c</td><td>d</td>").repeat(4)}</table>
	<p id="end">The end</p>
</body></html>`;

beforeEach(() => {
	for (const level of ["info", "warn", "error"] as const) {
		vi.spyOn(console, level).mockImplementation(() => {});
	}
});
let close = () => {};
afterEach(() => {
	close();
	close = () => {};
	vi.restoreAllMocks();
});

/**
 * Text is scaled by 1.5 and the palette has different colours for light and dark, so the tests can
 * tell from a measured size or colour which setting was used. The linked sheet is a file of the
 * book and reaches the chapter only through its processing instruction.
 */
async function openChapter(renderer: IRenderer, markup = chapter) {
	const files = { "OEBPS/linked.css": "#end { font-weight: 900 }" };
	const manifest = '<item id="css" href="linked.css" media-type="text/css"/>';
	const book = await openBook(writeBook({ "1.xhtml": markup }, { files, manifest }));
	const shown = openView(book, renderer, {
		publicationStyleOptions: {
			fontSizeScaleFactor: 1.5,
			palette: {
				accent: "#00f",
				backgroundDark: "#222",
				backgroundLight: "#111",
				foregroundDark: "#ddd",
				foregroundLight: "#eee",
			},
		},
	});
	// Set before the first page is shown, so that a failure while rendering doesn't leave the view
	// open.
	close = shown.close;
	await shown.view.goToStart();
	return shown;
}

/**
 * What was measured while its page was shown. The values are copied at once, since styles and
 * boxes can't be read reliably after the page has been turned.
 */
interface Shown {
	/** Counted from 0; a scrolled chapter is a single one. */
	page: number;
	element: Element;
	rect: DOMRect;
	color: string;
	fontSize: string;
	fontWeight: string;
	/** The picture doesn't fill a box of other proportions. */
	isFitted: boolean;
}

/**
 * Pages prepared out of sight count as well, so that measuring and turning don't meet a layout
 * that is still going on.
 */
const isAtRest = (view: ReaderView) =>
	!view.isVisibleContentRendering() && !view.isOffscreenContentRendering();

/** Turns all pages. Answers the texts of them, and what has an id. */
async function readPages({ element, view }: Awaited<ReturnType<typeof openChapter>>) {
	const texts: string[] = [];
	const shown = new Map<string, Shown>();
	for (let hasMore = true; hasMore; ) {
		await vi.waitUntil(() => isAtRest(view), 10_000);
		// Looked up anew after each turn, as another frame may be the one in view.
		const pageDocument = findShownDocument(element);
		const page = texts.length;
		texts.push((pageDocument.body.textContent ?? "").replace(/\s+/g, " ").trim());
		// A page must not be fitted by scaling the whole document, which would falsify the sizes
		// measured below.
		expect(pageDocument.documentElement.style.transform).toBe("");
		for (const item of pageDocument.querySelectorAll("[id]")) {
			const { color, fill, fontSize, fontWeight, objectFit } = getComputedStyle(item);
			// Text in an svg is painted with its fill, and its color says nothing about what is
			// seen.
			const ink = item.localName === "text" ? fill : color;
			// An id that occurs on several pages keeps its last place, as later entries replace
			// earlier ones. For a table that is cut, this is its lower end.
			shown.set(item.id, {
				page,
				element: item,
				rect: item.getBoundingClientRect(),
				color: ink,
				fontSize,
				fontWeight,
				isFitted: objectFit === "contain",
			});
		}
		// There is no next page when the call is rejected, and this ends the loop.
		hasMore = await view.next().then(
			() => true,
			() => false,
		);
	}
	const get = (id: string): Shown => {
		const item = shown.get(id);
		if (!item) {
			throw new Error(`"${id}" is not shown`);
		}
		return item;
	};
	return { texts, get };
}

/**
 * There may be several frames, some of them beside the visible area. The one in view has a width
 * and lies wholly between the left and right edges of the element.
 */
function findShownDocument(element: HTMLElement): Document {
	const { left, right } = element.getBoundingClientRect();
	const frame = Array.from(element.querySelectorAll("iframe")).find((candidate) => {
		const box = candidate.getBoundingClientRect();
		return box.width > 0 && box.left >= left && box.right <= right;
	});
	if (!frame?.contentDocument) {
		throw new Error("nothing is shown");
	}
	return frame.contentDocument;
}

describe.each<[string, () => IRenderer]>([
	["cut into pages", () => new SinglePageSwipeRenderer({ disableAnimations: true })],
	["scrolled", () => new SingleDocumentScrollRenderer()],
])("a chapter that is %s", (_, createRenderer) => {
	// The bare br makes the second chapter invalid as XML, so it has to be read as HTML and must
	// still look the same.
	it.each([
		["well-formed", chapter],
		["read as HTML", chapter.replace("The end", "The<br>end")],
	])("shows what the book means (%s)", async (_form, markup) => {
		const { texts, get } = await readPages(await openChapter(createRenderer(), markup));
		// An empty text would be a blank page.
		expect(texts).not.toContain("");
		expect(texts.join(" ")).toContain("Who reads forms reads notes");
		// Pictures
		const icon = get("icon").rect;
		const { rect: picture, isFitted } = get("picture");
		// The icon is drawn at 25 by 24 pixels but styled to 12, and the style has to hold
		// although the text around it grows.
		expect(icon.width).toBeCloseTo(12, 0);
		expect(picture.width).toBeGreaterThan(300);
		// Here and there it gives up a little height for the page.
		expect(isFitted ? 2 : picture.width / picture.height).toBeCloseTo(2, 1);
		// The element has a prefix and carries both kinds of link. Only xlink:href may be left,
		// with its value unchanged.
		const image = get("image");
		expect(image.rect.width).toBe(30);
		expect(image.element.getAttribute("xlink:href")).toBe(drawing(30, 30));
		expect(image.element.getAttribute("href")).toBeNull();
		// Room
		expect(get("heading").rect.width).toBeGreaterThan(300);
		const [wide, end] = [get("wide"), get("end")];
		// Four cells of at least 220 pixels need more than 880, so the table must be made narrower
		// to fit.
		expect(wide.rect.right).toBeLessThan(400);
		expect(end.page).toBe(wide.page);
		// A table that is only drawn smaller would still take up its old height and leave a gap
		// above the text that follows.
		expect(end.rect.top - wide.rect.bottom).toBeLessThan(5);
		// Colours and sizes
		expect(["ink", "modern", "letters"].map((id) => get(id).color)).toEqual(
			Array.from({ length: 3 }, () => "rgb(221, 221, 221)"),
		);
		// The size comes from a custom property, 20 pixels times 1.5.
		expect(get("ink").fontSize).toBe("30px");
		// This weight is set in linked.css alone, so it shows that the sheet was found.
		expect(end.fontWeight).toBe("900");
	});
});

it("a table that is scaled fills its pages, and the text goes on below it", async () => {
	// Forty rows of 60 pixels are 2400 high before scaling. The pages must be cut by the scaled
	// height, or they would be left half empty.
	const rows = row("<td>a</td><td>b</td><td>c</td><td>d</td>").repeat(40);
	const markup = chapter.replace(
		/<body>.*<\/body>/s,
		`<body><table id="wide" class="wide">${rows}</table><p id="end">End</p></body>`,
	);
	const { texts, get } = await readPages(
		await openChapter(new SinglePageSwipeRenderer({ disableAnimations: true }), markup),
	);
	// The rows hold 160 letters in all, so with more than 60 characters on both pages neither is
	// nearly blank.
	expect(texts.map((text) => text.length > 60)).toEqual([true, true]);
	expect(Math.abs(get("end").rect.top - get("wide").rect.bottom)).toBeLessThan(5);
});

it("an anchor goes to the page of the heading that it names", async () => {
	// Without care the empty anchor would stay at the end of the first page, in front of the
	// break. It has only a name, but is looked up by id, so the shown document must have given it
	// one.
	const markup = chapter.replace(
		/<body>.*<\/body>/s,
		`<body><p>Text</p> <a name="anchor"></a> <h2 id="second" style="page-break-before: always">Second</h2></body>`,
	);
	const { get } = await readPages(
		await openChapter(new SinglePageSwipeRenderer({ disableAnimations: true }), markup),
	);
	expect([get("anchor").page, get("second").page]).toEqual([1, 1]);
});

it("lines that a PDF had in their places flow", async () => {
	// In their old places the 60 lines would span 1800 pixels and overlap once the text is larger.
	const lines = Array.from(
		{ length: 60 },
		(_, line) => `<p style="position:absolute;top:${line * 30}px;white-space:nowrap">Line ${line}</p>`,
	);
	const markup = chapter.replace(/<body>.*<\/body>/s, `<body>${lines.join("")}</body>`);
	const { texts } = await readPages(
		await openChapter(new SinglePageSwipeRenderer({ disableAnimations: true }), markup),
	);
	expect(texts.length).toBeLessThan(6);
	// No line may be lost at a page break or shown on two pages.
	expect(texts.join("").match(/Line/g)).toHaveLength(60);
});

it("what negative margins or initials without a height lift stays below the top of its page", async () => {
	// The span is used twice, the second time under another id, because readPages keeps one entry
	// for each id.
	const initial = `<span id="third" style="font-size: 60px; line-height: 0">W</span>`;
	const markup = chapter.replace(
		/<body>.*<\/body>/s,
		`<body><h2 id="first">First</h2><p>Text</p><h2 id="second" style="page-break-before: always">Second</h2>
		<p style="page-break-before: always">${initial}hen</p>
		<p style="page-break-before: always">“${initial.replace("third", "fourth")}hen</p>
		<p class="raised" style="page-break-before: always">“When <i id="fifth">the</i></p></body>`,
	);
	// The usual margins are replaced by one of -60 pixels, which would pull a heading above the
	// top of its page. The last paragraph gets its initial from ::first-letter, where there is no
	// element to measure, so the word beside it is measured instead.
	const { get } = await readPages(
		await openChapter(
			new SinglePageSwipeRenderer({ disableAnimations: true }),
			markup.replace(
				"p, h2 { margin: 1px }",
				"h2 { margin: -60px 0 0 } .raised::first-letter { font-size: 60px; line-height: 0 }",
			),
		),
	);
	// Above a letter, its box is empty.
	const places = ["first", "second", "third", "fourth"].map((id) => [get(id).page, get(id).rect.top > -10]);
	// Each of them starts a page of its own, so there is nothing above that could hold it down.
	expect(places).toEqual([
		[0, true],
		[1, true],
		[2, true],
		[3, true],
	]);
	// Text that stands beside an initial of three lines.
	expect(get("fifth").rect.bottom).toBeGreaterThan(40);
});

it("details stay open on pages, and a scrolled chapter grows when they are opened", async () => {
	const paged = await openChapter(new SinglePageSwipeRenderer({ disableAnimations: true }));
	const { get } = await readPages(paged);
	// Closed details give their content no height. The chapter has a second, hidden one of the
	// same name, and browsers that group details by name keep only one of a group open, so this
	// one must not be shut by the other.
	expect(get("more").rect.height).toBeGreaterThan(0);
	// The next openChapter replaces close, so the paged view is closed here.
	close();

	const { element, view } = await openChapter(new SingleDocumentScrollRenderer());
	await vi.waitUntil(() => isAtRest(view), 10_000);
	const scrolled = findShownDocument(element);
	const frame = scrolled.defaultView?.frameElement as HTMLElement;
	const height = frame.offsetHeight;
	// Clicking the summary is what a reader would do, so the frame has to notice the change by
	// itself.
	scrolled.querySelector("summary")?.click();
	await vi.waitUntil(() => frame.offsetHeight > height);
	const end = scrolled.querySelector("#end")?.getBoundingClientRect();
	expect(end?.bottom).toBeLessThanOrEqual(frame.offsetHeight);
	// The end of the text now lies below the old height and still within the new one: it was
	// pushed down and isn't cut off.
	expect(end?.bottom).toBeGreaterThan(height);
});
