/*
 * Times how fast the reflow engine cuts a chapter into pages, without the rest of the reader
 * around it. openChapter measures the generated text, loads it into a phone-sized frame and defers
 * part of its content. cutPages then calls the engine page by page, and the callers turn the times
 * into figures. An opened chapter is used up by the cutting, so each measurement opens its own.
 */
import { measureElements } from "../src/epub/documents/longChapters/measureElements.ts";
import { DeferredContent } from "../src/epub/publication/pages/DeferredContent.ts";
import { IframeReflowDocument } from "../src/epub/publication/reflow/IframeReflowDocument.ts";
import { ReflowEngineProvider } from "../src/epub/publication/reflow/ReflowEngineProvider.ts";
import type { Benchmark, Figure } from "./measure.ts";
import "./pageTools.ts";
import { createChapter, createNovel, createParagraphs } from "./texts.ts";

/**
 * Is put in place of the chapter's closing head tag, which is why it ends with one. The rules
 * marked as important take away padding and border at the edges where an element was cut.
 */
const styles = `<style>
	html, body { margin: 0; font: 16px/1.25 serif } p { margin: 0; text-indent: 1em }
	body [data-lumestra-fragmented-at-end] { padding-bottom: 0 !important; border-bottom-width: 0 !important }
	body [data-lumestra-fragmented-at-start] { padding-top: 0 !important; border-top-width: 0 !important }
</style></head>`;

interface OpenChapter {
	remaining: IframeReflowDocument;
	/** Of loading the chapter as far as its first pages need it. */
	loadTime: number;
}

/** Lays a chapter out in a frame as large as a phone's page. */
async function openChapter(text: string): Promise<OpenChapter> {
	const chapter = new DOMParser().parseFromString(text.replace("</head>", styles), "application/xhtml+xml");
	const start = performance.now();
	// Measured on the parsed chapter, before it is written into the frame.
	const lengths = measureElements(chapter.documentElement);
	const content = new DeferredContent(chapter.documentElement, lengths, [], function* () {});
	const frame = document.createElement("iframe");
	frame.style.cssText = "border: 0; width: 361px; height: 641px";
	const blob = new Blob([new XMLSerializer().serializeToString(chapter)], { type: "application/xhtml+xml" });
	frame.src = URL.createObjectURL(blob);
	// Listens before the frame is added to the document, because adding it starts the loading.
	const isLoaded = new Promise((resolve) => frame.addEventListener("load", resolve, { once: true }));
	document.body.append(frame);
	await isLoaded;
	const root = frame.contentDocument?.documentElement;
	if (root) {
		// The frame has parsed a copy of its own from the blob, so the content has to be attached
		// to that root before anything can be hidden in it.
		content.attachTo(root);
		content.hideMeasured();
	}
	return { remaining: new IframeReflowDocument(frame, content), loadTime: performance.now() - start };
}

/** Cuts up to so many pages, and answers the time that each one took. */
function cutPages(chapter: IframeReflowDocument, limit = Number.POSITIVE_INFINITY): number[] {
	const engine = new ReflowEngineProvider().getReflowEngine();
	const times: number[] = [];
	while (times.length < limit) {
		const start = performance.now();
		// A false answer ends the cutting. That last call is not in the times, so their number is
		// the number of pages cut.
		if (!engine.runReflow(chapter)) {
			break;
		}
		times.push(performance.now() - start);
	}
	return times;
}

/**
 * An empty list gives NaN, as 0 is divided by 0.
 */
const average = (times: readonly number[]) => times.reduce((sum, time) => sum + time, 0) / times.length;

async function measurePages(chapter: string, slowdown = 1): Promise<Figure[]> {
	const { remaining, loadTime } = await openChapter(chapter);
	// Comes after loading, so loadTime is taken at full speed and its limit doesn't grow with the
	// slowdown, unlike the one for each page: 1.7 ms, or 10.2 ms when slowed 6 times.
	await window.slowDown(slowdown);
	const before = await window.readMetrics();
	const times = cutPages(remaining);
	const after = await window.readMetrics();
	// With 600 pages this is 60: pages 2 to 60 are compared with the last 60. The first page is
	// left out because it has its own figure. Up to 10 pages would give 1, an empty first part and
	// so NaN.
	const tenth = Math.ceil(times.length / 10);
	const first = average(times.slice(1, tenth));
	const last = average(times.slice(-tenth));
	const layouts = ((after.LayoutCount ?? 0) - (before.LayoutCount ?? 0)) / times.length;
	return [
		{ of: "loading", value: loadTime, unit: "ms", limit: 200 },
		{ of: `first of ${times.length} pages`, value: times[0] ?? 0, unit: "ms" },
		// The layout of what was deferred is a part of it.
		{ of: "each page", value: average(times), unit: "ms", limit: 1.7 * slowdown },
		{ of: "last tenth beside the first", value: last / first, unit: "times", limit: 1.5 },
		{ of: "layouts for each page", value: layouts, unit: "" },
	];
}

/** Of a long paragraph the browser lays all that is there out anew for every page. */
async function measureParagraph(content: string, limit: number): Promise<Figure[]> {
	const { remaining } = await openChapter(
		`<html xmlns="http://www.w3.org/1999/xhtml"><head><title/></head><body><p>${content}</p></body></html>`,
	);
	// Stops after 10 pages, as cutting the whole paragraph would repeat its costly layout for each
	// further page.
	return [{ of: "each of the first 10 pages", value: average(cutPages(remaining, 10)), unit: "ms", limit }];
}

export const benchmarks: Benchmark[] = [
	{ name: "Cutting a novel of 1.2 MB", run: () => measurePages(createNovel(1_200_000).text) },
	{
		name: "Cutting a novel of 1.2 MB, slowed 6 times",
		run: () => measurePages(createNovel(1_200_000).text, 6),
	},
	{
		name: "Cutting a novel of 1.2 MB without sections",
		run: () => measurePages(createChapter(1_200_000)),
	},
	{
		name: "Cutting one paragraph of 130 KB",
		run: () => measureParagraph(createParagraphs(130_000).join(" "), 7),
	},
	{
		name: "Cutting one paragraph of 130 KB, each sentence in an element",
		// The same text as above, but with an element around each generated piece, and with a
		// higher limit of 25 ms instead of 7.
		run: () =>
			measureParagraph(
				createParagraphs(130_000)
					.map((sentence) => `<span>${sentence}</span>`)
					.join(" "),
				25,
			),
	},
];
