/*
 * Runs text queries over small documents built from strings and compares the hits as lines of
 * text. The large table covers how letters, blanks, marks, readings and line ends are matched, and
 * how much context surrounds a hit. The tests behind it check what the table can't show: that
 * results are fetched lazily and shared between executions, and that a failing document or
 * location does not end the search.
 */
import { expect, it, vi } from "vitest";
import { Logger } from "../../../src/core/logging/Logger.ts";
import type { OptionsPatch } from "../../../src/core/options/mergeOptions.ts";
import { ReaderDocumentSearch } from "../../../src/engine/search/ReaderDocumentSearch.ts";
import type { SearchHit } from "../../../src/engine/search/searchTypes.ts";
import type { ITextSearchQueryOptions } from "../../../src/engine/search/textSearchOptions.ts";
import { createSearchedDocument } from "./searchedDocuments.ts";

/**
 * One search object serves all tests; what differs is in the query, its options and the documents.
 */
const search = new ReaderDocumentSearch();
/**
 * The location turns into its place text when it is interpolated, so a hit reads "0:5-7 one t[wo]
 * three".
 */
const write = ({ contentLocation, matchingText, textAfter, textBefore }: SearchHit) =>
	`${contentLocation} ${textBefore}[${matchingText}]${textAfter}`;

/**
 * With one argument the same number of characters is asked for on both sides.
 */
const context = (before: number, after = before, expandMode = "NO_EXPAND") =>
	({
		searchResultOptions: { expandMode, numberOfCharactersAfter: after, numberOfCharactersBefore: before },
	}) as OptionsPatch<ITextSearchQueryOptions>;
const none = context(0);

