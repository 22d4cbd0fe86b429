/*
 * Measures the work on a chapter's document in a browser: recording removed elements, finding what
 * is visible after a scroll, and running stylesheets through the CSS worker. Inputs are generated
 * and mostly prepared before the clock starts. Besides times, it counts layout reads and fetches,
 * which show repeated work that a fast machine would hide.
 */
import { ResourceCacheClient } from "../src/core/cache/ResourceCacheClient.ts";
import { ResourceCacheHost } from "../src/core/cache/ResourceCacheHost.ts";
import type { IResourceProvider } from "../src/core/io/resource.ts";
import { Uint8ArrayResourceResponse } from "../src/core/io/resourceResponses.ts";
import { URL as OwnUrl } from "../src/core/url/URL.ts";
import { DomMutationRecorder } from "../src/epub/documents/dom/DomMutationRecorder.ts";
import { CssWorkerJob } from "../src/epub/documents/stylesheets/CssWorkerJob.ts";
import {
	acquireCssWorker,
	allocateCssWorkerChannel,
	retainCssWorker,
} from "../src/epub/documents/stylesheets/cssWorker.ts";
import { WorkerResourceRequestHandler } from "../src/epub/documents/stylesheets/resourceRequestHandlers.ts";
import {
	NegativeMarginDetectorPlugin,
	PageBackgroundGetterPlugin,
} from "../src/epub/documents/stylesheets/resultPlugins.ts";
import {
	FontScalePlugin,
	ImportPlugin,
	UrlLoaderPlugin,
	VendorUnprefixerPlugin,
	VhToPxPlugin,
} from "../src/epub/documents/stylesheets/stylesheetPlugins.ts";
import { createShownDocument } from "../test/epub/documents/view/showDocument.ts";
import { type Benchmark, fastest, results } from "./measure.ts";
import { createParagraphs } from "./texts.ts";

/** Takes one element out of each of so many paragraphs. */
function measureRecorder(numberOfParagraphs: number): Promise<number> {
	const markup = "<p>Before <b>taken</b> after</p>".repeat(numberOfParagraphs);
	// Removing the elements uses a document up, so each round needs one of its own. They are
	// parsed beforehand to keep that out of the time.
	const bodies = Array.from(
		{ length: 5 },
		() =>
			new DOMParser().parseFromString(
				`<html xmlns="http://www.w3.org/1999/xhtml"><head/><body>${markup}</body></html>`,
				"application/xhtml+xml",
			).documentElement,
	);
	// The number of rounds must equal the number of documents. A further round would find none
	// left, remove nothing and win as the fastest.
	return fastest(() => {
		const recorder = new DomMutationRecorder();
		for (const element of Array.from(bodies.pop()?.querySelectorAll("b") ?? [])) {
			recorder.remove(element);
		}
		results.push(recorder.getRecords().length);
	}, bodies.length);
}

/** What one scroll that comes to rest asks of the chapter. */
async function askWhatIsVisible(
	{ page }: ReturnType<typeof createShownDocument>,
	top: number,
): Promise<void> {
	const height = 600;
	// The questions are asked together, without waiting for each other. For a top of 6000 the
	// ranges are bounded by 5400, 6000, 6600 and 7200: the screen itself, the one before it and
	// the one after.
	await Promise.all([
		page.fetchContentRangesByTopOffsets([top - height, top, top + height, top + 2 * height]),
		page.fetchContentRangeByTopOffsets(top, top + height),
		page.fetchContentLocationByTopOffset(top + 50, false, false),
	]);
}

/**
 * Counts calls that measure boxes, by replacing the methods on the prototypes. A frame has its own
 * Element and Range, apart from those of the page, so both windows' ranges are covered. The frame
 * must not be the page's own window, or its ranges would be wrapped twice and counted double.
 */
function countLayoutReads(frameWindow: Window & typeof globalThis): () => number {
	let reads = 0;
	for (const { prototype } of [frameWindow.Element, frameWindow.Range, Range]) {
		for (const name of ["getBoundingClientRect", "getClientRects"] as const) {
			const read = prototype[name] as () => never;
			prototype[name] = function (this: Element & Range) {
				reads++;
				// Called on the original object, so the caller gets the same answer as without the
				// counting.
				return read.call(this);
			};
		}
	}
	// Answers the reads since the last call and starts again at 0, so each figure covers one
	// scroll.
	return () => {
		const count = reads;
		reads = 0;
		return count;
	};
}

const selectors = ["p", "h1", ".indent", "div.note > p", "ul li:first-child", "#toc a[href]", "td, th"];

/**
 * Adds whole rules until the length is reached, so the text may end a little beyond it. Selectors
 * repeat after seven rules, but the class differs each time: rule 7 is again for p, as p.c7.
 */
function createStylesheet(length: number): string {
	let text = "";
	for (let index = 0; text.length < length; index++) {
		// The colour always has six digits: index 1 gives 4099, which is 1003 in hexadecimal and
		// becomes 001003. Larger numbers are cut to their last six digits.
		text += `${selectors[index % selectors.length]}.c${index} { margin: ${index % 9}px auto 1em; font: italic 1.1em/1.4 serif;
			color: #${(index * 4099).toString(16).padStart(6, "0").slice(-6)}; -webkit-hyphens: auto }\n`;
	}
	return text;
}

