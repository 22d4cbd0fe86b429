/// <reference types="vite/client" />
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { EpubOcfResourceProvider } from "../../../src/containers/epub/EpubOcfResourceProvider.ts";
import type { ISyncMediaObjectRendererRuntimeCallbacks } from "../../../src/engine/contracts/timelines.ts";
import { SyncMediaTimelinePosition } from "../../../src/engine/timelines/SyncMediaTimelinePosition.ts";
import { EpubMediaOverlayTextRenderer } from "../../../src/epub/publication/mediaoverlays/EpubMediaOverlayTextRenderer.ts";
import { writeContainer, writePackage } from "../../containers/epub/createBook.ts";
import { buildZip } from "../../containers/zip/buildZip.ts";
import { createPageContext, loadPublication, openBook } from "./openBook.ts";

const books = import.meta.glob<string>("../../../samples/books/moby-dick-mo.epub", {
	query: "?url",
	import: "default",
	eager: true,
});

/**
 * Holds error messages without their leading "[...] " part; warnings are silenced and not kept.
 */
const log: string[] = [];
let close = () => {};
beforeEach(() => {
	log.length = 0;
	vi.spyOn(console, "error").mockImplementation((error) => log.push(String(error).replace(/^\[.*?\] /, "")));
	vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => {
	// Closes the book while the console is still mocked, so that messages from closing don't reach
	// the real one.
	close();
	close = () => {};
	vi.restoreAllMocks();
});

/** Chapters by name, each with the name of its overlay; the overlays hold these lines. */
async function openNarration(
	chapters: Record<string, [body: string, overlay: string]>,
	overlays: Record<string, string>,
) {
	// The order of the keys becomes the order of the spine.
	const names = Object.keys(chapters);
	const files: Record<string, string> = {};
	for (const [name, [body]] of Object.entries(chapters)) {
		files[`OEBPS/${name}.xhtml`] =
			`<html xmlns="http://www.w3.org/1999/xhtml"><head><title>T</title></head><body>${body}</body></html>`;
	}
	for (const [name, lines] of Object.entries(overlays)) {
		files[`OEBPS/${name}.smil`] = `<smil xmlns="http://www.w3.org/ns/SMIL"><body>${lines}</body></smil>`;
	}
	// The items "x", "y" and "lost" are in the manifest whether or not `overlays` has a file for
	// them, so "lost" stands for a declared file that can't be read. An overlay named otherwise,
	// such as "none", refers to no item. "a.mp3" has neither an item nor a file.
	const book = await openBook({
		manifest: [
			...names.map(
				(name) =>
					`<item id="${name}" href="${name}.xhtml" media-type="application/xhtml+xml" media-overlay="${chapters[name]?.[1]}"/>`,
			),
			...["x", "y", "lost"].map(
				(name) => `<item id="${name}" href="${name}.smil" media-type="application/smil+xml"/>`,
			),
		].join(""),
		spine: names.map((name) => `<itemref idref="${name}"/>`).join(""),
		files,
	});
	close = () => book.engine.destroy();
	return book;
}

/**
 * Without `audio` the pair has just its text, as the empty string stops the `&&`.
 */
const line = (text: string, audio = "") =>
	`<par><text src="${text}"/>${audio && `<audio src="a.mp3" ${audio}/>`}</par>`;
const clip = (begin: number, end: number) => `clipBegin="${begin}s" clipEnd="${end}s"`;

describe("the timeline of media overlays", () => {
	it("is in reading order, with each file once", async () => {
		// The overlay "x" serves the chapters "one" and "three", names them in the wrong order and
		// nests a `<seq>`. It also mentions "two.xhtml", whose overlay is "y", and that line has
		// to be dropped. The chapter "four" adds no segments, because its overlay is lost.
		const { readerPublication } = await openNarration(
			{ one: ["", "x"], two: ["", "y"], three: ["", "x"], four: ["", "lost"] },
			{
				x: `${line("three.xhtml#c%C3%A9", clip(0.5, 0.75))}<seq>${line("one.xhtml#a", clip(1, 0.5))}${line("one.xhtml#b")}</seq>${line("two.xhtml#d")}`,
				y: line("two.xhtml#e", `clipBegin="2s"`) + line("two.xhtml", clip(0, 0)),
			},
		);
		// Counted in sixths below. After 0 and 1, "y" arriving first gives 2 and then 4, whereas
		// "x", which counts for two chapters, gives 3 and then 4.
		const progress: number[] = [];
		const timeline = await readerPublication.createMediaOverlaySyncMediaTimeline(
			readerPublication.getSpine(),
			{},
			(value) => progress.push(value),
		);
		const json = JSON.parse(JSON.stringify(timeline));
		// Shortens a reference to one string. "#a 0,1/0" is the first node in the container with
		// the path 0,1: the `<seq>`, which is child 1 of the body.
		const shorten = ({
			type,
			moContainerPath,
			moNodeIndex,
			selector,
			startMs,
			endMs,
		}: Record<string, unknown>) =>
			type === "AUDIO" ? `${startMs}-${endMs}` : `${selector} ${moContainerPath}/${moNodeIndex}`;
		// Segments follow the spine and, within a chapter, the overlay. The clip from 500 to 750
		// has a fixed duration of 250. One that ends before it begins, has no end or is empty
		// counts as 0 and unknown until its duration gets updated. The selector of "c%C3%A9" is
		// decoded.
		expect(
			json.segments.map(({ readerDocumentIndexInSpine, refs, approximateDurationMs, durationType }: never) =>
				[readerDocumentIndexInSpine, ...(refs as []).map(shorten), approximateDurationMs, durationType].join(
					" ",
				),
			),
		).toEqual([
			"0 #a 0,1/0 1000-500 0 UNKNOWN",
			"0 #b 0,1/1 0 UNKNOWN",
			"1 #e 0/0 2000-null 0 UNKNOWN",
			"1  0/1 0-0 0 UNKNOWN",
			"2 #cé 0/0 500-750 250 FIXED",
		]);
		// The overlays come first among the media objects, then the audio file, which is listed
		// once for its four clips. The lost overlay is absent.
		expect(json).toMatchObject({
			approximateDurationMs: 250,
			syncMediaFormat: "EPUB_MEDIA_OVERLAY",
			mediaObjectRefTypes: ["AUDIO", "MO_TEXT"],
			mediaObjects: ["x.smil", "y.smil", "a.mp3"].map((name) => ({
				durationMs: null,
				resourceMetadata: { url: `test://book/OEBPS/${name}` },
			})),
		});
		// Either of the two files may arrive first, and one is that of two chapters.
		expect([
			[0, 1, 2, 4, 5, 6],
			[0, 1, 3, 4, 5, 6],
		]).toContainEqual(progress.map((value) => Math.round(value * 6)));
		// None of these errors stops the timeline from being made. The missing audio file is
		// reported once, not per clip.
		expect(log).toEqual([
			expect.stringContaining("RESOURCE_NOT_FOUND :: OEBPS/lost.smil"),
			'INVALID_MEDIA_OVERLAY :: Media Overlay file "test://book/OEBPS/x.smil" has a <text> element that refers to document "two.xhtml#d". But no such document exists, or its manifest item has an incorrect "media-overlay" attribute.',
			expect.stringContaining("RESOURCE_NOT_FOUND :: OEBPS/a.mp3"),
		]);
		// Segment 2 had a duration of 0, so the total rises from 250 to 5250. The offset of
		// segment 4 is the sum of those before it, 0 + 0 + 5000 + 0, plus 100 within the segment.
		timeline.updateSegmentDuration(2, 5000);
		expect(timeline.getApproximateDurationMs()).toBe(5250);
		expect(timeline.getApproximateOffsetMs(new SyncMediaTimelinePosition(timeline, 4, 100))).toBe(5100);
	});

	it("has the files that are meant by wrong names", async () => {
		const chapters = ["Chapter #1.xhtml", "Text/two.xhtml"];
		const manifest = chapters.map(
			(path, index) =>
				`<item id="c${index}" href="${path}" media-type="application/xhtml+xml" media-overlay="x"/>`,
		);
		// The first name has a "#" of its own in front of the one that starts the fragment. The
		// second lacks its folder and has its extension in capitals. The audio files are in the
		// archive but not in the manifest.
		const lines = ["Chapter #1.xhtml#a", "two.XHTML#b"].map(
			(text, index) => `<par><text src="${text}"/><audio src="Track #${index + 1}.mp3"/></par>`,
		);
		const archive = buildZip([
			{ path: "META-INF/container.xml", data: writeContainer("content.opf") },
			{
				path: "content.opf",
				data: writePackage({
					manifest: `${manifest.join("")}<item id="x" href="x.smil" media-type="application/smil+xml"/>`,
					spine: `<itemref idref="c0"/><itemref idref="c1"/>`,
				}),
			},
			{
				path: "x.smil",
				data: `<smil xmlns="http://www.w3.org/ns/SMIL"><body>${lines.join("")}</body></smil>`,
			},
			...[...chapters, "Track #1.mp3", "Track #2.mp3"].map((path) => ({ path, data: "" })),
		]);
		const container = await EpubOcfResourceProvider.createFromArrayBuffer(archive.buffer, true);
		const { engine, readerPublication } = await loadPublication(container.getDefaultPublication() as never);
		// The engine goes first, as its publication reads from the container.
		close = () => {
			engine.destroy();
			container.destroy();
		};
		const timeline = await readerPublication.createMediaOverlaySyncMediaTimeline(
			readerPublication.getSpine(),
		);
		const json = JSON.parse(JSON.stringify(timeline));
		// Compares the full set of keys, as the partial match below would let additional ones
		// pass.
		expect(Object.keys(json.mediaObjects[0].resourceMetadata).sort()).toEqual([
			"acceptsRanges",
			"mediaType",
			"pathRelativeToBaseUrl",
			"size",
			"url",
		]);
		// `objectIndex` points into `mediaObjects`, where index 0 is the overlay itself, so the
		// tracks are 1 and 2.
		expect(json).toMatchObject({
			mediaObjects: ["x.smil", "Track%20%231.mp3", "Track%20%232.mp3"].map((pathRelativeToBaseUrl) => ({
				resourceMetadata: { pathRelativeToBaseUrl },
			})),
			segments: [
				{ readerDocumentIndexInSpine: 0, refs: [{ selector: "#a" }, { objectIndex: 1 }] },
				{ readerDocumentIndexInSpine: 1, refs: [{ selector: "#b" }, { objectIndex: 2 }] },
			],
		});
	});

	// A lost overlay is tolerated as long as another gives segments. With none left the timeline
	// is refused, and an empty list of documents has an error of its own.
	it("fails without any segment", async () => {
		const { readerPublication } = await openNarration({ one: ["", "lost"] }, {});
		const create = (readerDocuments = readerPublication.getSpine()) =>
			readerPublication.createMediaOverlaySyncMediaTimeline(readerDocuments);
		await expect(create()).rejects.toThrow(
			"INVALID_SYNC_MEDIA_TIMELINE :: The resulting SyncMediaTimeline have no segments.",
		);
		await expect(create([])).rejects.toThrow("READER_DOCUMENTS_EMPTY");
	});
});

/**
 * Makes the timeline for the whole spine and adds `at`, because a position belongs to the timeline
 * it was created with.
 */
async function createTimeline(book: Awaited<ReturnType<typeof openNarration>>) {
	const { readerPublication } = book;
	const timeline = await readerPublication.createMediaOverlaySyncMediaTimeline(readerPublication.getSpine());
	return {
		...book,
		timeline,
		at: (segmentIndex: number, offsetMs = 0) =>
			new SyncMediaTimelinePosition(timeline, segmentIndex, offsetMs),
	};
}

const show = (position: SyncMediaTimelinePosition) =>
	`${position.getSegmentIndex()}:${position.getOffsetWithinSegmentMs()}`;

describe("a place in the narration", () => {
	// The timeline has the segments 0 to 4: "a", "missing", "b" and "c" of the second chapter with
	// one second each, then the third chapter as a whole with ten. The first and last chapters
	// have no narration and add none. Index 5 is the place behind the last segment.
	const open = async () =>
		createTimeline(
			await openNarration(
				{
					one: ["<p>No narration</p>", "none"],
					two: [
						`<h1 id="a">0123456789</h1><p>Between <b id="b">01<i>234</i>56789</b><img id="c" alt=""/></p><p>After</p>`,
						"x",
					],
					three: ["<p>0123456789</p>", "y"],
					four: ["<p/>", "none"],
				},
				{
					x: ["a", "missing", "b", "c"].map((id) => line(`two.xhtml#${id}`, clip(0, 1))).join(""),
					y: line("three.xhtml", clip(0, 10)),
				},
			),
		);

	// The time is turned into a letter by its share of the duration. In segment 2, 340 of 1000 ms
	// are 3.4 of 10 letters, so letter 3, which is offset 1 in the nested "234". Too large an
	// offset, such as 9000, ends at the last letter. Offset 0 gives the place in front of the
	// element, and a picture has no letters to advance through.
	it.each([
		[0, 0, "", 0],
		[0, 500, "0,0", 5],
		[2, 0, "1", 1],
		[2, 340, "1,1,1,0", 1],
		[2, 9000, "1,1,2", 5],
		[3, 700, "1", 2],
		[4, 0, "", 0],
		[4, 2000, "0,0", 2],
		[5, 0, "0,0", 10],
	])("%i:%i lies at [%s] %i", async (segmentIndex, offsetMs, path, offset) => {
		const { timeline, at } = await open();
		const location = await timeline.fetchContentLocation(at(segmentIndex, offsetMs));
		const { start } = location.getPositions();
		expect([start.path.join(), start.offset]).toEqual([path, offset]);
		// Goes through the locator as well, to show that a location made by the timeline and one
		// found again from its locator lead to the same position.
		const resolved = await timeline.getReaderPublication().fetchContentLocation(location.getLocator());
		expect(show(await timeline.fetchTimelinePosition(resolved))).toBe(
			show(await timeline.fetchTimelinePosition(location)),
		);
	});

	// The way back from a place to a time. Four letters into the ten of "a" are 400 ms. A place
	// without narration goes to the next segment that has a text, so "Between" skips the missing
	// segment 1 and gives 2:0. Behind the last narrated text the result is 5:0, the end of the
	// timeline.
	it.each([
		["the chapter before", 0, [], 0, "0:0"],
		["the start", 1, [], 0, "0:0"],
		["the middle of a text", 1, [0, 0], 4, "0:400"],
		["the text between, past a text that is missing", 1, [1, 0], 3, "2:0"],
		["a nested element", 1, [1, 1, 1, 0], 2, "2:400"],
		["the end of a paragraph", 1, [1], 3, "4:0"],
		["the end of a picture", 1, [1, 2], 0, "3:1000"],
		["the text behind", 1, [2, 0], 1, "4:0"],
		["a document read as a whole", 2, [0, 0], 7, "4:7000"],
		["the chapter after", 3, [], 0, "5:0"],
	])("is found for %s", async (_name, spineIndex, path, offset, expected) => {
		const { timeline, readerPublication } = await open();
		const readerDocument = readerPublication.getSpine()[spineIndex] as never;
		// The location is built from a bare DOM position, which allows places such as the inside
		// of a picture. The stub supplies the one thing needed besides, the reader document.
		const location = readerPublication.getLocatorContext().createContentLocation({ path, offset }, null, {
			getReaderDocument: () => readerDocument,
			getSourceDocument: () => null,
		} as never);
		expect(show(await timeline.fetchTimelinePosition(location))).toBe(expected);
	});

	it("is given for both ends of a range, and for no other book", async () => {
		const { timeline, readerPublication } = await open();
		const [first, , third] = await Promise.all(
			readerPublication.getSpine().map((document) => document.fetchContentLocationForEntireDocument()),
		);
		// The range starts in a chapter without narration, so its start moves on to segment 0. Its
		// end is the end of segment 4, at 10000 ms, and not the start of an index behind it.
		const range = await timeline.fetchTimelineRange(first?.createRangeTo(third as never) as never);
		expect([show(range.start), show(range.end)]).toEqual(["0:0", "4:10000"]);
		const other = await openBook({
			manifest: `<item id="o" href="o.xhtml" media-type="application/xhtml+xml"/>`,
			spine: `<itemref idref="o"/>`,
		});
		const foreign = other.readerPublication.getSpine()[0]?.getContentLocation();
		await expect(timeline.fetchTimelinePosition(foreign as never)).rejects.toThrow(
			"INCOMPATIBLE_LOCATION :: fetchTimelinePositionFromLocator: The location does not target this publication",
		);
		// `close` belongs to the first book, so this one is destroyed by hand.
		other.engine.destroy();
	});

	it.skipIf(Object.keys(books).length === 0)("leads back from the text in a real book", async () => {
		const container = await EpubOcfResourceProvider.createFromBlob(
			await (await fetch(Object.values(books)[0] ?? "")).blob(),
		);
		const book = await loadPublication(container.getDefaultPublication() as never);
		close = () => {
			book.engine.destroy();
			container.destroy();
		};
		const { timeline, at } = await createTimeline(book as never);
		const segments = timeline.getSegments();
		// Makes sure that the loop has something to check.
		expect(segments.length).toBeGreaterThan(30);
		for (const index of segments.keys()) {
			// The start of a segment has to lead back to that same segment. If it led to the one
			// before, following the text would make the narration jump back.
			const location = await timeline.fetchContentLocation(at(index));
			expect(show(await timeline.fetchTimelinePosition(location))).toBe(`${index}:0`);
		}
	});
});

describe("the text that is read", () => {
	it("lights up on all pages of its document, whenever they are ready", async () => {
		const text = `<p id="a">A</p><p id="b">B</p>`;
		// Both chapters have the same ids, so marking by selector alone would light up the wrong
		// page too. The segments are 0 and 1 in the first chapter and 2 in the second; 3 is the
		// end. They have no audio.
		const book = await createTimeline(
			await openNarration(
				{ one: [text, "x"], two: [text, "y"] },
				{ x: line("one.xhtml#a") + line("one.xhtml#b"), y: line("two.xhtml#a") },
			),
		);
		const context = await createPageContext(book);
		const calls: string[] = [];
		// Records a callback with its first argument, so that the order of calls can be compared
		// as plain strings.
		const note = (name: string) => (value?: unknown) => void calls.push(`${name} ${value ?? ""}`.trim());
		const runtime = new EpubMediaOverlayTextRenderer().createRuntime(
			book.timeline,
			{
				onActiveSegmentFinished: note("finished"),
				onRuntimeReady: note("ready"),
				onRuntimeWaiting: note("waiting"),
				onSegmentError: note("error"),
			} as unknown as ISyncMediaObjectRendererRuntimeCallbacks,
			{ preloadAheadMs: 20_000, preloadBehindMs: 5000 },
		);
		const slot = document.createElement("div");
		document.body.append(slot);
		const [first, second] = await Promise.all(
			book.readerPublication
				.getSpine()
				.map((readerDocument) => readerDocument.createRenderableDocument(context)),
		);
		if (!first || !second) {
			throw new Error("no pages");
		}
		// Gives one string per page with its elements that have a class attribute. An element
		// whose classes were removed keeps the empty attribute and still shows up, as in "b.".
		const readClasses = () =>
			[first, second].map((page) =>
				Array.from(page.getIframeElement()?.contentDocument?.querySelectorAll("[class]") ?? [], (element) =>
					`${element.id || element.localName}.${element.className}`.replace(/-epub-media-overlay-/g, ""),
				).join(" "),
			);
		runtime.bindRenderableDocumentPage(first);
		// Two seeks in a row: both report waiting, but the second replaces the first, so a single
		// "ready" follows, and the finished segment is 1, not 2. The page is bound but not yet
		// rendered at this point.
		runtime.seekToTimelinePosition(book.at(2));
		runtime.seekToTimelinePosition(book.at(1));
		await expect.poll(() => calls).toEqual(["waiting", "waiting", "ready", "finished 1"]);
		calls.length = 0;
		// Tells the runtime that playback is on before any page is rendered. The pages must get
		// the "playing" class later, once they are complete.
		runtime.onSyncMediaPlayerPauseStateChanged(false);

		for (const page of [first, second]) {
			page.renderTo(slot);
			page.setVisible(true);
		}
		runtime.bindRenderableDocumentPage(second);
		await expect.poll(() => second.isRenderingCompleted() && first.isRenderingCompleted()).toBe(true);
		expect(readClasses()).toEqual(["html.playing b.active", "html.playing"]);
		// Moves the mark from one document to the other at once, without a wait. `splice(0)` then
		// reads the calls and empties the list for the next step.
		runtime.setActiveSegmentIndex(2);
		expect(calls.splice(0)).toEqual(["finished 2"]);
		expect(readClasses()).toEqual(["html.playing b.", "html.playing a.active"]);
		// An unbound page loses its classes right away, while the first one stays "playing".
		// Seeking to the end reports ready but no finished segment, as there is none at index 3.
		runtime.unbindRenderableDocumentPage(second);
		runtime.seekToTimelinePosition(book.at(3));
		expect(calls).toEqual(["waiting", "ready"]);
		expect(readClasses()).toEqual(["html.playing b.", "html. a."]);
		// Has to come before the pages are destroyed, since it takes the remaining classes off
		// their documents.
		runtime.destroy();
		expect(readClasses()).toEqual(["html. b.", "html. a."]);
		first.destroy();
		second.destroy();
		slot.remove();
	});

	it("must be that of an EPUB", () => {
		// The type of the publication is checked before anything else is used, so this stub and
		// two empty objects are enough.
		const timeline = {
			getReaderPublication: () => ({ getSourcePublication: () => ({ getType: () => "PDF" }) }),
		};
		expect(() =>
			new EpubMediaOverlayTextRenderer().createRuntime(timeline as never, {} as never, {} as never),
		).toThrow("MEDIA_OVERLAY_RENDERER_ERROR :: Incompatible ReaderPublication, expected EPUB, actual: PDF");
	});
});