// A row holds its title, the block texts, the query, the options and the expected hits. Offsets
// refer to the block's full text, hidden parts included: "in<cognito>sert" is found at 0-13
// because 2, 7 and 4 letters add up to 13, while the matching text leaves the hidden 7 out. A
// block boundary counts as a blank, so "END OF" matches from 0:4 to 1:2. A text that begins with
// "+" continues the one before it without such a gap, which lets "evermo" run through three
// blocks.
it.each<[string, string[], string, OptionsPatch<ITextSearchQueryOptions>, string[]]>([
	["any case", ["The cat", "THE end"], "the", none, ["0:0-3 [The]", "1:0-3 [THE]"]],
	["one case", ["The cat", "the end"], "the", { ...none, ignoreCase: false }, ["1:0-3 [the]"]],
	["folded letters", ["Straße ΣΑΣ"], "σας", none, ["0:7-10 [ΣΑΣ]"]],
	["capitals that are two letters", ["Straße"], "STRASSE", none, ["0:0-6 [Straße]"]],
	["small letters for two", ["DIE STRASSE"], "straße", none, ["0:4-11 [STRASSE]"]],
	["Turkish capitals", ["İSTANBUL IŞIK"], "istanbul ışık", none, ["0:0-13 [İSTANBUL IŞIK]"]],
	["signs of patterns", ["a.c a+c (x-y) [z]"], "(x-y) [z]", none, ["0:8-17 [(x-y) [z]]"]],
	["other white space", ["old\n  man", "oldman"], "old man", none, ["0:0-9 [old\n  man]"]],
	[
		"no white space",
		["old\n  man", "oldman"],
		"o l dman",
		{ ...none, whitespaceMode: "IGNORE" },
		["0:0-9 [old\n  man]", "1:0-6 [oldman]"],
	],
	// Ends only if the endless blanks are read once.
	["one blank before it", [`${" ".repeat(300_000)}a \n b`], " b", none, ["0:300003-300005 [ b]"]],
	["two blocks", ["the end", "of it", "all"], "END OF", none, ["0:4-1:2 [end of]"]],
	["three blocks", ["a", "b", "c"], "a b c", none, ["0:0-2:1 [a b c]"]],
	["the last letters", ["one", "two"], "two", none, ["1:0-3 [two]"]],
	["the gap behind a block", ["one", "two"], "one ", none, ["0:0-3 [one ]"]],
	["only white space", ["a  b"], " \n", none, []],
	["only ignored white space", ["a  b"], " ", { ...none, whitespaceMode: "IGNORE" }, []],
	["accents of their own", ["un cafe\u0301 noir"], "CAFÉ n", none, ["0:3-10 [cafe\u0301 n]"]],
	["accents that belong to letters", ["un café"], "cafe\u0301", none, ["0:3-7 [café]"]],
	["ligatures and their letters", ["wir \ufb01nden"], "in", none, ["0:4-6 [\ufb01n]"]],
	["typed quotation marks", ["“don’t”"], `"don't"`, none, ["0:0-7 [“don’t”]"]],
	["brackets that are turned round", [")שנת 1948("], "(שנת 1948)", none, ["0:0-10 [)שנת 1948(]"]],
	["vowels that nobody types", ["הוא בָּרָא כֹל"], "ברא כל", none, ["0:4-14 [בָּרָא כֹל]"]],
	["typed vowels that the book leaves out", ["قال رجل هنا"], "رَجُلٌ", none, ["0:4-7 [رجل]"]],
	["what stands over and under the alef", ["هل إلى أحدٍ"], "الى احد", none, ["0:3-11 [إلى أحدٍ]"]],
	["Persian letters of Arabic keyboards", ["این کتابی"], "كتابي", none, ["0:4-9 [کتابی]"]],
	["a hyphen for the Hebrew one", ["עַל־פְּנֵי הַ"], "על-פני", none, ["0:0-10 [עַל־פְּנֵי]"]],
	[
		"Russian words with and without their marks",
		["Еще за\u0301мо\u0301к."],
		"ещё замок",
		none,
		["0:0-11 [Еще за\u0301мо\u0301к]"],
	],
	["marks that belong to Cyrillic letters", ["сы\u0304лта"], "Сы\u0304л", none, ["0:0-4 [сы\u0304л]"]],
	["old Slavonic", ["а\u0486\u0301ще"], "А\u0486\u0301ще", none, ["0:0-5 [а\u0486\u0301ще]"]],
	["Hindi beside Russian", ["слово हिन्दी тут"], "слово हिन्दी", none, ["0:0-12 [слово हिन्दी]"]],
	["letters with a dot in one character", ["না হ\u09df।"], "হ\u09af\u09bc", none, ["0:3-5 [হ\u09df]"]],
	["accents with two codes", ["τὸ δικα\u1f77ωμα."], "δικαίωμα", none, ["0:3-11 [δικα\u1f77ωμα]"]],
	["letters of other widths", ["１９４５年ｶﾞﾗｽの"], "5年ガラ", none, ["0:3-8 [５年ｶﾞﾗ]"]],
	["radicals that look like characters", ["二\u2f08で"], "人", none, ["0:1-2 [\u2f08]"]],
	["only a vowel", ["בָּרָא"], "\u05b8", none, []],
	["words with signs that nobody sees", ["a\u200bb\u2060c"], "a\u00adbc", none, ["0:0-5 [a\u200bb\u2060c]"]],
	["only signs that nobody sees", ["a\u200bb"], "\u200b", none, []],
	["words without what is hidden", ["in<cognito>sert"], "insert", none, ["0:0-13 [insert]"]],
	["nothing hidden", ["in<cognito>sert"], "cog", none, []],
	["one gap around a hidden block", ["one", "<two>", "three"], "three", context(5), ["2:0-5 one [three]"]],
	["one word in several blocks", ["Ne", "+ver", "+more"], "evermo", none, ["0:1-2:2 [evermo]"]],
	["words below readings", ["山{やま}路{みち}を"], "山路", none, ["0:0-4 [山路]"]],
	["readings", ["a", "山{やま}路{みち}を"], "やまみち", none, ["1:1-6 [やまみち]"]],
	["readings that go on below", ["考{かんが}える。考え"], "んがえ", none, ["0:2-5 [んがえ]"]],
	[
		"words and readings in order",
		["母{はは}はははは"],
		"はは",
		none,
		["0:1-3 [はは]", "0:3-5 [はは]", "0:5-7 [はは]"],
	],
	["words that a line divides", ["an inter~-~", "+preter"], "interpreter", none, ["0:3-1:6 [interpreter]"]],
	["hyphens at a line's end", ["well~-~", "+known"], "well-known", none, ["0:0-1:5 [wellknown]"]],
	["words copied over a line's end", ["inter~-~", "+preter"], "inter- pre", none, ["0:0-1:3 [interpre]"]],
	[
		"enough around it where no blanks are",
		[`${"山".repeat(300)}x${"路".repeat(300)}`],
		"x",
		context(2, 2, "EXPAND_TO_WORD_BOUNDARY"),
		["0:300-301 山山[x]路路"],
	],
	["whole characters around", ["😀x😀"], "x", context(1), ["0:2-3 😀[x]😀"]],
	[
		"whole words around",
		["one two three four"],
		"wo",
		context(3, 3, "EXPAND_TO_WORD_BOUNDARY"),
		["0:5-7 one t[wo] three"],
	],
	["words up to both ends", ["one two"], "e", context(1, 2, "EXPAND_TO_WORD_BOUNDARY"), ["0:2-3 on[e] two"]],
	[
		"whole blocks around",
		["a b", "c d", "e f", "g h"],
		"d",
		context(3, 3, "EXPAND_TO_CONTENT_BLOCK_BOUNDARY"),
		["1:2-3 a b c [d] e f"],
	],
])("finds %s", async (_name, texts, query, options, expected) => {
	// Every row gets a document of its own, so nothing found for one row can affect the next.
	const hits = await search
		.createTextQuery(query, options)
		.execute([createSearchedDocument(texts)])
		.takeRemaining();
	expect(hits.map(write)).toEqual(expected);
});

