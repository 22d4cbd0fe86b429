/*
 * Writes tiny books from markup, opens them and compares the blocks, their layout on the page and
 * their locations with expected values. Trees and layouts are first written out as short strings,
 * so that a case is one line of markup and one line of result. Block ids count from 0 in document
 * order, and many expectations rest on that. The opened book is held in closeBook, which runs
 * after each test; a test that opens a second book has to close the first one itself.
 */
import { afterEach, describe, expect, it } from "vitest";
import type { EpubContentBlock } from "../../../../src/epub/publication/blocks/EpubContentBlock.ts";
import type { EpubReaderDocument } from "../../../../src/epub/publication/documents/EpubReaderDocument.ts";
import { SingleDocumentScrollRenderer } from "../../../../src/renderers/scroll/SingleDocumentScrollRenderer.ts";
import { openBook, openView, writeBook } from "../openBook.ts";

let closeBook = () => {};
afterEach(() => {
	closeBook();
	closeBook = () => {};
});

/**
 * Opens a book whose only chapter is the given body and answers that chapter. It replaces
 * closeBook, so an earlier book that is still open would no longer be closed after the test.
 */
async function open(body: string, metadata = ""): Promise<EpubReaderDocument> {
	const { engine, readerPublication } = await openBook(writeBook({ "a.xhtml": body }, { metadata }));
	closeBook = () => engine.destroy();
	const [readerDocument] = readerPublication.getSpine();
	if (!readerDocument) {
		throw new Error("no document");
	}
	return readerDocument;
}

async function openTree(body: string) {
	return (await open(body)).fetchContentBlockTree();
}

/** Such as "PARAGRAPH(abc) SECTION[IMAGE]". */
function write(blocks: readonly EpubContentBlock[]): string {
	return blocks
		.map((block) => {
			// Empty text and missing children leave no brackets: an image is just "IMAGE", while a
			// list item with the text b is "LIST_ITEM[TEXT(b)]".
			const text = block.getTextContent();
			const children = write(block.getChildren());
			return `${block.getBlockType()}${text && `(${text})`}${children && `[${children}]`}`;
		})
		.join(" ");
}

