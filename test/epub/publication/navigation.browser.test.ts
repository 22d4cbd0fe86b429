/*
 * Runs a book's navigation from its source markup to the answers that a reader gets. One half
 * writes EPUB 3 or EPUB 2 navigation into a small book, fetches it through the publication and
 * compares its collections as short texts. The other half resolves places in a chapter and checks
 * which entries lie before, at and behind them. The tests share one closing function, which is set
 * when a book is opened and run after the test.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import type { EpubNavigationItem } from "../../../src/epub/publication/navigation/EpubPublicationNavigation.ts";
import { openBook, writeBook } from "./openBook.ts";

/**
 * Does nothing until a book is open, so that the cleanup also works after a test that failed
 * earlier.
 */
let closeBook = () => {};
afterEach(() => {
	vi.restoreAllMocks();
	closeBook();
	// Without this reset, a following test that opens no book would destroy the former engine a
	// second time.
	closeBook = () => {};
});

/**
 * Puts the markup into a complete document of the given kind, lists it in the manifest and opens a
 * book around it. The closing function is replaced here, so a test opens one book at a time this
 * way.
 */
async function openNavigation(markup: string, type: "nav" | "ncx", chapters: Record<string, string>) {
	const item =
		type === "nav"
			? `<item id="toc" href="toc" media-type="application/xhtml+xml" properties="nav"/>`
			: `<item id="toc" href="toc" media-type="application/x-dtbncx+xml"/>`;
	const text =
		type === "nav"
			? `<html xmlns="http://www.w3.org/1999/xhtml" xmlns:epub="http://www.idpf.org/2007/ops"><body>${markup}</body></html>`
			: `<ncx xmlns="http://www.daisy.org/z3986/2005/ncx/">${markup}</ncx>`;
	const book = await openBook(
		writeBook(chapters, { manifest: item, spineAttributes: `toc="toc"`, files: { "OEBPS/toc": text } }),
	);
	closeBook = () => book.engine.destroy();
	return book.readerPublication;
}

/** Such as "1 Part > #a (2 Chapter > b.xhtml)". */
function describeItem(item: EpubNavigationItem): string {
	// An entry without a locator gets no target at all, while "elsewhere" stands for a locator
	// that has no selector.
	const target = item.getLocator() ? ` > ${item.getLocator()?.getSelectors()[0] ?? "elsewhere"}` : "";
	const children = item.getChildren().map(describeItem).join(", ");
	return `${item.getId()} ${item.getTextContent()}${target}${children && ` (${children})`}`;
}

const chapters = { "a.xhtml": "<p>a</p>", "b.xhtml": "<p>b</p>" };