// The first document holds three hits, the second none and the third one, four in all.
it("searches each document once, only as far as it is asked, and gives the same hits again", async () => {
	const documents = [
		createSearchedDocument(["a a", "a"]),
		createSearchedDocument(["b"], 1),
		createSearchedDocument(["a"], 2),
	];
	// Counts the tree fetches of each document, which shows how far the search has gone.
	const fetches = () => documents.map((readerDocument) => readerDocument.fetches);
	const query = search.createTextQuery("a");
	const first = query.execute(documents);
	const second = query.execute(documents);
	// Both executions are read at the same time, and next is called before the first take has
	// finished. The calls must still be served in order: two hits for the take, then the third for
	// next.
	const [one, two, { value: third }] = await Promise.all([first.take(2), second.take(3), first.next()]);
	expect([...one, third]).toEqual(two);
	// Six references lead to three objects, so both executions hand out the very same hits.
	expect(new Set([...one, third, ...two]).size).toBe(3);
	// Three hits were asked for and the first document has them, so the others are still
	// untouched.
	expect(fetches()).toEqual([1, 0, 0]);
	// Asking for more than there is yields the one hit left in the third document, after passing
	// the second, which has none. From then on the execution gives empty lists.
	expect(await first.take(5)).toHaveLength(1);
	expect(await first.take(5)).toEqual([]);
	const all: SearchHit[] = [];
	for await (const hit of query.execute(documents)) {
		all.push(hit);
	}
	// A fresh execution yields all four hits without fetching again, because the query keeps what
	// it has found.
	expect([all.length, fetches()]).toEqual([4, [1, 1, 1]]);
	// Blocks are attached only on request, as the next query does.
	expect(all[0]?.contentBlocks).toBeUndefined();
	const withBlocks = search.createTextQuery("a a", { searchResultOptions: { includeContentBlocks: true } });
	const [hit] = await withBlocks.execute(documents).take(1);
	expect(hit?.contentBlocks?.map((block) => block.getId())).toEqual([0]);
});

it("goes on behind a document that can't be read, and logs it", async () => {
	const broken = createSearchedDocument([]);
	const error = new Error("lost");
	// The rejection takes the place of the tree, so the search fails before it sees any block.
	broken.fetchContentBlockTree = () => Promise.reject(error);
	const log = vi.spyOn(Logger, "logError").mockImplementation(() => {});
	const hits = search.createTextQuery("a").execute([broken, createSearchedDocument(["a"])]);
	// The one hit comes from the document behind the broken one.
	expect(await hits.takeRemaining()).toHaveLength(1);
	// Each call's arguments are joined into one string. The error itself is logged first, then a
	// message that names the document by spine index and address.
	expect(log.mock.calls.map(String)).toEqual([
		"Error: lost",
		"[lumestra.readingsystem.engine] READER_DOCUMENT_SEARCH_ERROR :: " +
			"Failed to search in ReaderDocument with indexInSpine=0: book:/a.xhtml",
	]);
});

// Both hits span two blocks. Only the one that starts in block 0 fails to get a joined location.
it("finds a hit by its beginning where its blocks can't be joined, and goes on", async () => {
	const readerDocument = createSearchedDocument(["one two", "three two", "three"]);
	const { createTextLocation } = readerDocument.tree;
	// The search receives this same tree object, so replacing the method here takes effect.
	readerDocument.tree.createTextLocation = (start, end) => {
		if (start.block.getId() === 0) {
			throw new Error("the end lies before the start");
		}
		return createTextLocation(start, end);
	};
	vi.spyOn(Logger, "logWarning").mockImplementation(() => {});
	const hits = await search.createTextQuery("two three", none).execute([readerDocument]).takeRemaining();
	// The first hit falls back to the part in its first block, "two" at 4-7, but keeps its whole
	// matching text. The second gets its normal location from 1:6 to 2:5.
	expect(hits.map(write)).toEqual(["0:4-7 [two three]", "1:6-2:5 [two three]"]);
});
