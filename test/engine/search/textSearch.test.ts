import { expect, it, vi } from "vitest";
import { Logger } from "../../../src/core/logging/Logger.ts";
import type { OptionsPatch } from "../../../src/core/options/mergeOptions.ts";
import { ReaderDocumentSearch } from "../../../src/engine/search/ReaderDocumentSearch.ts";
import type { SearchHit } from "../../../src/engine/search/searchTypes.ts";
import type { ITextSearchQueryOptions } from "../../../src/engine/search/textSearchOptions.ts";
import { createSearchedDocument } from "./searchedDocuments.ts";

const search = new ReaderDocumentSearch();
const write = ({ contentLocation, matchingText, textAfter, textBefore }: SearchHit) =>
	`${contentLocation} ${textBefore}[${matchingText}]${textAfter}`;

const context = (before: number, after = before, expandMode = "NO_EXPAND") =>
	({
		searchResultOptions: { expandMode, numberOfCharactersAfter: after, numberOfCharactersBefore: before },
	}) as OptionsPatch<ITextSearchQueryOptions>;
const none = context(0);

it.each<[string, string[], string, OptionsPatch<ITextSearchQueryOptions>, string[]]>([
	["any case", ["The cat", "THE end"], "the", none, ["0:0+3 [The]", "1:0+3 [THE]"]],
	["one case", ["The cat", "the end"], "the", { ...none, ignoreCase: false }, ["1:0+3 [the]"]],
	["folded letters", ["Straße ΣΑΣ"], "σας", none, ["0:7+3 [ΣΑΣ]"]],
	["signs of patterns", ["a.c a+c (x-y) [z]"], "(x-y) [z]", none, ["0:8+9 [(x-y) [z]]"]],
	["other white space", ["old\n  man", "oldman"], "old man", none, ["0:0+9 [old\n  man]"]],
	[
		"no white space",
		["old\n  man", "oldman"],
		"o l dman",
		{ ...none, whitespaceMode: "IGNORE" },
		["0:0+9 [old\n  man]", "1:0+6 [oldman]"],
	],
	// Ends only if the endless blanks are read once.
	["one blank before it", [`${" ".repeat(300_000)}a \n b`], " b", none, ["0:300003+2 [ b]"]],
	["two blocks", ["the end", "of it", "all"], "END OF", none, ["0:4-1:2 [end of]"]],
	["three blocks", ["a", "b", "c"], "a b c", none, ["0:0-2:1 [a b c]"]],
	["the last letters", ["one", "two"], "two", none, ["1:0+3 [two]"]],
	["the gap behind a block", ["one", "two"], "one ", none, ["0:0-1:0 [one ]"]],
	["only white space", ["a  b"], " \n", none, []],
	["only ignored white space", ["a  b"], " ", { ...none, whitespaceMode: "IGNORE" }, []],
	["whole characters around", ["😀x😀"], "x", context(1), ["0:2+1 😀[x]😀"]],
	[
		"whole words around",
		["one two three four"],
		"wo",
		context(3, 3, "EXPAND_TO_WORD_BOUNDARY"),
		["0:5+2 one t[wo] three"],
	],
	["words up to both ends", ["one two"], "e", context(1, 2, "EXPAND_TO_WORD_BOUNDARY"), ["0:2+1 on[e] two"]],
	[
		"whole blocks around",
		["a b", "c d", "e f", "g h"],
		"d",
		context(3, 3, "EXPAND_TO_CONTENT_BLOCK_BOUNDARY"),
		["1:2+1 a b c [d] e f"],
	],
])("finds %s", async (_name, texts, query, options, expected) => {
	const hits = await search
		.createTextQuery(query, options)
		.execute([createSearchedDocument(texts)])
		.takeRemaining();
	expect(hits.map(write)).toEqual(expected);
});

it("searches each document once, only as far as it is asked, and gives the same hits again", async () => {
	const documents = [
		createSearchedDocument(["a a", "a"]),
		createSearchedDocument(["b"], 1),
		createSearchedDocument(["a"], 2),
	];
	const fetches = () => documents.map((readerDocument) => readerDocument.fetches);
	const query = search.createTextQuery("a");
	const first = query.execute(documents);
	const second = query.execute(documents);
	const [one, two, { value: third }] = await Promise.all([first.take(2), second.take(3), first.next()]);
	expect([...one, third]).toEqual(two);
	expect(new Set([...one, third, ...two]).size).toBe(3);
	expect(fetches()).toEqual([1, 0, 0]);
	expect(await first.take(5)).toHaveLength(1);
	expect(await first.take(5)).toEqual([]);
	const all: SearchHit[] = [];
	for await (const hit of query.execute(documents)) {
		all.push(hit);
	}
	expect([all.length, fetches()]).toEqual([4, [1, 1, 1]]);
	expect(all[0]?.contentBlocks).toBeUndefined();
	const withBlocks = search.createTextQuery("a a", { searchResultOptions: { includeContentBlocks: true } });
	const [hit] = await withBlocks.execute(documents).take(1);
	expect(hit?.contentBlocks?.map((block) => block.getId())).toEqual([0]);
});

it("goes on behind a document that can't be read, and logs it", async () => {
	const broken = createSearchedDocument([]);
	const error = new Error("lost");
	broken.fetchContentBlockTree = () => Promise.reject(error);
	const log = vi.spyOn(Logger, "logError").mockImplementation(() => {});
	const hits = search.createTextQuery("a").execute([broken, createSearchedDocument(["a"])]);
	expect(await hits.takeRemaining()).toHaveLength(1);
	expect(log.mock.calls.map(String)).toEqual([
		"Error: lost",
		"[lumestra.readingsystem.engine] READER_DOCUMENT_SEARCH_ERROR :: " +
			"Failed to search in ReaderDocument with indexInSpine=0: book:/a.xhtml",
	]);
});
