/// <reference types="vite/client" />
import { describe, expect, it } from "vitest";
import { ReadingSystemEngine } from "../../src/engine/ReadingSystemEngine.ts";
import { SegmentContentRange } from "../../src/engine/syncmedia/SegmentContentRange.ts";
import { SyncMediaTimelinePosition } from "../../src/engine/timelines/SyncMediaTimelinePosition.ts";
import { PdfReaderPublication } from "../../src/pdf/PdfReaderPublication.ts";
import { createPdf } from "../support/createPdf.ts";
import { openPdf } from "../support/openPdf.ts";

/**
 * Opens the bytes as a publication and builds the read-aloud timeline over its whole spine, so
 * segment indexes run on across pages.
 */
async function openTimeline(bytes: Uint8Array) {
	const publication = new PdfReaderPublication(await openPdf(bytes), new ReadingSystemEngine());
	const timeline = await publication.createTtsSyncMediaTimeline(publication.getSpine());
	return { publication, timeline };
}

it("reads a PDF aloud from any place of a page", async () => {
	const { publication, timeline } = await openTimeline(
		createPdf({
			pages: [
				{
					texts: [
						{ text: "One. Two", x: 100, y: 700 },
						{ text: "three", x: 100, y: 600 },
					],
				},
				{},
				{ texts: [{ text: "Four", x: 100, y: 700 }] },
			],
		}),
	);
	const texts = timeline.getSegments().map(({ ref }) => ref.text.value);
	expect(texts).toEqual(["One.", "Two", "three", "Four"]);
	// The first pair of numbers places a point across the page, the second pair down it. A point
	// on a word finds that word, and one in empty space finds the next in reading order: 400
	// across and 90 down is behind "Two" and gives "three". Page 2 is empty, so it leads on to
	// "Four" on page 3.
	for (const [fragment, expected] of [
		["page=1", "One."],
		["page=1&highlight=105,105,90,90", "One."],
		["page=1&highlight=170,170,90,90", "Two"],
		["page=1&highlight=400,400,90,90", "three"],
		["page=1&highlight=100,100,150,150", "three"],
		["page=1&highlight=600,600,800,800", "Four"],
		["page=2", "Four"],
	]) {
		const position = await timeline.fetchTimelinePosition(`#${fragment}`);
		// The fragment is in both strings so that a failure tells which case it was.
		expect(`${fragment} ${texts[position.getSegmentIndex()]}`).toBe(`${fragment} ${expected}`);
	}
	const page = await publication.getSpine()[0]?.fetchContentLocationForEntireDocument();
	const { end, start } = await timeline.fetchTimelineRange(page ?? "");
	// Page 1 holds segments 0 to 2. The range ends in segment 3, the first one behind the page.
	expect([start, end].map((position) => position.getSegmentIndex())).toEqual([0, 3]);
});

/** Some programs write a line as it stands on the page, from left to right. */
it.each([
	["left to right", "dcba"],
	["right to left", "abcd"],
])("reads Hebrew in order, and from any place, that is written from %s", async (_, written) => {
	// A letter's place depends on the letter alone: "a" is at 500 and "d" at 200, on both lines.
	// The two cases thus look the same on the page and differ just in the order within the file.
	const texts = [700, 600].flatMap((y) =>
		Array.from(written, (letter) => ({ text: letter.repeat(3), x: 500 - 100 * "abcd".indexOf(letter), y })),
	);
	const { timeline } = await openTimeline(createPdf({ isHebrew: true, pages: [{ texts }] }));
	const words = timeline.getSegments().map(({ ref }) => ref.text.value);
	expect(words.join(" ")).toBe("אאא בבב גגג דדד אאא בבב גגג דדד");
	// Goes from a position to a place on the page and back, which must give the same segment and
	// offset.
	for (const index of words.keys()) {
		const position = new SyncMediaTimelinePosition(timeline, index, 0);
		const location = await timeline.fetchContentLocation(position);
		expect((await timeline.fetchTimelinePosition(location)).toJSON()).toEqual(position.toJSON());
	}
	expect((await timeline.fetchTimelinePosition("#page=1")).getSegmentIndex()).toBe(0);
});

it("knows where a sentence stands whichever way it runs", async () => {
	const angles = [0, 90, 180, 270];
	// The words start 200 points apart, so that none reaches into another however it is turned.
	const texts = angles.map((angle, index) => ({ text: "Lighthouse", x: 300, y: 100 + 200 * index, angle }));
	const { timeline } = await openTimeline(createPdf({ pages: [{ texts }] }));
	const ranges = new SegmentContentRange(timeline);
	const covered = await Promise.all(
		angles.map(async (_, index) => {
			// Half the duration gives a place in the middle of the word, away from edges where
			// rounding could decide.
			const middle = (timeline.getSegments()[index]?.getApproximateDurationMs() ?? 0) / 2;
			const location = await timeline.fetchContentLocation(
				new SyncMediaTimelinePosition(timeline, index, middle),
			);
			return (await ranges.fetch(index))?.contains(location);
		}),
	);
	expect(covered).toEqual([true, true, true, true]);
});

/**
 * The pattern yields just the files that exist, and without any of them the tests below are
 * skipped.
 */
const files = import.meta.glob<string>(
	"../../samples/pdfs/{TAMReview,rotation,standard_fonts,vertical}.pdf",
	{ query: "?url", import: "default", eager: true },
);

describe.skipIf(Object.keys(files).length === 0)("The sentences of a real PDF", () => {
	it.each(Object.entries(files))("are found again by their places: %s", async (_, url) => {
		const { timeline } = await openTimeline(new Uint8Array(await (await fetch(url)).arrayBuffer()));
		const numberOfSegments = timeline.getSegments().length;
		// Tests at most 50 segments spread over the file: 120 segments give steps of 3 and 40
		// checks.
		for (let index = 0; index < numberOfSegments; index += Math.ceil(numberOfSegments / 50)) {
			const position = new SyncMediaTimelinePosition(timeline, index, 0);
			const location = await timeline.fetchContentLocation(position);
			expect((await timeline.fetchTimelinePosition(location)).toJSON()).toEqual(position.toJSON());
		}
	});
});