export const benchmarks: Benchmark[] = [
	{
		name: "Chapter: one element taken out of each paragraph",
		async run() {
			await measureRecorder(10_000); // The first round only warms up.
			const short = await measureRecorder(10_000);
			// Twice the paragraphs should take about twice the time. The limit of 2.2 leaves a
			// little room, while work that grows with the square would come to about 4.
			const long = await measureRecorder(20_000);
			return [
				{ of: "10,000", value: short, unit: "ms" },
				{ of: "20,000 beside 10,000", value: long / short, unit: "times", limit: 2.2 },
			];
		},
	},
	{
		name: "Chapter of 1 MB: what is visible after a scroll",
		async run() {
			const text = createParagraphs(1_000_000).map((paragraph) => `<p>${paragraph}</p>`);
			const shown = createShownDocument({ body: text.join("") });
			const frame = await shown.show();
			// Put in place after the chapter is shown, so that the reads made while showing it are
			// not counted.
			const takeReads = countLayoutReads(frame.defaultView as Window & typeof globalThis);
			const figures = [];
			// The first place has no limits, so what is done once for the chapter may fall into
			// it. The later two have to answer quickly and with few reads.
			for (const part of [0.1, 0.5, 0.9]) {
				const start = performance.now();
				await askWhatIsVisible(shown, frame.body.scrollHeight * part);
				const of = part === 0.1 ? "first, at 10 %" : `at ${part * 100} %`;
				const isFirst = part === 0.1;
				figures.push(
					{ of, value: performance.now() - start, unit: "ms", ...(isFirst ? {} : { limit: 16 }) },
					{ of: `${of}, layout reads`, value: takeReads(), unit: "", ...(isFirst ? {} : { limit: 200 }) },
				);
			}
			return figures;
		},
	},
	{
		name: "Stylesheets: 300 KB of CSS for 50 chapters",
		async run() {
			const css = createStylesheet(300_000);
			let fetches = 0;
			// Answers each address with the same CSS and counts how often it is asked. It has just
			// the four methods given here, and the cast hides the rest of the interface.
			const provider = {
				acceptsUrl: () => true,
				fetch: async (url: OwnUrl) => {
					fetches++;
					return new Uint8ArrayResourceResponse({ url: String(url), mediaType: "text/css" }, [
						new TextEncoder().encode(css),
					]);
				},
				getBaseUrl: () => new OwnUrl("https://book/"),
				isUrlSupportedByBrowser: () => false,
			} as unknown as IResourceProvider;
			retainCssWorker();
			const worker = await acquireCssWorker();
			const { router, channelId } = allocateCssWorkerChannel(worker);
			// Has to be registered before the first job runs, so that requests from the worker on
			// this channel find an answer.
			router.addHandler(channelId, new WorkerResourceRequestHandler(provider));
			// One cache for all 50 chapters, while each job gets a client of its own. The limit of
			// one fetch rests on this sharing.
			const cache = new ResourceCacheHost(provider);
			const times: number[] = [];
			// A view has the chapters around the reader open.
			const open: CssWorkerJob[] = [];
			for (let chapter = 0; chapter < 50; chapter++) {
				const start = performance.now();
				const url = new OwnUrl(`https://book/text/${chapter}.xhtml`);
				const job = new CssWorkerJob(worker, url, channelId, new ResourceCacheClient(cache));
				job.addStylesheet(job.takeStylesheetIndex(), null, "https://book/css/book.css", (result) =>
					results.push(result),
				);
				job.addPass([new ImportPlugin()]);
				job.addPass([new VendorUnprefixerPlugin(), new VhToPxPlugin(600)]);
				job.addPass([new FontScalePlugin(1.2, document)]);
				job.addPass([new PageBackgroundGetterPlugin(), new NegativeMarginDetectorPlugin()]);
				job.addPass([new UrlLoaderPlugin(false, false)]);
				await job.run(true);
				open.push(job);
				// The fourth job pushes out the oldest, so three stay open: after chapter 3 is
				// added, chapter 0 is destroyed. There is thus always an earlier job open when the
				// next one starts, and the time of closing one counts for the chapter.
				if (open.length > 3) {
					open.shift()?.destroy();
				}
				times.push(performance.now() - start);
			}
			// A plain parse of the same text into a new sheet, as a measure for what the passes of
			// a job cost.
			const parse = await fastest(() => new CSSStyleSheet().replaceSync(css));
			// The mean leaves out the first chapter, which has to fetch the file. Its divisor of
			// 49 belongs to the loop's 50 chapters and must change with them.
			return [
				{ of: "first chapter", value: times[0] ?? 0, unit: "ms" },
				{
					of: "each of the others",
					value: times.slice(1).reduce((sum, time) => sum + time, 0) / 49,
					unit: "ms",
					yardstick: { name: "browser's parse", value: parse },
				},
				{ of: "times fetched", value: fetches, unit: "", limit: 1 },
			];
		},
	},
];
