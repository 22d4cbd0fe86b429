/*
 * Measures how long chapters are counted, searched and split into blocks, and how long the
 * numbering of a whole book takes. The walks through a chapter come as work in steps: `runWhole`
 * takes all steps at once for the pure time, while `BackgroundWork` is used where the page must
 * stay responsive. Comparing a text with one twice as long shows whether the cost grows in step
 * with the length.
 */
import { BackgroundWork, type StepwiseWork } from "../src/engine/support/BackgroundWork.ts";
import { contentRootOf } from "../src/epub/documents/dom/domPositions.ts";
import { ContentBlockTreeBuilder } from "../src/epub/publication/blocks/ContentBlockTreeBuilder.ts";
import {
	packContentBlockHeaders,
	unpackContentBlockHeaders,
} from "../src/epub/publication/blocks/contentBlockHeaders.ts";
import {
	EpubCharacterCounter,
	type EpubUnitCounter,
	EpubWordCounter,
} from "../src/epub/publication/timelines/unitCounters.ts";
import { countUnits, countUnitsBefore, findUnit } from "../src/epub/publication/timelines/unitWalk.ts";
import { openArchive } from "../test/epub/publication/openBook.ts";
import { type Benchmark, type Figure, fastest, results } from "./measure.ts";
import { findSample } from "./pageTools.ts";
import { createChapter } from "./texts.ts";

function parseChapter(length: number) {
	const document = new DOMParser().parseFromString(createChapter(length), "application/xhtml+xml");
	// A chapter without a content root throws, so that no walk over nothing is timed.
	const contentRoot = contentRootOf(document);
	if (!contentRoot) {
		throw new Error("no content");
	}
	return { contentRoot, document };
}

/** Of the tasks that the page runs meanwhile. */
async function measureLongestTask(run: () => Promise<unknown>): Promise<number> {
	let longest = 0;
	let last = performance.now();
	// Each message is a task of its own that sends the next one, so a gap between two shows how
	// long other work held the thread. Messages at 0, 1 and 41 ms give 40.
	const { port1, port2 } = new MessageChannel();
	port1.onmessage = () => {
		const now = performance.now();
		longest = Math.max(longest, now - last);
		last = now;
		port2.postMessage(null);
	};
	port2.postMessage(null);
	await run();
	// Lets a waiting message arrive, so that the last stretch of the work is counted too.
	await new Promise((resolve) => setTimeout(resolve));
	// Ends the exchange of messages, which would otherwise go on and disturb later benchmarks.
	port1.close();
	return longest;
}

/** Without the pauses that the page gets. */
function runWhole(work: StepwiseWork<unknown>): void {
	// The condition does the work, one step at a time, and the value of the last step is dropped.
	while (!work.next().done);
}

async function measureCounting(counter: EpubUnitCounter, of: string): Promise<Figure[]> {
	const { contentRoot } = parseChapter(1_000_000);
	const { contentRoot: twice } = parseChapter(2_000_000);
	// The work is created inside the run, because a finished one has no steps left to repeat.
	const time = await fastest(() => runWhole(countUnits(contentRoot, counter)), 20);
	const timeOfTwice = await fastest(() => runWhole(countUnits(twice, counter)), 20);
	// Slowed for the longest task alone. The speed is set back afterwards, so that the next
	// measurement is not slowed as well.
	await window.slowDown(6);
	const longest = await measureLongestTask(() => new BackgroundWork().run(countUnits(contentRoot, counter)));
	await window.slowDown(1);
	// Cost in step with the length gives a ratio of 2, cost that grows with its square gives 4.
	return [
		{ of, value: time, unit: "ms" },
		{ of: `${of} of twice the text`, value: timeOfTwice / time, unit: "times", limit: 2.2 },
		{ of: `${of}, longest task, slowed 6 times`, value: longest, unit: "ms", limit: 50 },
	];
}

export const benchmarks: Benchmark[] = [
	{
		name: "Chapter of 1 MB: counting",
		// The second counter waits for the first, so neither runs while the other is timed.
		run: async () => [
			...(await measureCounting(new EpubCharacterCounter(), "characters")),
			...(await measureCounting(new EpubWordCounter(), "words")),
		],
	},
	{
		name: "Chapter of 1 MB: a position near its end",
		async run() {
			const { contentRoot } = parseChapter(1_000_000);
			const counter = new EpubCharacterCounter();
			const find = () => findUnit(contentRoot, counter, 900_000, "start");
			// Found once beforehand, because the way back from a place to its number needs the
			// place as its input.
			const point = await new BackgroundWork().run(find());
			return [
				{ of: "its place", value: await fastest(() => runWhole(find())), unit: "ms" },
				{
					of: "of a place",
					value: await fastest(() => runWhole(countUnitsBefore(contentRoot, counter, point, "start"))),
					unit: "ms",
				},
			];
		},
	},
	{
		name: "Chapter of 1 MB: its blocks",
		async run() {
			const { document } = parseChapter(1_000_000);
			const { document: twice } = parseChapter(2_000_000);
			// A new builder each time, so that no run can profit from the one before.
			const build = (source: Document) => new ContentBlockTreeBuilder().build(source);
			// Packed outside the timing: the last figure is for unpacking only.
			const packed = packContentBlockHeaders(build(document));
			const time = await fastest(() => results.push(build(document).length), 20);
			const timeOfTwice = await fastest(() => results.push(build(twice).length), 20);
			return [
				{ of: "found", value: time, unit: "ms" },
				{ of: "found in twice the text", value: timeOfTwice / time, unit: "times", limit: 2.2 },
				{
					of: "read from the packed list",
					value: await fastest(() => results.push(unpackContentBlockHeaders(packed).length)),
					unit: "ms",
				},
			];
		},
	},
	{
		name: "Numbering the characters of moby-dick-mo",
		async run() {
			const { readerPublication, close } = await openArchive(await findSample("books/moby-dick-mo.epub"));
			const spine = readerPublication.getSpine();
			const figures: Figure[] = [];
			const build = (serializedData = "") =>
				readerPublication.createContentPositionTimeline(spine, { unit: "CHARACTERS", serializedData });
			let stored = "";
			const start = performance.now();
			// The counted time includes the short wait with which `measureLongestTask` ends.
			const longest = await measureLongestTask(async () => {
				// Kept for the last figure, which passes it to `build` again in place of counting
				// afresh.
				stored = (await build()).toSerializedData();
			});
			figures.push(
				{ of: "counted", value: performance.now() - start, unit: "ms" },
				{ of: "longest task", value: longest, unit: "ms", limit: 50 },
				{ of: "given back by the host", value: await fastest(() => build(stored)), unit: "ms" },
			);
			// The archive stays open until the last timed build has been awaited.
			close();
			return figures;
		},
	},
];