describe("the blocks of a document", () => {
	// Blank paragraphs vanish, and a plain div gives way to its children, while one with an id
	// stays as GENERIC. Inside a paragraph an id splits nothing, but a language does. When a
	// paragraph is split, only its first piece is a PARAGRAPH and the later ones are TEXT, as in
	// "PARAGRAPH(one) IMAGE TEXT(two)".
	it.each([
		["<p> </p>\n<p>one <em>two</em> three</p>", "PARAGRAPH(one two three)"],
		["<p>one<img alt=''/>two</p>", "PARAGRAPH(one) IMAGE TEXT(two)"],
		["<p>one<br/>two</p>a<hr/>b", "PARAGRAPH(one) TEXT(two) TEXT(a) TEXT(b)"],
		["<div id='x'><p>a</p></div><div><p>b</p></div>", "GENERIC[PARAGRAPH(a)] PARAGRAPH(b)"],
		["<p>a<span id='x'>b</span></p>", "PARAGRAPH(ab)"],
		["<div>a<span id='x'>b</span><b>c</b>d</div>", "TEXT(a) GENERIC[TEXT(b)] TEXT(cd)"],
		["<div>a<a name='x'/>b</div><a name='y'/><p>c</p>", "TEXT(ab) PARAGRAPH(c)"],
		[
			"<p>a<i lang='fr'>b</i>c</p><p aria-label='x'>d</p>",
			"PARAGRAPH(a) GENERIC[TEXT(b)] TEXT(c) PARAGRAPH(d)",
		],
		["<i>a<b lang='fr'>b</b>c</i> d<p>e</p>", "TEXT(a) GENERIC[TEXT(b)] TEXT(c d) PARAGRAPH(e)"],
		["<table><tr><td/></tr></table><table id='x'><tr><td> </td></tr></table>", "TABLE"],
		[
			"<table><thead><tr><th>a</th></tr></thead></table>",
			"TABLE[TABLE_HEADER[TABLE_ROW[TABLE_HEADER[TEXT(a)]]]]",
		],
		[
			"<h1>a</h1><ul><li>b<ol><li>c</li></ol></li></ul>",
			"HEADING1(a) UNORDERED_LIST[LIST_ITEM[TEXT(b) ORDERED_LIST[LIST_ITEM[TEXT(c)]]]]",
		],
		["<script id='x'>a</script><style lang='en'>b</style><noscript role='note'>c</noscript>", ""],
		["<picture><img/></picture><video id='x'>a</video><audio/>", "IMAGE VIDEO AUDIO"],
		["<p>a<![CDATA[ < ]]>b<!-- c --></p>", "PARAGRAPH(a < b)"],
	])("%s: %s", async (body, blocks) => {
		const readerDocument = await open(body);
		const tree = await readerDocument.fetchContentBlockTree();
		expect(write(tree.getContentBlocks())).toBe(blocks);
		// The document isn't shown by a view here, so a second call answers another tree. Its
		// headers must be equal, or ids taken from one tree would not fit the next.
		const again = await readerDocument.fetchContentBlockTree();
		expect(again).not.toBe(tree);
		expect(again.getHeaders()).toEqual(tree.getHeaders());
	});

	// In the results "|" stands before a text that continues the line of the one before, and a
	// blank before one that starts anew. Square brackets hold asides with their kind, and stars
	// enclose words that have a reading.
	it.each([
		["a <i lang='fr'>b</i>, c", "a |b|, c"],
		["<a id='x'></a>O<a id='y'></a>nce <ins>up</ins>on<wbr/>", "O|nce |up|on"],
		["<i lang='fr'>a</i> <i lang='de'>b</i><br/><b id='x'>c</b><p>d</p>e", "a b c d e"],
		["a<img alt=''/>b", "a b"],
		["a<script>b</script>c", "a|c"],
		["<p>su\u00adper</p>", "su[HYPHEN \u00ad]per"],
		["<ruby>山<rp>(</rp><rt>やま</rt><rp>)</rp></ruby>路", "*山*|[HIDDEN (]|[READING やま]|[HIDDEN )]|路"],
		["<p>a<ruby><b>b</b><rt>c</rt></ruby></p>", "a*b*[READING c]"],
		[
			"<ol hidden=''><li>a</li></ol><p>b<span style='display: none'>c<b>d</b></span></p>",
			"[HIDDEN a] b[HIDDEN c][HIDDEN d]",
		],
		[
			"<switch xmlns='http://www.idpf.org/2007/ops'><case>a</case><default>b</default></switch>",
			"[HIDDEN a] b",
		],
		["<p hidden=''><img alt='a'/></p><img alt='b'/>c", "[HIDDEN ] c"],
		["<table><tr><td><pre>1 2 3</pre></td><td><pre>a</pre></td></tr></table>", "[HIDDEN 1 2 3] a"],
		["<p class='x'>a</p><p class='x y'>b</p><p class='x' id='z'>c</p><p class='w'>d</p>", "[HIDDEN a] b c d"],
		[
			"<p class='v'>a</p><p class='v' style='display: block'>b</p><p class='u'>c</p>",
			"[HIDDEN a] b [HIDDEN c]",
		],
		[
			"<div class='i'><p>a<b>b</b></p><img alt='c'/><p><ruby class='j'>d<rt>e</rt></ruby>f</p></div><p class='i j'>g</p>",
			"[HIDDEN a][HIDDEN b] [HIDDEN ] *d*[READING e][HIDDEN f] g",
		],
	])("read on their page: %s", async (body, expected) => {
		// The rules test the cascade: "#z" and "p.x.y" outweigh ".x" by specificity, print rules
		// don't count, and hiding "::before" doesn't hide its element. Unlike display, visibility
		// can be turned on again by a descendant, as ".j" does inside ".i". No file is written for
		// gone.css, and the imports behind it must still work.
		const style = `@import "gone.css"; @import "a.css"; @import "print.css" print; #z { display: block } .x { display: none } p.x.y { display: block }
			@media print { .w { display: none } } .v, .w::before { display: none }
			.i { visibility: hidden } .j { visibility: visible }`;
		// This sheet and b.css import each other, so following imports has to end somewhere.
		// Imported rules come before a sheet's own, so "display: none" is the last word on ".u"
		// and its paragraph is expected to be hidden.
		const sheet = '@import "b.css"; .u { display: none }';
		const { engine, readerPublication } = await openBook(
			writeBook(
				{
					"a.xhtml": `<html xmlns="http://www.w3.org/1999/xhtml"><head><title/><style>${style}</style></head><body>${body}</body></html>`,
				},
				{
					files: {
						"OEBPS/a.css": sheet,
						"OEBPS/b.css": '@import "a.css"; .u { display: block }',
						"OEBPS/print.css": ".w { display: none }",
					},
					manifest: ["a", "b", "print"]
						.map((id) => `<item id="${id}" href="${id}.css" media-type="text/css"/>`)
						.join(""),
				},
			),
		);
		closeBook = () => engine.destroy();
		const tree = await readerPublication.getSpine()[0]?.fetchContentBlockTree();
		const layout = await tree?.fetchTextLayout();
		let written = "";
		for (const { blockClass, id } of tree?.getHeaders() ?? []) {
			const block = tree?.getContentBlockById(id);
			const described = block && layout?.describe(block);
			// Containers are passed over, and media are written only when they have an aside. A
			// visible image therefore leaves no trace in the result, while a hidden one appears as
			// "[HIDDEN ]".
			if (described && (blockClass === "TEXT" || (blockClass === "MEDIA" && described.asides.length > 0))) {
				const { asides, isContinuation, wordsWithReadings = [] } = described;
				// Pairs of an offset and the sign to insert there. A start is listed before its
				// end, which keeps the signs of an empty aside in order.
				const signs = [
					...wordsWithReadings.flatMap(({ end, start }) => [[start, "*"] as const, [end, "*"] as const]),
					...asides.flatMap(({ end, kind, start }) => [[start, `[${kind} `] as const, [end, "]"] as const]),
				];
				let text = block.getTextContent();
				// From the end, so that the places before it stay where they are.
				for (const [offset, sign] of signs.sort(([a], [b]) => a - b).reverse()) {
					// Sorting is stable, so of two signs at one offset the one listed later is
					// inserted first and ends up behind the other. For "de" with a word from 0 to
					// 1 and a reading from 1 to 2, "]" goes in at 2, then "[READING " at 1, then
					// the stars at 1 and 0, which gives "*d*[READING e]".
					text = text.slice(0, offset) + sign + text.slice(offset);
				}
				written += (written && (isContinuation ? "|" : " ")) + text;
			}
		}
		expect(written).toBe(expected);
	});

	it("leave out what is nested too deeply to be named", async () => {
		const nest = (depth: number, text: string) =>
			`${"<div>".repeat(depth)}<p>${text}</p>${"</div>".repeat(depth)}`;
		// The limit lies between 252 and 253 divs around a paragraph. What is deeper is left out
		// without an error, and the blocks before it remain.
		const readerDocument = await open(nest(252, "a") + nest(253, "b") + nest(300, "c"));
		expect(write((await readerDocument.fetchContentBlockTree()).getContentBlocks())).toBe("PARAGRAPH(a)");
		// The second call must leave out the same blocks as the first.
		expect(write((await readerDocument.fetchContentBlockTree()).getContentBlocks())).toBe("PARAGRAPH(a)");
	});

	it("stay the same while the document is shown", async () => {
		const book = await openBook(writeBook({ "a.xhtml": "<p>a</p>" }));
		const { close, view } = openView(book, new SingleDocumentScrollRenderer());
		closeBook = close;
		await view.goToStart();
		const [readerDocument] = book.readerPublication.getSpine();
		const tree = await readerDocument?.fetchContentBlockTree();
		// As long as a view shows the document, the same tree is answered, so blocks can be
		// compared by identity.
		expect(await readerDocument?.fetchContentBlockTree()).toBe(tree);
		view.setReaderDocuments([]);
		// The tree isn't given up at once when the view lets go of the document, hence the
		// polling.
		await expect.poll(() => readerDocument?.fetchContentBlockTree()).not.toBe(tree);
	});

	it("know their family", async () => {
		const tree = await openTree("<p>0</p><ul><li>3</li><li>5</li></ul>");
		const [, list] = tree.getContentBlocks();
		const [first, second] = list?.getChildren() ?? [];
		if (!list || !first || !second) {
			throw new Error("no list");
		}
		const ids = (...blocks: (EpubContentBlock | null)[]) => blocks.map((block) => block?.getId() ?? null);
		// The paragraph is 0, the list 1, its items 2 and 4, and the texts inside them 3 and 5. An
		// id is thus a place in document order and not an index among siblings.
		expect(ids(list, first, second, ...second.getChildren())).toEqual([1, 2, 4, 5]);
		expect(ids(list.getPreviousSibling(), list.getNextSibling(), list.getParent())).toEqual([0, null, null]);
		expect(ids(first.getPreviousSibling(), first.getNextSibling(), first.getParent())).toEqual([null, 4, 1]);
		expect(tree.getContentBlockById(5)?.getTextContent()).toBe("5");
		// The last id is 5, so 6 is just past the end. Numbers below zero and fractions find
		// nothing either, and none of them throws.
		expect([-1, 0.5, 6].map((id) => tree.getContentBlockById(id))).toEqual([null, null, null]);
		const text = tree.getContentBlockById(5) ?? list;
		// A block contains its descendants at any depth, but not itself.
		expect([list.contains(text), text.contains(list), first.contains(text), list.contains(list)]).toEqual([
			true,
			false,
			false,
			false,
		]);
		expect([first.isBefore(text), first.isAfter(text), first.equals(text), text.isLeaf()]).toEqual([
			true,
			false,
			false,
			true,
		]);
	});

	it("tell hosts what the document says about them", async () => {
		// The class and the empty link have no counterpart in the result, and src appears as a
		// resource instead of an attribute.
		const readerDocument = await open(`<section xml:lang="de" epub:type="note" class="x"
			xmlns:epub="http://www.idpf.org/2007/ops"><p title="t">a<b id="b"><i>b</i></b><a href="#b"/></p></section>
			<audio><source src="a.mp3"/><source src="a.ogg"/></audio><img src="a.png" alt="A"/>`);
		// For an attribute with a prefix, any string is accepted as its namespace.
		const attribute = (
			localName: string,
			value: string,
			prefix: string | null = null,
			namespaceURI = null,
		) => ({
			localName,
			namespaceURI: prefix ? expect.any(String) : namespaceURI,
			prefix,
			value,
		});
		// What a block holds when nothing is said about it. The expected blocks below override
		// only what differs.
		const block = {
			attributes: [],
			children: [],
			locator: null,
			marks: [],
			resourceHrefs: null,
			textContent: "",
		};
		// Children are nested in their parent, so the paragraph with id 1 isn't in the outer list.
		// Offsets of marks count in the text of their own block: in "ab" the nested b and i both
		// run from 1 to 2, the outer one listed first.
		expect(await readerDocument.fetchContentBlocks({ recursive: false })).toEqual([
			{
				...block,
				attributes: [attribute("lang", "de", "xml"), attribute("type", "note", "epub")],
				blockClass: "CONTAINER",
				blockType: "SECTION",
				children: [
					{
						...block,
						attributes: [attribute("title", "t")],
						blockClass: "TEXT",
						blockType: "PARAGRAPH",
						id: 1,
						marks: [
							{ attributes: [attribute("id", "b")], endOffset: 2, startOffset: 1, type: "STRONG" },
							{ attributes: [], endOffset: 2, startOffset: 1, type: "EMPHASIS" },
						],
						textContent: "ab",
					},
				],
				id: 0,
			},
			{ ...block, blockClass: "MEDIA", blockType: "AUDIO", id: 2, resourceHrefs: ["a.mp3", "a.ogg"] },
			{
				...block,
				attributes: [attribute("alt", "A")],
				blockClass: "MEDIA",
				blockType: "IMAGE",
				id: 3,
				resourceHrefs: ["a.png"],
			},
		]);
	});

	it("have the language of the nearest element that names one, else that of the book", async () => {
		// The empty lang must not hide the xml:lang beside it. The div is a block too, so there
		// are four languages for three paragraphs.
		const body = `<div lang="" xml:lang="de"><p>a</p><p lang="fr">b<i/></p></div><p>c</p>`;
		const languages = async (metadata: string) => {
			const tree = await (await open(body, metadata)).fetchContentBlockTree();
			return tree.getHeaders().map(({ id }) => tree.getContentBlockById(id)?.getLanguage());
		};
		expect(await languages("")).toEqual(["de", "de", "fr", null]);
		// The next call opens another book and replaces closeBook, so the first one is closed
		// here.
		closeBook();
		expect(await languages("<dc:language>ja</dc:language>")).toEqual(["de", "de", "fr", "ja"]);
	});
});

