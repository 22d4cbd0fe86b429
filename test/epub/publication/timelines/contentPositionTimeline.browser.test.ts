/*
 * Checks how positions counted in characters or words map to places in a book and back. The tests
 * write small books from strings, open them and ask the reader publication for a timeline over the
 * spine or a part of it. They go from lengths through single positions and ranges to building,
 * where saved data, unreadable documents and closing come in. Console errors are collected in an
 * array that is emptied before each test, and the latest opened book is closed after it.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { EpubContentPositionTimelineOptions } from "../../../../src/epub/publication/timelines/buildEpubContentPositionTimeline.ts";
import { openBook, writeBook } from "../openBook.ts";

const logged: string[] = [];
let closeBook = () => {};
beforeEach(() => {
	logged.length = 0;
	vi.spyOn(console, "error").mockImplementation((value) => void logged.push(String(value)));
	vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => {
	vi.restoreAllMocks();
	closeBook();
	closeBook = () => {};
});

async function open(chapters: Record<string, string>) {
	const { engine, readerPublication } = await openBook(writeBook(chapters));
	closeBook = () => engine.destroy();
	return readerPublication;
}

async function openTimeline(body: string, options?: EpubContentPositionTimelineOptions) {
	const readerPublication = await open({ "a.xhtml": body });
	return readerPublication.createContentPositionTimeline(readerPublication.getSpine(), options);
}

const words = { unit: "WORDS" } as const;
/**
 * Mixes what is hard to count: white space across elements and at both ends, words split by tags,
 * a comment or a line break, an empty paragraph, and a character that takes two UTF-16 units.
 */
const text = `\n <p>The <b>quick</b>\u00a0 brown<i><u> f</u>ox</i>\n</p> <p/>
	<div>jumps<br/>o\u{1f40b}<!-- whale -->ver <span> <em>\u{1f40b}\u{1f40b}</em></span></div>the lazy<p>  dog</p>  `;

describe("the length of a document", () => {
	// The last two columns are the lengths in characters and in words. By default a run of white
	// space counts once, even across a tag, and a leading one not at all, so the third row gives 5
	// characters. With one more space at its end, PRESERVE gives 9 and IGNORE 3. A whale is one
	// character, a picture is 50 characters or 10 words, and a document with nothing to read still
	// has length 1.
	it.each([
		["<p>abc</p><p>def</p>", {}, 6, 2],
		["<p>abc</p>\n<p>def  </p>", {}, 7, 2],
		["  a <b> b</b> c", {}, 5, 3],
		["  a <b> b</b> c ", { whitespaceBehaviour: "PRESERVE" }, 9, 3],
		["  a <b> b</b> c ", { whitespaceBehaviour: "IGNORE" }, 3, 3],
		["a\u{1f40b}<i>b</i><p>c</p>", {}, 4, 2],
		["<picture><img/></picture><svg xmlns='http://www.w3.org/2000/svg'><text>a</text></svg>", {}, 100, 20],
		["a<video>b</video><img/>", { imageElementWeight: 3 }, 55, 15],
		["<script>a</script><style>b</style>", {}, 1, 1],
		["", {}, 1, 1],
	])("%j %j", async (body, mappingOptions, characters, numberOfWords) => {
		const timeline = await openTimeline(body, { unit: "CHARACTERS", mappingOptions });
		expect([timeline.getUnit(), timeline.getLength()]).toEqual(["CHARACTERS", characters]);
		// The next call replaces closeBook, which would leave this first book open.
		closeBook();
		// The word timeline is built without mapping options, so a row with its own image weight
		// can't be compared.
		if (!("imageElementWeight" in mappingOptions)) {
			expect((await openTimeline(body, words)).getLength()).toBe(numberOfWords);
		}
	});
});

