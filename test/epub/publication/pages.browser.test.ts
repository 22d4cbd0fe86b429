/*
 * Cuts real chapters into pages in the browser and checks the pages against their source. Most
 * tests open a chapter, take a page context from a short-lived view and make iterators with it,
 * whose pages are then shown in frames or compared by their locations. One test goes through a
 * whole book in a view, and the last group watches the hidden frames that iterators lay out in.
 * The iterators of a chapter share one context, so cancelling it ends its use for the rest of that
 * test.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { contentRootOf } from "../../../src/epub/documents/dom/domPositions.ts";
import type { EpubReflowedRenderableDocument } from "../../../src/epub/publication/pages/EpubReflowedRenderableDocument.ts";
import type { ReflowedPageIterator } from "../../../src/epub/publication/pages/ReflowedPageIterator.ts";
import { SinglePageSwipeRenderer } from "../../../src/renderers/swipe/SinglePageSwipeRenderer.ts";
import { createPageContext, openBook, openView, writeBook } from "./openBook.ts";

const words = "the whale turned slowly under a grey and quiet sea while nobody on deck said one word".split(
	" ",
);
/**
 * Starts 7 words further for each index and wraps around the 17 words, so sentence(1) begins with
 * "and". Sentences repeat only after 17 indexes, and neighbours differ.
 */
const sentence = (index: number) =>
	words.map((_, step) => words[(index * 7 + step) % words.length]).join(" ");
/**
 * The leading number makes each paragraph unique even where the sentences repeat, so a lost or
 * doubled one shows up in a comparison of texts.
 */
const paragraphs = (count: number) =>
	Array.from(
		{ length: count },
		(_, index) => `<p>${index}: <i>${sentence(index)}</i>, ${sentence(index + 3)}.</p>`,
	);
/**
 * The script stands in the source but must not show up on a page, which tests that compare texts
 * have to allow for.
 */
const chapter = `<script>var hidden;</script><h1>One</h1>${paragraphs(30).join("\n")}<ol><li>${paragraphs(9).join("</li><li>")}</li></ol>`;

/** What is left of them gets nodes that the book doesn't have. */
const cutParts = `<table>${Array.from(
	{ length: 60 },
	(_, row) =>
		`<tr>${row % 7 ? "" : '<td rowspan="7">group</td>'}<td>${sentence(row)}</td><td>${row}</td></tr>`,
).join("")}</table><details><summary>More</summary>${paragraphs(40).join("")}</details>`;

let close = () => {};
afterEach(() => {
	close();
	close = () => {};
});

async function openChapter(body: string, options: object = {}, spine?: string) {
	const parts = writeBook({ "one.xhtml": body }, spine ? { spine } : {});
	const book = await openBook(parts, options);
	// The context comes from a view that is gone again, so the iterators made below are the test's
	// own.
	const context = await createPageContext(book);
	close = () => book.engine.destroy();
	const [readerDocument] = book.readerPublication.getSpine();
	if (!readerDocument) {
		throw new Error("empty book");
	}
	const createIterator = () => readerDocument.createRenderableDocumentPageIterator(context);
	return { ...book, context, readerDocument, createIterator };
}

/**
 * Taking the last page also ends the layout behind the iterator. The pages remain usable and are
 * returned in reading order.
 */
function takeAll(iterator: ReflowedPageIterator): EpubReflowedRenderableDocument[] {
	const pages: EpubReflowedRenderableDocument[] = [];
	for (let page = iterator.next(); page; page = iterator.next()) {
		pages.push(page);
	}
	return pages;
}

/**
 * Puts the page into the test document and waits until it is rendered, because the frame's
 * document can't be measured before. The slot stays there after the test.
 */
async function show(page: EpubReflowedRenderableDocument): Promise<Document> {
	const slot = document.body.appendChild(document.createElement("div"));
	page.renderTo(slot);
	await expect.poll(() => page.isRenderingCompleted(), { interval: 5 }).toBe(true);
	const shown = page.getIframeElement()?.contentDocument;
	if (!shown) {
		throw new Error("nothing is shown");
	}
	return shown;
}

const readText = (node: Node | null | undefined) => (node?.textContent ?? "").replace(/\s+/g, " ").trim();