describe("the navigation", () => {
	it("of EPUB 3 has a list for each kind that it knows", async () => {
		// Keeps warnings about the broken parts of this book out of the test output.
		vi.spyOn(console, "warn").mockImplementation(() => {});
		const publication = await openNavigation(
			`<nav epub:type="toc"><h1>Contents</h1><ol>
				<li><a href="a.xhtml">One  and
 two</a><ol><li><a href="b.xhtml#x">Line
break</a></li><li/></ol></li>
				<li><a href="b.xhtml" title="Picture"><img src="x"/></a></li>
				<li>Own text<ol><li><a href="http://[bad">Bad</a></li></ol></li>
				<li><span> Group </span></li></ol></nav>
			<nav epub:type="landmarks toc"><ol><li><span>no</span></li></ol></nav>
			<nav epub:type="page-list"><ol><li/></ol></nav>
			<nav epub:type="lot"><ol><li><a href="a.xhtml">T</a></li></ol></nav>`,
			"nav",
			chapters,
		);
		const navigation = await publication.fetchPublicationNavigation();
		const collections = navigation.getNavigationCollections();
		// The indexes have no gaps. The page list has nothing but an empty entry and leaves no
		// collection, so the tables follow the contents as 1.
		expect(collections.map((list) => [list.getIndex(), list.getType(), list.getTitle()])).toEqual([
			[0, "TOC", "Contents"],
			[1, "LIST_OF_TABLES", null],
		]);
		// Numbers run on through the whole document, and the empty second entry of the inner list
		// uses up the 3. Runs of blanks shrink to one space, but a single line break stays, as in
		// "Line\nbreak". A link without text takes its title, and an address that can't be parsed
		// costs the entry its target but not its place.
		expect(collections.flatMap((list) => list.getChildren().map(describeItem))).toEqual([
			"1 One and two > epubcfi(/6/2!/0) (2 Line\nbreak > epubcfi(/6/4!/0[x]))",
			"4 Picture > epubcfi(/6/4!/0)",
			"5 Own text (6 Bad)",
			"7 Group",
			"9 T > epubcfi(/6/2!/0)",
		]);
		// Compares the promises themselves, so callers share one piece of work and not just equal
		// results.
		expect(publication.fetchPublicationNavigation()).toBe(publication.fetchPublicationNavigation());
	});

	it("of EPUB 2 has points, pages and lists of its own", async () => {
		const label = (text: string) => `<navLabel><text>${text}</text></navLabel>`;
		const publication = await openNavigation(
			`<head/><navMap><navPoint>${label("One")}<content src="a.xhtml"/>
				<navPoint>${label("Two")}<content src="b.xhtml#x"/></navPoint></navPoint>
				<navPoint>${label("")}<navPoint>${label("lost")}</navPoint></navPoint>
				<navPoint>${label("Three")}</navPoint></navMap>
			<pageList><pageTarget value="7"><content src="a.xhtml"/></pageTarget><pageTarget/></pageList>
			<navList>${label("Maps")}<navTarget>${label("World")}</navTarget><navTarget>${label("Sea")}</navTarget></navList>`,
			"ncx",
			chapters,
		);
		const navigation = await publication.fetchPublicationNavigation();
		const lists = navigation.getNavigationCollections();
		// The point with the empty label is gone together with its child "lost". The first page
		// target has no label and shows its value 7 instead; the second has neither and is
		// dropped. The numbers run on from one list to the next: 4, then 5, then 6 and 7.
		expect(
			lists.map((list) => [list.getType(), list.getTitle(), ...list.getChildren().map(describeItem)]),
		).toEqual([
			["TOC", null, "1 One > epubcfi(/6/2!/0) (2 Two > epubcfi(/6/4!/0[x]))", "4 Three"],
			["PAGE_LIST", null, "5 7 > epubcfi(/6/2!/0)"],
			["CUSTOM", "Maps", "6 World", "7 Sea"],
		]);
		// The round trip through text applies the conversion to nested items too. The parent is
		// written as its number, which keeps the output free of cycles.
		expect(JSON.parse(JSON.stringify(navigation)).navigationCollections[0].children[0].children[0]).toEqual({
			children: [],
			id: 2,
			isTargetingReaderDocumentInSpine: true,
			locator: { sourceUrl: publication.getDefaultLocatorUrl(), selectors: ["epubcfi(/6/4!/0[x])"] },
			parentId: 1,
			textContent: "Two",
		});
	});

	it("is completed by the file of EPUB 2 where its page has no contents", async () => {
		const book = await openBook(
			writeBook(chapters, {
				manifest: `<item id="nav" href="nav" media-type="application/xhtml+xml" properties="nav"/>
					<item id="ncx" href="ncx" media-type="application/x-dtbncx+xml"/>`,
				files: {
					"OEBPS/nav": `<html xmlns="http://www.w3.org/1999/xhtml" xmlns:epub="http://www.idpf.org/2007/ops"><body>
						<nav><ol><li><a href="a.xhtml">Of no kind</a></li></ol></nav>
						<nav epub:type="page-list"><ol><li><a href="a.xhtml">1</a></li></ol></nav></body></html>`,
					"OEBPS/ncx": `<ncx xmlns="http://www.daisy.org/z3986/2005/ncx/"><navMap><navPoint><navLabel><text/></navLabel>
						<navPoint><navLabel>One</navLabel><content src="a.xhtml"/></navPoint></navPoint></navMap>
						<pageList><pageTarget value="2"/></pageList></ncx>`,
				},
			}),
		);
		closeBook = () => book.engine.destroy();
		const lists = (await book.readerPublication.fetchPublicationNavigation()).getNavigationCollections();
		// The page list of the EPUB 3 page wins, so the value 2 from the other file doesn't
		// appear, and only the missing contents are added behind it. The outer point has no label,
		// and its child "One" stands in its place.
		expect(
			lists.map((list) => [list.getIndex(), list.getType(), ...list.getChildren().map(describeItem)]),
		).toEqual([
			[0, "PAGE_LIST", "1 1 > epubcfi(/6/2!/0)"],
			[1, "TOC", "3 One > epubcfi(/6/2!/0)"],
		]);
	});

	it("can be asked for again after it was missing", async () => {
		vi.spyOn(console, "warn").mockImplementation(() => {});
		const { engine, readerPublication } = await openBook(writeBook(chapters));
		closeBook = () => engine.destroy();
		const first = readerPublication.fetchPublicationNavigation();
		await expect(first).rejects.toThrow("INVALID_OR_MISSING_NAV_OR_NCX_DOCUMENT");
		// A failure must not be kept like a success is: the second call has to start anew and give
		// another promise.
		const second = readerPublication.fetchPublicationNavigation();
		expect(second).not.toBe(first);
		await expect(second).rejects.toThrow();
	});
});

