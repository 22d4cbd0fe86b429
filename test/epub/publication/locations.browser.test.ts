/// <reference types="vite/client" />
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { URL } from "../../../src/core/url/URL.ts";
import { contentRootOf, domPositionFromPoint } from "../../../src/epub/documents/dom/domPositions.ts";
import type { EpubReaderPublication } from "../../../src/epub/publication/EpubReaderPublication.ts";
import { EpubContentLocation } from "../../../src/epub/publication/locations/EpubContentLocation.ts";
import { openArchive, openBook, writeBook } from "./openBook.ts";

/**
 * The glob is resolved by Vite at build time and yields a map from path to URL. Without the sample
 * book the map is empty, which the last test takes as its sign to be skipped.
 */
const books = import.meta.glob<string>("../../../samples/books/georgia-cfi.epub", {
	query: "?url",
	import: "default",
	eager: true,
});

/**
 * Emptied in place before a test starts, so that a count of its entries speaks of that test alone.
 */
const logged: string[] = [];
beforeEach(() => {
	logged.length = 0;
	for (const level of ["info", "warn", "error"] as const) {
		// The first argument of a console call is kept, as a string. `void` drops the number that
		// `push` returns.
		vi.spyOn(console, level).mockImplementation((value) => void logged.push(String(value)));
	}
});

/**
 * Starts out as a no-op, so that the hook below can call it even if a test opened nothing. It is
 * set back after use, or the same engine would be destroyed a second time after the next test.
 */
let closeBook = () => {};
afterEach(() => {
	vi.restoreAllMocks();
	closeBook();
	closeBook = () => {};
});

/**
 * Remembers a single engine to destroy. A test that needs a second book opens it by other means
 * and cleans it up itself, since a second call here would overwrite `closeBook`.
 */
async function open(chapters: Record<string, string>): Promise<EpubReaderPublication> {
	const { engine, readerPublication } = await openBook(writeBook(chapters));
	closeBook = () => engine.destroy();
	return readerPublication;
}

const cfi = (path: string) => `#epubcfi(${path})`;

describe("the order of locations", () => {
	// A letter's index is the number of its point. The four paths with two offsets make eight
	// points, 0 to 7, already in reading order: "/6/2!/4/2/2/1:1", for example, is point 3, the
	// "d" inside the `<i>`.
	const letters = "abcdefgh";
	/** Each letter of both chapters is a point; "abcd" and "efgh" stand in different depths. */
	const places = ["/6/2!/4/2/1", "/6/2!/4/2/2/1", "/6/4!/4/1", "/6/4!/4/2/1"].flatMap((path) =>
		[0, 1].map((offset) => `${path}:${offset}`),
	);

	it("is that of the text", async () => {
		const publication = await open({ "a.xhtml": "<p>ab<i>cd</i></p>", "b.xhtml": "ef<p>gh</p>" });
		const points = await Promise.all(places.map((place) => publication.fetchContentLocation(cfi(place))));
		// Pairs each point with itself, as a collapsed location, and with the points behind it, as
		// ranges. `from` and `to` keep the point numbers, from which the expected answers are
		// worked out without asking the locations.
		const locations = points.flatMap((start, from) => [
			{ from, to: from, location: start },
			...points.slice(from + 1).map((end, index) => ({
				from,
				to: from + index + 1,
				location: start.createRangeTo(end),
			})),
		]);
		// 8 points and 7 + 6 + ... + 1 = 28 ranges.
		expect(locations).toHaveLength(36);
		for (const a of locations) {
			for (const b of locations) {
				const [aRange, bRange] = [a.to > a.from, b.to > b.from];
				// A range doesn't include its end. The range from 0 to 2 is therefore before the
				// point 2, as 2 <= 2, whereas a point is not before itself. `isAfter` mirrors this
				// with the end of `b`.
				const isBefore = aRange ? a.to <= b.from : a.from < b.from;
				const isAfter = bRange ? a.from >= b.to : a.from > b.from;
				// A range contains its start but not its end point: 0 to 2 holds the points 0 and
				// 1, and also the range 0 to 2 itself, as two equal ends are fine. A point
				// contains nothing but the same point.
				const contains = aRange
					? a.from <= b.from && (bRange ? a.to >= b.to : a.to > b.from)
					: !bRange && a.from === b.from;
				const message = `${letters.slice(a.from, a.to + 1)} ${letters.slice(b.from, b.to + 1)}`;
				expect([a.location.isBefore(b.location), a.location.isAfter(b.location)], message).toEqual([
					isBefore,
					isAfter,
				]);
				// Exactly one of before, after and intersecting holds for two locations of one
				// publication.
				expect(a.location.intersects(b.location), message).toBe(!isBefore && !isAfter);
				expect(a.location.contains(b.location), message).toBe(contains);
				expect(a.location.equals(b.location), message).toBe(a.from === b.from && a.to === b.to);
			}
		}
	});

	// The body starts with a space, so "/4,/1:0" lies in that text while "/0" stands in front of
	// it. Their DOM positions differ, yet they have to compare as equal.
	it("takes the start of a document and that of its first text for one place", async () => {
		const publication = await open({ "a.xhtml": " <p>ab</p>" });
		const page = await publication.fetchContentLocation(cfi("/6/2!/4,/1:0,/2"));
		const start = await publication.fetchContentLocation(cfi("/6/2!/0"));
		expect([page.contains(start), start.isBefore(page), page.collapseToStart().equals(start)]).toEqual([
			true,
			false,
			true,
		]);
	});

	it("is none between publications, and ranges need it", async () => {
		const publication = await open({ "a.xhtml": "<p>a</p>", "b.xhtml": "<p>b</p>", "c.xhtml": "<p>c</p>" });
		const [a, b] = publication.getSpine().map((document) => document.getContentLocation());
		// Opened without `open`, so that `closeBook` still belongs to the first book.
		const other = (await openBook(writeBook({ "a.xhtml": "<p>a</p>" }))).readerPublication;
		const foreign = other.getSpine()[0]?.getContentLocation();
		other.destroy();
		if (!a || !b || !foreign) {
			throw new Error("no documents");
		}
		// Both are the start of a first chapter with the same content, but the publication counts
		// too. With all three answers false, "not before and not intersecting" must not be read as
		// "after".
		expect([a.equals(foreign), a.intersects(foreign), a.isBefore(foreign)]).toEqual([false, false, false]);
		expect(() => a.createRangeTo(foreign)).toThrow("INCOMPATIBLE_LOCATION");
		expect(() => b.createRangeTo(a)).toThrow(
			"endLocation is before startLocation, selector for startLocation: epubcfi(/6/4!/0) endLocation: epubcfi(/6/2!/0)",
		);
		// Put together by hand from the documents, positions and publication of `b` with a locator
		// for another source URL. It passes as a location of this publication, so that the
		// comparison of the URLs is what rejects it.
		const elsewhere = new EpubContentLocation(
			publication.getLocatorFactory().parse(`http://x/${cfi("/6/4!/4")}`).locator ?? b.getLocator(),
			b.getReaderDocuments(),
			publication,
			b.getPositions(),
		);
		expect(() => a.createRangeTo(elsewhere)).toThrow(
			"INCOMPATIBLE_END_LOCATION :: INVALID_URL, startLocator and endLocator have different sourceUrls.",
		);
	});
});