describe("the pages of a chapter", () => {
	it("show each letter once and in order, without being scaled", async () => {
		const { createIterator } = await openChapter(chapter);
		const iterator = await createIterator();
		const texts: string[] = [];
		for (const page of takeAll(iterator)) {
			const shown = await show(page);
			const { scrollHeight, style } = shown.documentElement;
			// One pixel is left for rounding, as scrollHeight is a whole number.
			expect(scrollHeight).toBeLessThanOrEqual((shown.defaultView?.innerHeight ?? 0) + 1);
			expect(style.transform).toBe("");
			texts.push(readText(shown.body));
			const range = await page.getRangeContentLocation().fetchContentResolver();
			// The range belongs to the source, which still has the text of the script. Spaces are
			// dropped on both sides, since blanks between blocks may differ.
			expect(readText(shown.body).replace(/ /g, "")).toBe(
				range.getTextContent().replace(/var hidden;| /g, ""),
			);
		}
		expect(texts.length).toBeGreaterThan(5);
		expect(texts.every(Boolean)).toBe(true);
		// The expected text comes from the markup itself and not from the code under test, so an
		// error in both the pages and their ranges would still be noticed.
		const source = new DOMParser().parseFromString(chapter.replace(/<script.*?script>/, ""), "text/html");
		expect(texts.join("").replace(/ /g, "")).toBe(readText(source.body).replace(/ /g, ""));
		iterator.destroy();
	});

	it.each([
		["in a short chapter", chapter, false],
		["with split texts", chapter, true],
		["with texts split between lines", `<p style="width: min-content">${"letters. ".repeat(300)}</p>`, true],
		["in rows and details that are cut", cutParts, false],
		["far from the first page", chapter + paragraphs(300).join(""), false],
	])("are found by the characters on them %s", async (_, body, enableTextSplit) => {
		const options = { textSplitOptions: { enableTextSplit, maxTextNodeLength: 40 } };
		const { createIterator, readerDocument, readerPublication } = await openChapter(body, options);
		// No page is ever taken from this iterator. It has to find places in pages that it hasn't
		// handed out, while the pages to compare with come from a second iterator over the same
		// chapter.
		const iterator = await createIterator();
		const contentRoot = contentRootOf(await readerDocument.fetchDomDocument());
		const walker = document.createTreeWalker(contentRoot as Element, NodeFilter.SHOW_TEXT);
		const texts: Text[] = [];
		while (walker.nextNode()) {
			texts.push(walker.currentNode as Text);
		}
		const context = readerPublication.getLocatorContext();
		const contentDocument = readerDocument.getSourceContentDocument();
		const pages = takeAll(await createIterator());
		let seed = 5;
		// A fixed seed gives the same places on each run, so a failure can be repeated. The first
		// value is 5 * 48271 = 241355, cut to the limit by the remainder. The products stay far
		// below 2^53 and are therefore exact.
		const random = (limit: number) => {
			seed = (seed * 48271) % 2147483647;
			return seed % limit;
		};
		for (let count = 0; count < 200; count++) {
			const text = texts[random(texts.length)] as Text;
			// The offset is below the length, so the place stands before a character and never
			// behind the last one.
			const offset = random(text.length);
			const locator = context.createPositionLocator(contentDocument, text, offset);
			const location = await readerPublication.fetchContentLocation(locator);
			const found = iterator.getPageIteratorContentLocation(location);
			const page = pages[found.getStartPageIndex()];
			// The locator is the message of a failure and tells which place was looked for.
			expect(page?.getRangeContentLocation().contains(location), String(locator)).toBe(true);
		}
		// The start of a page must lead to that page and not to the one that ends there.
		const starts = pages.map((page) =>
			iterator.getPageIteratorContentLocation(page.getStartContentLocation()),
		);
		expect(starts.map((start) => start.getStartPageIndex())).toEqual(Array.from(pages.keys()));
		iterator.destroy();
	});

	it("keep the addresses of frames that may load them, for browsers connect before a policy stops a frame", async () => {
		const addresses = ["https://films.test/1", "https://copy-4711.test/"];
		// Allows frames from the first address only. The second one is on no list and must not be
		// kept.
		const remotePolicy = {
			policyType: "WHITELIST",
			whitelistDirectives: [{ directive: "frame-src", sources: ["films.test"] }],
		};
		const { createIterator } = await openChapter(
			addresses.map((address) => `<iframe src="${address}"></iframe>`).join(""),
			{ allowDocumentScripting: false, remoteResourcesScriptedDocumentsOptions: remotePolicy },
		);
		const page = (await createIterator()).next();
		page?.renderTo(document.body.appendChild(document.createElement("div")));
		// Reads the markup that the frame was given, not its live document, because what counts is
		// what the browser gets to see first.
		const markup = await (await fetch(page?.getIframeElement()?.src ?? "")).text();
		const kept = Array.from(
			markup.matchAll(/<iframe[^>]* data-lumestra-iframe-src="([^"]*)"/g),
			([, src]) => src,
		);
		expect(kept).toEqual(["https://films.test/1"]);
	});

	it("are filled, whatever room the chapter leaves above and below its text", async () => {
		// Without margins of their own, the paragraphs leave all the room above and below to the
		// body.
		const body = paragraphs(30).join("").replaceAll("<p>", '<p style="margin: 0">');
		const styled = `<html xmlns="http://www.w3.org/1999/xhtml"><head><title>a</title><style>body { margin: 150px 0 }</style></head><body>${body}</body></html>`;
		const { createIterator } = await openChapter(styled);
		const room: number[][] = [];
		for (const page of takeAll(await createIterator())) {
			const { body: content, defaultView } = await show(page);
			const { top, bottom } = content.getBoundingClientRect();
			// Holds the empty room above and below the content of each page.
			room.push([top, (defaultView?.innerHeight ?? 0) - bottom]);
		}
		const [first, second] = room;
		expect(room.length).toBeGreaterThan(2);
		// The margin of 150 pixels belongs to the start of the chapter. The second page starts at
		// 0, and less than half of such a margin may be left at its foot.
		expect(first?.[0]).toBeGreaterThan(50);
		expect(second?.[0]).toBe(0);
		expect(second?.[1]).toBeLessThan(70);
	});

	it.each([
		[
			"at the foot of a box",
			'<div style="height: 100vh; position: relative">',
			"position: absolute; bottom: 0",
		],
		[
			"that a flexible box moved down",
			'<div style="height: 100vh; display: flex; flex-direction: column; justify-content: space-between">',
			"",
		],
		["behind a gap for larger pages", '<div style="margin-top: 50vh">', "margin-top: 60vh"],
	])("hold a title together with the text %s", async (_, box, style) => {
		// Each box spreads the title and the publisher over much of the screen height. A cut
		// through the empty room between them would give two pages.
		const title = `${box}<h1>A title</h1><p style="${style}">A publisher</p></div>`;
		const { createIterator } = await openChapter(title);
		expect(takeAll(await createIterator())).toHaveLength(1);
	});

	it("begin and end where the neighbours do, and know their place in the layout", async () => {
		const spine = `<itemref idref="one.xhtml" properties="page-spread-right"/>`;
		const { createIterator } = await openChapter(chapter, {}, spine);
		const iterator = await createIterator();
		// Has to be read before pages are taken, as the estimate is of no use for this once the
		// iterator is finished.
		const estimate = iterator.getEstimatedNumberOfPages();
		const pages = takeAll(iterator);
		expect(estimate).toBeGreaterThan(pages.length / 2);
		expect(pages.map((page) => page.getPageIndex())).toEqual(pages.map((_, index) => index));
		// The spine fixes the side of the first page only. The pages behind it are free to follow.
		expect(pages.map((page) => page.getSpreadSlot()).slice(0, 3)).toEqual(["RIGHT", "AUTO", "AUTO"]);
		let endOffset = 0;
		for (const [index, page] of pages.entries()) {
			const place = page.getPageFragmentationContext();
			// The offsets form a chain without gaps or overlaps: the first page starts at 0, each
			// other one where its neighbour ended, and the last ends at the height of the
			// document.
			expect(place.getStartOffset()).toBe(endOffset);
			endOffset = place.getEndOffset();
			const next = pages[index + 1];
			if (next) {
				const end = page.getRangeContentLocation().collapseToEnd();
				expect(end.equals(next.getStartContentLocation())).toBe(true);
			} else {
				expect(endOffset).toBe(place.getDocumentHeight());
			}
		}
	});

	it("take a place at their break by the side that it leans to", async () => {
		const { createIterator, readerPublication } = await openChapter(chapter);
		const iterator = await createIterator();
		takeAll(iterator);
		const third = (await createIterator()) as ReflowedPageIterator;
		// Skips the pages 0 and 1, so the next one taken has the index 2.
		expect([third.skipNext(), third.skipNext()]).toEqual([true, true]);
		const start = third.next()?.getStartContentLocation();
		expect(start && iterator.getPageIteratorContentLocation(start).getStartPageIndex()).toBe(2);
		// Adds a side to the same place, so that "…:5)" would become "…:5[;s=b])". The place then
		// leans to the text before it and belongs to the page that ends there, with the index 1.
		const cfi = String(start?.getLocator()).replace(/\)$/, "[;s=b])");
		const leaning = await readerPublication.fetchContentLocation(cfi);
		expect(iterator.getPageIteratorContentLocation(leaning).getStartPageIndex()).toBe(1);
	});

	it("shrink a picture that the layout counted on", async () => {
		const svg = `data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' width='300' height='520'/%3E`;
		// The text takes some of the 600 pixels of the view, so the picture can't keep its 520
		// beside it. It has to shrink itself: no second page and no scaling of the whole page.
		const body = `<p>${sentence(1)} ${sentence(2)}</p><p><img src="${svg}" alt=""/></p>`;
		const { createIterator } = await openChapter(body);
		const pages = takeAll(await createIterator());
		const shown = await show(pages[0] as EpubReflowedRenderableDocument);
		expect(pages).toHaveLength(1);
		expect(shown.querySelector("img")?.height).toBeLessThan(520);
		expect(shown.documentElement.style.transform).toBe("");
	});
});