describe("a position", () => {
	it.each<EpubContentPositionTimelineOptions | undefined>([
		undefined,
		{ unit: "CHARACTERS", mappingOptions: { whitespaceBehaviour: "PRESERVE" } },
		{ unit: "CHARACTERS", mappingOptions: { whitespaceBehaviour: "IGNORE" }, fetchWithLowPriority: true },
		words,
	])("leads to a place that leads back, as does its locator: %j", async (options) => {
		const timeline = await openTimeline(text, options);
		// One more than the length, since the end of the last unit is a position too.
		const positions = Array.from({ length: timeline.getLength() + 1 }, (_, position) => position);
		const found = await Promise.all(
			positions.map(async (position) => {
				const location = await timeline.fetchContentLocation(position);
				return [
					await timeline.fetchTimelinePosition(location),
					await timeline.fetchTimelinePosition(String(location.getLocator())),
				];
			}),
		);
		expect(found).toEqual(positions.map((position) => [position, position]));
	});

	// The numbers are words, then characters. At /4/2/1:2 the word isn't over, because the bold e
	// belongs to it, so two characters are counted but no word. Behind all text there are 7
	// characters, 50 for the drawing and 1 for x, which makes 58, and 2 + 10 + 1 = 13 words.
	it.each([
		["in a word", "/4/2/1:1", 0, 1],
		["at the end of a text that goes on", "/4/2/1:2", 0, 2],
		["before an inline element", "/4/2/2", 0, 2],
		["at the end of a paragraph", "/4/2/3:4", 2, 7],
		["before a picture", "/4/4", 2, 7],
		["in a picture", "/4/4/2/1:1", 2, 7],
		["behind all text", "/4/8", 13, 58],
	])("%s counts what lies before it", async (_, path, word, character) => {
		const svg = `<svg xmlns="http://www.w3.org/2000/svg"><text>map</text></svg>`;
		const readerPublication = await open({ "a.xhtml": `<p>on<b>e</b> two</p>${svg}<p>x</p>` });
		const spine = readerPublication.getSpine();
		const find = async (options?: EpubContentPositionTimelineOptions) =>
			(await readerPublication.createContentPositionTimeline(spine, options)).fetchTimelinePosition(
				`#epubcfi(/6/2!${path})`,
			);
		expect([await find(words), await find()]).toEqual([word, character]);
	});

	it("stands for the units that a reader sees there", async () => {
		const readerPublication = await open({
			"a.xhtml": "<p>one <b>t</b>wo</p><ul><li>three<ul><li>four</li></ul></li></ul>",
			"b.xhtml": "five<img/>six",
		});
		const timeline = await readerPublication.createContentPositionTimeline(
			readerPublication.getSpine(),
			words,
		);
		// Without an end the range covers one unit, so it reads back as start to start + 1.
		const read = async (start: number, end?: number) => {
			const range = await timeline.fetchContentLocationAsRange(start, end);
			expect(await timeline.fetchTimelineRange(range)).toEqual({ start, end: end ?? start + 1 });
			return (await range.fetchContentResolver()).getTextContent();
		};
		// The picture takes the ten words from 5 to 14, so "six" is word 15.
		expect(await Promise.all([0, 1, 2, 3, 4, 15].map((word) => read(word)))).toEqual([
			"one",
			"two",
			"three",
			"four",
			"five",
			"six",
		]);
		expect(await read(1, 3)).toBe("twothree");
		expect((await timeline.fetchContentLocationAsRange(3, 5)).getReaderDocuments()).toHaveLength(2);
		expect((await timeline.fetchContentLocationAsRange(2, 2)).isRange()).toBe(false);
		// Positions out of bounds are moved to the nearest end, here 16 and 0.
		const end = await timeline.fetchContentLocation(99);
		expect(end.getLocator()).toEqual((await timeline.fetchContentLocationAsRange(16)).getLocator());
		expect((await timeline.fetchContentLocation(-1)).getLocator()).toEqual(
			(await timeline.fetchContentLocation(0)).getLocator(),
		);
	});

	it("of a document outside the timeline is that of the next one in it", async () => {
		const readerPublication = await open(
			Object.fromEntries("abcde".split("").map((name) => [`${name}.xhtml`, "<p>text</p>"])),
		);
		const spine = readerPublication.getSpine();
		// Only b and d are in the timeline, at 0 to 4 and 4 to 8. So a leads to the start of b, c
		// to that of d, and e, with nothing after it, to the end.
		const inTimeline = spine.filter((_, index) => index === 1 || index === 3);
		const timeline = await readerPublication.createContentPositionTimeline(inTimeline);
		const locations = spine.map((readerDocument) => readerDocument.getContentLocation());
		expect(await Promise.all(locations.map((location) => timeline.fetchTimelinePosition(location)))).toEqual([
			0, 0, 4, 4, 8,
		]);
		expect(locations.map((location) => timeline.intersectsContentLocation(location))).toEqual([
			false,
			true,
			false,
			true,
			false,
		]);
		const [first, second, , , last] = locations;
		const range = async (location = first) => timeline.fetchTimelineRange(location ?? {});
		// A place alone gives an empty range, even in a document of the timeline. Only the range
		// from a to e spans it.
		expect(await range()).toEqual({ start: 0, end: 0 });
		expect(await range(first && last && first.createRangeTo(last))).toEqual({ start: 0, end: 8 });
		expect(await range(second)).toEqual({ start: 0, end: 0 });
	});

	it("in a chapter that is a drawing has a place", async () => {
		const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><text>a</text></svg>`;
		const readerPublication = await open({ "a.svg": svg, "b.xhtml": "<p>b</p>" });
		const spine = readerPublication.getSpine();
		const timeline = await readerPublication.createContentPositionTimeline(spine);
		expect(timeline.getLength()).toBe(51);
		const location = await timeline.fetchContentLocation(7);
		expect(location.getReaderDocuments()).toEqual([spine[0]]);
		// A drawing is one place for all its 50 units, so position 7 leads back to its start.
		expect(await timeline.fetchTimelinePosition(location)).toBe(0);
		const entire = await spine[0]?.fetchContentLocationForEntireDocument();
		expect(entire && (await timeline.fetchTimelineRange(entire))).toEqual({ start: 0, end: 50 });
	});
});

describe("building a timeline", () => {
	const chapters = { "a.xhtml": "<p>one</p>", "b.xhtml": "<p>two three</p>" };

	it("is spared when the host gives the earlier answer back", async () => {
		const readerPublication = await open(chapters);
		const spine = readerPublication.getSpine();
		const options = { mappingOptions: { imageElementWeight: 9 }, unit: "WORDS" } as const;
		const progress: number[] = [];
		const build = async (changed: EpubContentPositionTimelineOptions, documents = spine) => {
			progress.length = 0;
			const timeline = await readerPublication.createContentPositionTimeline(documents, changed, (part) =>
				progress.push(part),
			);
			return timeline.toSerializedData();
		};
		const serializedData = await build(options);
		expect(progress).toEqual([0, 0.5, 1]);
		// The name plays no part in the match, and the single report of 1 shows that the documents
		// weren't counted again.
		expect(await build({ ...options, name: "again", serializedData })).toBe(serializedData);
		expect([progress, logged]).toEqual([[1], []]);

		const refused: [EpubContentPositionTimelineOptions, typeof spine?][] = [
			[{ ...options, serializedData: `A${serializedData.slice(1)}` }],
			[{ unit: "WORDS", serializedData }],
			[{ unit: "WORDS", mappingOptions: options.mappingOptions, serializedData }],
			[{ ...options, serializedData }, spine.slice(1)],
		];
		for (const [index, given] of refused.entries()) {
			await build(...given);
			expect(progress[0]).toBe(0);
			expect(logged).toHaveLength(index + 1);
		}
		expect(new Set(logged)).toEqual(
			new Set([
				"[lumestra.readingsystem.formatadapter.epub] INVALID_SERIALIZED_TIMELINE_DATA :: " +
					"Failed to deserialize timeline, creating new timeline",
			]),
		);
	});

	it("goes on when a document can't be read, and ends when the book is closed", async () => {
		// The manifest names c.xhtml but no such file is written, so reading it fails.
		const { engine, readerPublication } = await openBook({
			...writeBook(chapters, {
				manifest: `<item id="c" href="c.xhtml" media-type="application/xhtml+xml"/>`,
				spine: `<itemref idref="c"/><itemref idref="a.xhtml"/><itemref idref="b.xhtml"/>`,
			}),
		});
		closeBook = () => engine.destroy();
		const spine = readerPublication.getSpine();
		const timeline = await readerPublication.createContentPositionTimeline(spine, words);
		// The unreadable document counts as one word, like an empty one, beside the three real
		// words.
		expect(timeline.getLength()).toBe(4);
		expect(logged).toEqual([expect.stringContaining("RESOURCE_NOT_FOUND")]);

		const progress: number[] = [];
		const building = readerPublication.createContentPositionTimeline(spine, words, (part) => {
			progress.push(part);
			if (part > 0) {
				readerPublication.destroy();
			}
		});
		await expect(building).rejects.toThrow("ABORTED");
		// The document that failed is passed without a report of 1/3, so the first report after 0
		// is 2/3.
		expect(progress).toEqual([0, 2 / 3]);
		// One entry for each build, from c.xhtml. The abort itself isn't logged.
		expect(logged).toHaveLength(2);
	});

	it("refuses other units and lists", async () => {
		const readerPublication = await open(chapters);
		const spine = readerPublication.getSpine();
		// An options object has to name its unit. A missing one throws at once, whereas an empty
		// list rejects the promise.
		expect(() => readerPublication.createContentPositionTimeline(spine, {})).toThrow(
			"UNSUPPORTED_CONTENT_POSITION_TIMELINE_UNIT :: undefined",
		);
		await expect(readerPublication.createContentPositionTimeline([])).rejects.toThrow(
			"READER_DOCUMENTS_EMPTY",
		);
	});
});