describe("the location of a block", () => {
	const body = "<p>one <b>two<!-- --> th</b>ree</p><p>four</p>";

	// Paths are child indexes from the body down, and comments count as children. Offset 7 lies
	// where "two" ends and " th" begins: a location that starts there is put at the start of the
	// later text node, one that ends there at the end of the earlier node. The end of the whole
	// text is given as the place behind the paragraph's last child. A length that is too great is
	// cut off at the end of the text, and one of zero leaves no end position.
	it.each([
		[undefined, undefined, "one two three", [], 0, [0], 3],
		[0, 0, "", [0, 0], 0, null, null],
		[2, 3, "e t", [0, 0], 2, [0, 1, 0], 1],
		[4, 3, "two", [0, 1, 0], 0, [0, 1, 0], 3],
		[7, 0, "", [0, 1, 2], 0, null, null],
		[9, undefined, "hree", [0, 1, 2], 2, [0], 3],
		[9, 99, "hree", [0, 1, 2], 2, [0], 3],
		[13, 1, "", [0], 3, null, null],
	])("from %s on, %s long, holds %j", async (offset, length, text, path, start, endPath, end) => {
		const readerDocument = await open(body);
		const block = (await readerDocument.fetchContentBlockTree()).getContentBlockById(0);
		const location = block?.getContentLocation(offset, length);
		expect(location?.getPositions()).toEqual({
			start: { path, offset: start },
			end: endPath ? { path: endPath, offset: end } : undefined,
			sideBiasBefore: false,
		});
		// The id alone must give the same locator as the block itself.
		const locator = await readerDocument.fetchLocatorForContentBlockData({ id: 0 }, offset, length);
		expect(locator).toEqual(location?.getLocator());
		// Goes the whole way back from the locator to the text, so the positions are checked by
		// what they hold as well as by their numbers.
		const found = await readerDocument.getReaderPublication().fetchContentLocation(locator);
		expect((await found.fetchContentResolver()).getTextContent()).toBe(text);
	});

	it("is not to be had for blocks that don't exist", async () => {
		const readerDocument = await open(body);
		// The two paragraphs have the ids 0 and 1. A string isn't taken for a number, even if it
		// looks like one.
		for (const id of [2, "0", undefined]) {
			await expect(readerDocument.fetchLocatorForContentBlockData({ id })).rejects.toThrow(
				`CONTENT_BLOCK_NOT_FOUND :: Failed to getContentBlockById: ${id}`,
			);
		}
	});
});