it("lead the reader through the book to its end and back", async () => {
	const chapters = {
		"one.xhtml": paragraphs(8).join(""),
		"two.xhtml": "<p>Middle</p>",
		"three.xhtml": paragraphs(5).join(""),
	};
	const book = await openBook(writeBook(chapters));
	const { element, view, close: closeView } = openView(book, new SinglePageSwipeRenderer());
	close = closeView;
	// The turn may be over before the page that came is there.
	const readPage = async (former?: string) => {
		let text = "";
		// Asks for two things: the view must have left the former page, and some frame must really
		// show the text that the view reports. This needs neighbouring pages with different texts.
		const isShown = async () => {
			text = (await view.getVisibleRange()?.fetchContentResolver())?.getTextContent() ?? "";
			const frames = Array.from(element.querySelectorAll("iframe"));
			return text !== former && frames.some((frame) => readText(frame.contentDocument?.body) === text.trim());
		};
		await expect.poll(isShown).toBe(true);
		return text;
	};
	await view.goToStart();
	const pages = [await readPage()];
	// The limit of 20 pages ends the loop if the view never reports its end.
	while (!view.isAtEnd() && pages.length < 20) {
		await expect.poll(() => view.canPerformNext()).toBe(true);
		await view.next();
		pages.push(await readPage(pages[pages.length - 1]));
	}
	expect(pages.length).toBeGreaterThan(3);
	expect(pages).toContain("Middle");
	// The keys are in the order of the spine, so joining the chapters without their tags gives the
	// text of the whole book.
	const texts = Object.values(chapters)
		.join("")
		.replace(/<[^>]+>/g, "");
	expect(pages.join("").replace(/ /g, "")).toBe(texts.replace(/ /g, ""));
	// Going back from the last page must give the same page as on the way forward, though it is
	// reached from its other side.
	await view.previous();
	expect(await readPage(pages[pages.length - 1])).toBe(pages[pages.length - 2]);
});

