/*
 * Checks how the blocks of a book become spoken sentences, and how those sentences become a
 * timeline that can be followed in both directions. The first group runs `readSpokenTexts` on a
 * single block tree and compares the texts, their languages and their sources. The second group
 * builds whole timelines from small books, then looks at durations, progress, the mapping between
 * time and text, and the ways in which building fails. Blocks are given as plain strings or
 * `BlockParts`, and locations are compared through their "document/block:start-end" text.
 */
import { describe, expect, it } from "vitest";
import { ConsoleLogger, Logger } from "../../../../src/core/logging/Logger.ts";
import type { IContentLocation } from "../../../../src/engine/contracts/content.ts";
import type { IReaderDocument } from "../../../../src/engine/contracts/publication.ts";
import { readSpokenTexts } from "../../../../src/engine/syncmedia/tts/spokenText.ts";
import { TtsSyncMediaTimelineBuilder } from "../../../../src/engine/syncmedia/tts/TtsSyncMediaTimelineBuilder.ts";
import { SyncMediaTimelinePosition } from "../../../../src/engine/timelines/SyncMediaTimelinePosition.ts";
import { type BlockParts, createSpokenBook, createTree } from "./spokenBook.ts";

/**
 * The book has one document without blocks, which serves just as the owner of the tree. The layout
 * has to be fetched before reading starts, because `readSpokenTexts` takes it as a finished value.
 */
const readAloud = async (blocks: readonly (string | BlockParts)[], prefix = "") => {
	const [readerDocument] = createSpokenBook([[]]).publication.documents;
	if (!readerDocument) {
		return [];
	}
	const tree = createTree(readerDocument, blocks);
	return Array.from(readSpokenTexts(tree, await tree.fetchTextLayout(), prefix));
};

describe("What is read aloud", () => {
	const image = (alt: string, attributes = {}): BlockParts => ({
		isImage: true,
		attributes: { alt, ...attributes },
	});

	// A fragment carries on the text of the block before it, so a sentence may run across several
	// of them.
	const more = (text: string): BlockParts => ({ text, isFragment: true });

	it.each<[string, (string | BlockParts)[], string[]]>([
		[
			"lines in one piece",
			["I don", more("'"), more("t. "), more(" "), more("Go"), "on"],
			["I don't.", "Go", "on"],
		],
		["sentences", ["Hello world. How are you?"], ["Hello world.", "How are you?"]],
		["numbers and initials in one piece", ["Pi is 3.14 exactly"], ["Pi is 3.14 exactly"]],
		["rows of dots in one piece", ["Boats . . . . 12"], ["Boats . . . .", "12"]],
		["several marks at once", ["What?! No:\nyes... "], ["What?!", "No:", "yes..."]],
		[
			"sentences without blanks between them",
			["灯がある。　誰？「帰ろう。もう遅い。」と言った。「何！？」", "“走吧。”他说。“你呢？”《好吗？》很好"],
			[
				"灯がある。",
				"誰？",
				"「帰ろう。",
				"もう遅い。」と言った。",
				"「何！？」",
				"“走吧。”他说。",
				"“你呢？”",
				"《好吗？》很好",
			],
		],
		[
			"Burmese and Khmer sentences",
			["သွားသည်။အိပ်သည်။", "ប៊ិច ។ល។ គាត់ទៅ។គាត់ដេក៕"],
			["သွားသည်။", "အိပ်သည်။", "ប៊ិច ។ល។", "គាត់ទៅ។", "គាត់ដេក៕"],
		],
		[
			"sentences that end with the signs of other scripts",
			["من أنت؟ أنا", "ایم۔اے۔ پاس", "“घर गया।” फिर ॥ सुबह"],
			["من أنت؟", "أنا", "ایم۔اے۔", "پاس", "“घर गया।”", "फिर ॥", "सुबह"],
		],
		["no white space", [" \n ", "a\n\t b "], ["a b"]],
		["containers before what is in them", [{ children: ["a", "b"] }, "c"], ["a", "b", "c"]],
		["nothing hidden", [{ attributes: { role: "none" }, children: ["a", { children: ["b"] }] }, "c"], ["c"]],
		["nothing hidden from voices", [{ text: "a", attributes: { "aria-hidden": "true" } }, "b"], ["b"]],
		["pictures by their text", [image("Cat"), image(" "), "a"], ["Cat", "a"]],
		[
			"a picture with its description, and that only once",
			[
				image("Cat", { "aria-describedby": "d" }),
				image("Dog", { "aria-describedby": "d" }),
				"a",
				{ attributes: { id: "d" }, children: ["Fig.", "1 "] },
			],
			["Cat Fig. 1", "Dog", "a"],
		],
		["words without their readings", ["山{やま. }路{じ}. {x}次{つぎ}"], ["山路.", "次"]],
		[
			"nothing that isn't displayed",
			[{ text: "a", attributes: { hidden: "" } }, image("Cat", { hidden: "" }), "b"],
			["b"],
		],
		[
			"a description that only voices get",
			[image("Cat", { "aria-describedby": "d" }), { text: "Fig.", attributes: { id: "d", hidden: "" } }],
			["Cat Fig."],
		],
	])("are %s", async (_, blocks, expected) => {
		expect((await readAloud(blocks)).map(({ text }) => text.value)).toEqual(expected);
	});

	it("knows its place, its language and the edits", async () => {
		// "  A  B. " has 8 characters, hence the end offset 8. The edits fit when applied in turn,
		// each to what the former left: D0:2 drops two blanks at 0, D5:1 drops the one now at 5,
		// and R1:2:1 turns the two blanks at 1 into one, which gives "A B.". The picture has no
		// text of its own, so its source is the empty range 0 to 0, and the prefix comes before
		// its alternative text.
		expect(await readAloud(["a. ", { text: "  A  B. ", language: "fr" }, image("Cat")], "Image")).toEqual([
			expect.objectContaining({ text: { dir: "LTR", lang: "", value: "a." } }),
			{
				sources: [
					{ contentBlockId: 1, startOffset: 0, endOffset: 8, srcMap: "D0:2,D5:1,R1:2:1", ttsOffset: 0 },
				],
				text: { dir: "LTR", lang: "fr", value: "A B." },
				type: "TTS_CONTENT_BLOCK",
			},
			{
				sources: [expect.objectContaining({ contentBlockId: 2, startOffset: 0, endOffset: 0 })],
				text: { dir: "LTR", lang: "", value: "Image Cat" },
				type: "TTS_CONTENT_BLOCK",
			},
		]);
	});
});