describe("the blocks at a location", () => {
	// In the first chapter the paragraph is block 0, the section 1, the paragraph inside it 2 and
	// the image 3. The line breaks are text nodes between blocks, which gives locations that lie
	// in no block. Ids start anew in the second chapter.
	const chapters = {
		"a.xhtml": "\n<p>one <b>two</b></p><section>\n<p>three</p></section>\n<img/>\n",
		"b.xhtml": "<p>four</p>",
	};
	const near = {
		before: "INTERSECTING_OR_NEAREST_BEFORE",
		at: "INTERSECTING",
		after: "INTERSECTING_OR_NEAREST_AFTER",
	} as const;

	/** Such as "<0+7": nearest before the location is block 0, whose text ends there. Ranges have lengths. */
	it.each([
		["in a text", "/2!/4/2/1:2", "0+2", "0+2", "0+2"],
		["in an inline element", "/2!/4/2/2/1:1", "0+5", "0+5", "0+5"],
		["before a paragraph", "/2!/4/2", "0+0", "0+0", "0+0"],
		["before all blocks", "/2!/4/1:0", "", "", ">0+0"],
		["between two blocks", "/2!/4/4/1:0", "<1+0", "", ">2+0"],
		["behind all blocks", "/2!/4/7:0", "<3+0", "", ""],
		[
			"over some blocks",
			"/2!/4,/2/1:2,/4/2/1:2",
			"0+2:5 1+0:0 2+0:2",
			"0+2:5 1+0:0 2+0:2",
			"0+2:5 1+0:0 2+0:2",
		],
		[
			"from the end of one text to the start of the next",
			"/2!/4,/2/2/1:3,/4/2/1:0",
			"1+0:0",
			"1+0:0",
			"1+0:0",
		],
		["over a blank between texts", "/2!/4/4,/1:0,/1:1", "<1+0:0", "", ">2+0:0"],
		["over two documents", ",/2!/4/6,/4!/4/2/1:2", "3+0:0 0+0:2", "3+0:0 0+0:2", "3+0:0 0+0:2"],
	])("%s", async (_, path, before, at, after) => {
		const { engine, readerPublication } = await openBook(writeBook(chapters));
		closeBook = () => engine.destroy();
		// In a CFI even steps are elements and odd ones the text between them, so "/4/4/1:0" is
		// the start of the first text in the section. A path that begins with a comma makes a
		// range whose two ends each name their own chapter.
		const location = await readerPublication.fetchContentLocation(`#epubcfi(/6${path})`);
		// In ranges, a text that is only touched at its edge isn't found. From the end of "two" to
		// the start of "three" only the section between them is left, with length 0.
		const find = async (mode: keyof typeof near) => {
			const targets = await location.fetchContentBlockTargets(near[mode]);
			return targets
				.map((target) => {
					const length = location.isRange() ? `:${target.getCharLength()}` : "";
					const id = target.getContentBlock().getId();
					// The anchor point is -1, 0 or 1, and adding one makes it an index into the
					// signs.
					return `${["<", "", ">"][target.getAnchorPoint() + 1]}${id}+${target.getCharOffset()}${length}`;
				})
				.join(" ");
		};
		expect([await find("before"), await find("at"), await find("after")]).toEqual([before, at, after]);
	});
});