describe("a page iterator", () => {
	// Counts the hidden frames directly below the body, in which iterators lay out their chapters.
	// The tests compare it with the number at the start.
	const countHosts = () => document.querySelectorAll('body > [aria-hidden="true"] iframe').length;

	it("leaves nothing behind when it is destroyed, finished or given up", async () => {
		const { context, createIterator } = await openChapter(chapter);
		const before = countHosts();
		const iterator = await createIterator();
		expect(countHosts()).toBe(before + 1);
		const page = iterator.next();
		iterator.destroy();
		// A second call must do no harm.
		iterator.destroy();
		// Destroying the iterator reaches the page that it has already handed out, and asking for
		// more gives quiet answers instead of errors.
		expect([
			countHosts(),
			page?.getState(),
			iterator.hasNext(),
			iterator.next(),
			iterator.skipNext(),
		]).toEqual([before, "DESTROYED", false, null, false]);
		expect(() => iterator.getPageIteratorContentLocation({} as never)).toThrow("ABORTED");

		const finished = await createIterator();
		// A living iterator objects to the location itself, where a destroyed one reports that it
		// was aborted.
		expect(() => finished.getPageIteratorContentLocation({} as never)).toThrow("INCOMPATIBLE_LOCATION");
		takeAll(finished);
		// Taking the last page removes the frame without a call to destroy. The estimate is then
		// 1, whatever the number of pages was.
		expect([countHosts(), finished.getEstimatedNumberOfPages()]).toEqual([before, 1]);

		const givenUp = createIterator();
		// Cancels only once the frame exists, for an earlier end would not show whether the frame
		// is cleaned up. This comes last because the shared context stays cancelled.
		await vi.waitFor(() => expect(countHosts()).toBe(before + 1), { interval: 1 });
		context.cancel();
		await expect(givenUp).rejects.toThrow("ABORTED");
		expect(countHosts()).toBe(before);
	});

	it("has no page for an empty chapter", async () => {
		const log = vi.spyOn(console, "error").mockImplementation(() => {});
		const { createIterator, readerDocument } = await openChapter("");
		const iterator = await createIterator();
		expect(iterator.hasNext()).toBe(false);
		// Forgets what was logged while the chapter was opened, so that the one message counted
		// below comes from the lookup. An empty chapter still answers with the page index 0.
		log.mockClear();
		const found = iterator.getPageIteratorContentLocation(readerDocument.getContentLocation());
		expect([found.getStartPageIndex(), log.mock.calls.length]).toEqual([0, 1]);
		log.mockRestore();
	});
});