describe("the items at a location", () => {
	const links = [
		"a.xhtml",
		"b.xhtml",
		"b.xhtml#one",
		"b.xhtml#two",
		"b.xhtml#gone",
		"b.xhtml#three",
		"c.xhtml",
	];
	// Names each link by what tells it apart: "b.xhtml#one" becomes "one" and "b.xhtml" becomes
	// "b".
	const toc = `<nav epub:type="toc"><ol>${links.map((href) => `<li><a href="${href}">${href.replace(/b.xhtml#|.xhtml/g, "")}</a></li>`).join("")}</ol></nav>`;
	// Elements have even steps in a CFI, so the headings are /2, /6 and /12 below the body, and
	// the last paragraph is /14. No element has the id "gone".
	const body = `<h1 id="one">One</h1><p>text</p><h2 id="two">Two</h2><p>text</p><p>text</p><h2 id="three">Three</h2><p>text</p>`;

	// The expected texts list the entries before, in and behind the place. Two letters into the
	// first paragraph, nothing begins at the point itself, which gives "one |  | two". The greedy
	// search also takes the entry whose part the place stands in, so "one" moves to the middle and
	// "b" comes before it.
	it.each([
		// A point at the very start stands before the first letter, so behind the start of the heading around it.
		["/6/4!/4", false, "a | b | one"],
		["/6/4!/4/4/1:2", false, "one |  | two"],
		["/6/4!/4/4/1:2", true, "b | one | two"],
		["/6/4!/4/6", false, "one | two | gone"],
		["/6/4!/4/6", true, "one | two | gone"],
		["/6/4!/4,/4/1:2,/8/1:1", false, "one | two | gone"],
		["/6/4!/4,/4/1:2,/8/1:1", true, "b | one, two | gone"],
		["/6/4!/4,/4/1:2,/14/1:1", false, "one | two, gone, three | c"],
		["/6/4!/4,/2,/14/1:4", true, "a | b, one, two, gone, three | c"],
		["/6/4!/4/14/1:4", true, "gone | three | c"],
		["/6/8!/4", true, "three | c | "],
	])("%s (greedy: %s) are %s", async (path, greedy, expected) => {
		// The order of these keys is the order of the spine, so the chapters are /6/2 to /6/8. The
		// last one has no entry of its own, and a greedy search there finds "c".
		const publication = await openNavigation(toc, "nav", {
			"a.xhtml": "<p>a</p>",
			"b.xhtml": body,
			"c.xhtml": "<p>c</p>",
			"d.xhtml": "<p>d</p>",
		});
		const location = await publication.fetchContentLocation(`#epubcfi(${path})`);
		const references = await location.fetchNavigationItemReferences({ greedy, collectionTypes: ["TOC"] });
		const lists = [references.getItemsBefore(), references.getItemsInRange(), references.getItemsAfter()];
		const names = lists.map((list) =>
			list.map((item) => item.getNavigationItem().getTextContent()).join(", "),
		);
		expect(names.join(" | ")).toBe(expected);
		// A kind that the book lacks gives three empty lists, not an error.
		const none = await location.fetchNavigationItemReferences({ collectionTypes: ["LANDMARKS"] });
		expect(none.toJSON()).toEqual({ itemsAfter: [], itemsBefore: [], itemsInRange: [] });
	});
});