describe("A read-aloud timeline", () => {
	// The first and the fourth document are empty on purpose: they give no segments, yet they
	// count for the progress and for the document indexes.
	const documents = [[], ["Hello  world. \n How are you?", "Yes: \t no"], ["…"], [], ["  The {a} en{b}d. "]];

	it("has a segment for each sentence, as long as its text", async () => {
		const { engine, publication } = createSpokenBook(documents);
		const heard: number[] = [];
		const events: string[] = [];
		engine.addEngineEventListener("syncMediaTimelineCreateProgress", ({ progress, timelineName }) => {
			events.push(`${timelineName} ${progress}`);
		});
		const timeline = await TtsSyncMediaTimelineBuilder.createTimeline(
			publication.getSpine(),
			{ name: "aloud" },
			(value) => heard.push(value),
		);
		// A character lasts 60000 / 727 ms, about 82.53, and a segment's time is rounded down: 12
		// characters give 990, one gives 82. The total of 3217 is the sum of these rounded times,
		// not 39 characters times 82.53, which would be 3218.
		const segments = timeline.getSegments().map((segment) => segment.toJSON());
		expect(
			segments.map(
				({ approximateDurationMs, readerDocumentIndexInSpine, refs: [ref] }) =>
					`${readerDocumentIndexInSpine} ${ref?.text.value} ${approximateDurationMs}`,
			),
		).toEqual([
			"1 Hello world. 990",
			"1 How are you? 990",
			"1 Yes: 330",
			"1 no 165",
			"2 … 82",
			"4 The end. 660",
		]);
		// One report at the start and one after each of the five documents, whether it has text or
		// not.
		expect(heard).toEqual([0, 0.2, 0.4, 0.6, 0.8, 1]);
		// The engine tells its listeners later than the callback is called, so the events are
		// polled for.
		await expect.poll(() => events).toEqual(heard.map((progress) => `aloud ${progress}`));
		expect(timeline.toJSON()).toMatchObject({
			approximateDurationMs: 3217,
			mediaObjectRefTypes: ["TTS_CONTENT_BLOCK"],
			syncMediaFormat: "CONTENT_BLOCK_TTS",
		});
	});

	it("leads from every character to its place in the text and back", async () => {
		// The pieces form the sixth document, so that sentences which cross block borders are
		// followed too.
		const line = [" I don", "'", "t  go. ", " So", "it is "];
		const pieces = line.map((text, index) => ({ text, isFragment: index > 0 }));
		const { publication } = createSpokenBook([...documents, pieces]);
		const timeline = await TtsSyncMediaTimelineBuilder.createTimeline(publication.getSpine());
		for (const [index, { ref }] of timeline.getSegments().entries()) {
			for (const [charIndex, character] of Array.from(ref.text.value).entries()) {
				// The time at which this character begins, counted from the start of its segment.
				const position = new SyncMediaTimelinePosition(timeline, index, charIndex * (60_000 / 727));
				const location = await timeline.fetchContentLocation(position);
				const [, indexInSpine, blockId, charOffset] = /(\d+)\/(\d+):(\d+)/.exec(String(location)) ?? [];
				const found = [...documents, line][Number(indexInSpine)]?.[Number(blockId)]?.charAt(
					Number(charOffset),
				);
				// A blank in the spoken text may stand for a line break or a tab in the source, so
				// white space is evened out before comparing.
				expect(found?.replace(/\s/, " ")).toBe(character);
				const positionAgain = await timeline.fetchTimelinePosition(location);
				expect(positionAgain.toJSON()).toEqual(position.toJSON());
			}
		}
	});

	it("finds what is spoken next where nothing is spoken", async () => {
		const { publication } = createSpokenBook(documents);
		const timeline = await TtsSyncMediaTimelineBuilder.createTimeline(publication.getSpine());
		// Turns a range into pairs of segment index and milliseconds; the reversal puts the index
		// first. Characters 14 to 19 of the first block are a line break, a blank and "How". They
		// start at segment 1 and end after three spoken characters: 3 × 82.53 is 247.59, rounded
		// to 248.
		const find = async (location: IContentLocation | undefined) => {
			const { end, start } = await timeline.fetchTimelineRange(location as IContentLocation);
			return [start, end].map((position) => Object.values(position.toJSON()).reverse());
		};
		const [empty, first, , , last]: IReaderDocument[] = publication.getSpine();
		const block = async (document: IReaderDocument | undefined, id: number) =>
			(await document?.fetchContentBlockTree())?.getContentBlockById(id);
		expect(await find(empty?.getContentLocation())).toEqual([
			[0, 0],
			[0, 0],
		]);
		// White space between two sentences belongs to the second one.
		expect(await find((await block(first, 0))?.getContentLocation(14, 5))).toEqual([
			[1, 0],
			[1, 248],
		]);
		expect(await find((await block(last, 0))?.getContentLocation())).toEqual([
			[5, 0],
			[6, 0],
		]);
		// Index 6 is one past the last segment and means the end of the timeline. It leads to 18,
		// the full length of the last block, and so behind the blank that follows "end.".
		const end = new SyncMediaTimelinePosition(timeline, 6, 0);
		expect(String(await timeline.fetchContentLocation(end))).toBe("4/0:18-18");
		const foreign = createSpokenBook([["a"]]).publication.documents[0]?.getContentLocation();
		await expect(find(foreign)).rejects.toThrow("The location does not target this publication");
	});

	it("leaves out documents that can't be read, and is refused without any text", async () => {
		const errors: unknown[] = [];
		// The logger is shared, so the errors are collected here and the console logger is put
		// back at the end of the test.
		Logger.setLogger({ logError: (error) => errors.push(error), logInfo() {}, logWarning() {} });
		const create = (parts: Parameters<typeof createSpokenBook>[0]) =>
			TtsSyncMediaTimelineBuilder.createTimeline(createSpokenBook(parts).publication.getSpine());
		expect((await create([null, ["a"]])).getSegments()).toHaveLength(1);
		expect(errors).toEqual([new Error("unreadable")]);
		// When no text is left at all, the reading error comes out in place of the complaint about
		// missing segments.
		await expect(create([null, [" "]])).rejects.toThrow("unreadable");
		await expect(create([[" "]])).rejects.toThrow("The resulting SyncMediaTimeline have no segments.");
		await expect(create([])).rejects.toMatchObject({ errorType: "READER_DOCUMENTS_EMPTY" });
		Logger.setLogger(new ConsoleLogger());
	});

	it("is not made for a publication that was closed meanwhile", async () => {
		const { publication } = createSpokenBook([["a"]]);
		// Not awaited, so that the publication is destroyed while the builder is still at work.
		const timeline = TtsSyncMediaTimelineBuilder.createTimeline(publication.getSpine());
		publication.destroy();
		await expect(timeline).rejects.toMatchObject({ errorType: "ABORTED" });
	});
});