describe("the text of a location", () => {
	// Holds what text extraction can stumble over: a double space, a script, paragraphs with and
	// without white space between them, and a letter of two UTF-16 units.
	const body = `<p>one  two</p><script>no</script><p>three <b>four</b></p>\n <p>five \u{1f40b}six</p>`;
	// White space is collapsed and the script left out, but nothing is put between adjacent
	// paragraphs: "one twothree ". In the first case the range cuts the double space in half, so
	// both the text and what precedes it keep a space. The lengths are UTF-16 units: "five " is 5,
	// the whale 2 and "s" 1, which makes 8.
	const cases: [path: string, text: string, before: string, after: string][] = [
		["/6/2!/4/2,/1:4,/1:8", " two", "one ", "three fo"],
		["/6/2!/4,/2,/6/1:6", "one twothree ", "", "four fiv"],
		["/6/2!/4/6/2/1:2", "", "three fo", "ur five "],
		["/6/2!/4/8/1:0", "", "ee four ", "five \u{1f40b}s"],
		["/6/2!/4/8/1:7", "", " five \u{1f40b}", "six"],
		["/6/2!/4/0", "", "", "one twot"],
	];

	it.each(cases)("%s is %j between %j and %j", async (path, text, before, after) => {
		const publication = await open({ "a.xhtml": body });
		const resolver = await (await publication.fetchContentLocation(cfi(path))).fetchContentResolver();
		expect([
			resolver.getTextContent(),
			resolver.getTextContentBefore(8),
			resolver.getTextContentAfter(8),
			resolver.getTextContentBefore(0) + resolver.getTextContentAfter(0),
		]).toEqual([text, before, after, ""]);
	});

	// Six units would be "five " and the first half of the whale, so the result is one unit
	// shorter than asked for.
	it("never ends in half a character", async () => {
		const publication = await open({ "a.xhtml": body });
		const location = await publication.fetchContentLocation(cfi("/6/2!/4/8/1:0"));
		expect((await location.fetchContentResolver()).getTextContentAfter(6)).toBe("five ");
	});
});

describe("a CFI", () => {
	// The steps "/4/2" lead to the first paragraph, but the id belongs to the second. The id wins,
	// and the new locator has the steps "/4/4".
	it("is handed back corrected when its steps were wrong and its id right", async () => {
		const publication = await open({ "a.xhtml": `<p>a</p><p id="here">b</p>` });
		const unresolved = await publication.fetchUnresolvedContentLocation(cfi("/6/2!/4/2[here]/1:1"));
		const location = await unresolved.resolve();
		// Both calls return the very same promise, so a resolved location is worked out once.
		expect(unresolved.resolve()).toBe(unresolved.resolve());
		expect(String(location.getLocator().getSelectors()[0])).toBe("epubcfi(/6/2!/4/4[here]/1:1)");
		// The path holds child indexes counted from the body, starting at 0: the second paragraph,
		// then its text.
		expect(location.getPositions()).toEqual({
			start: { path: [1, 0], offset: 1 },
			end: undefined,
			sideBiasBefore: false,
		});
		expect(await unresolved.equals(location)).toBe(true);
		expect(logged).toEqual([]);
		const text = publication.getLocatorFactory().parse("http://x/#:~:text=b").locator;
		expect(text && (await unresolved.equals(text))).toBe(false);
		expect(logged).toHaveLength(1);
	});

	// A success is kept, but a failure must not be, or a file lost once would make the location
	// useless for good.
	it("is followed again when one of its documents couldn't be had", async () => {
		const publication = await open({ "a.xhtml": "<p>one</p>", "b.xhtml": "<p>two</p>" });
		const unresolved = await publication.fetchUnresolvedContentLocation(cfi("/6,/2!/4/2/1:1,/4!/4/2/1:2"));
		const lastDocument = publication.getSpine()[1];
		if (lastDocument) {
			// Fails a single time; later calls reach the real method again.
			vi.spyOn(lastDocument, "fetchDomDocument").mockRejectedValueOnce("lost");
		}
		await expect(unresolved.resolve()).rejects.toBe("lost");
		expect((await unresolved.resolve()).getPositions()).toMatchObject({
			start: { path: [0, 0], offset: 1 },
			end: { path: [0, 0], offset: 2 },
		});
	});

	// "/6" after the common "/6" is the third spine item, which is not entered. The range hence
	// ends behind the two children of the second body, the paragraph and the line break, at offset
	// 2.
	it("that ends at a spine item takes in all documents before it", async () => {
		const publication = await open({ "a.xhtml": "<p>a</p>", "b.xhtml": "<p>b</p>\n", "c.xhtml": "<p>c</p>" });
		const range = await publication.fetchContentLocation(cfi("/6,/2!/4/2/1:1,/6"));
		expect(range.getReaderDocuments().map((document) => document.getIndexInSpine())).toEqual([0, 1]);
		expect(range.getPositions().end).toEqual({ path: [], offset: 2 });
	});

	it("leads to elements by their ids alone, whatever letters they have", async () => {
		const publication = await open({ "a.xhtml": `<p>a</p><p id="süd 1">b</p>` });
		const context = publication.getLocatorContext();
		const url = publication.getSpine()[0]?.getSourceContentDocument().getContentUrl();
		// The position is the one in front of the element: the second paragraph is child 1 of the
		// body. An empty hash leads to the start of the document.
		const find = async (hash: string) => {
			const locator = context.createLocatorForUrl(new URL(hash, url));
			return locator && (await publication.fetchContentLocation(locator)).getPositions().start;
		};
		expect(await find("#süd 1")).toEqual({ path: [], offset: 1 });
		expect(await find("#")).toEqual({ path: [], offset: 0 });
		expect(String(context.createLocatorForUrl(new URL("https://other.test/x")))).toBe("https://other.test/x");
		expect(context.createLocatorForUrl(new URL("intent://other.test/x"))).toBeNull();
	});

	it.skipIf(Object.keys(books).length === 0)("comes back to the place it was made for", async () => {
		const { readerPublication, close } = await openArchive(Object.values(books)[0] ?? "");
		closeBook = close;
		const context = readerPublication.getLocatorContext();
		const [readerDocument] = readerPublication.getSpine().slice(-1);
		const root = readerDocument && contentRootOf(await readerDocument.fetchDomDocument());
		if (!readerDocument || !root) {
			throw new Error("no document");
		}
		// The root itself is not among the nodes, as the walker starts there and moves on.
		const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT);
		const nodes: Node[] = [];
		while (walker.nextNode()) {
			nodes.push(walker.currentNode);
		}
		// A fixed seed makes the same 200 ranges in each run, so a failure can be repeated. The
		// products stay far below 2^53 and are exact.
		let seed = 3;
		const setPoint = (range: Range, edge: "Start" | "End") => {
			seed = (seed * 48271) % 2147483647;
			const node = nodes[seed % nodes.length] ?? root;
			if (node instanceof Text) {
				range[`set${edge}`](node, seed % node.length);
			} else {
				range[`set${edge}Before`](node);
			}
		};
		const contentDocument = readerDocument.getSourceContentDocument();
		for (let count = 0; count < 200; count++) {
			const range = new Range();
			setPoint(range, "Start");
			// If this end lies before the start, the DOM moves the start there as well. The range
			// is then collapsed, and its location has no end.
			setPoint(range, "End");
			// Turned into a string so that the locator is parsed anew, as if it had been stored.
			// It also labels a failed expectation.
			const locator = String(context.createDomRangeLocator(contentDocument, range));
			const { start, end } = (await readerPublication.fetchContentLocation(locator)).getPositions();
			expect(start, locator).toEqual(domPositionFromPoint(range.startContainer, range.startOffset));
			const expectedEnd = range.collapsed
				? undefined
				: domPositionFromPoint(range.endContainer, range.endOffset);
			expect(end, locator).toEqual(expectedEnd);
		}
	});
});
