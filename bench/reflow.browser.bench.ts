import { IframeReflowDocument } from "../src/epub/publication/reflow/IframeReflowDocument.ts";
import { ReflowEngineProvider } from "../src/epub/publication/reflow/ReflowEngineProvider.ts";
import { type Benchmark, type Figure, results } from "./measure.ts";
import "./pageTools.ts";
import { createChapter, createNovel, createParagraphs } from "./texts.ts";

const styles = `<style>
	html, body { margin: 0; font: 16px/1.25 serif } p { margin: 0; text-indent: 1em }
	body [data-lumestra-fragmented-at-end] { padding-bottom: 0 !important; border-bottom-width: 0 !important }
	body [data-lumestra-fragmented-at-start] { padding-top: 0 !important; border-top-width: 0 !important }
</style></head>`;

/** A frame as large as a phone's page, and the time that the browser takes to load it and lay it out. */
async function openFrame(chapter: string): Promise<{ frame: HTMLIFrameElement; layoutTime: number }> {
	const frame = document.createElement("iframe");
	frame.style.cssText = "border: 0; width: 361px; height: 641px";
	const blob = new Blob([chapter.replace("</head>", styles)], { type: "application/xhtml+xml" });
	frame.src = URL.createObjectURL(blob);
	const isLoaded = new Promise((resolve) => frame.addEventListener("load", resolve, { once: true }));
	const start = performance.now();
	document.body.append(frame);
	await isLoaded;
	results.push(frame.contentDocument?.body.scrollHeight);
	return { frame, layoutTime: performance.now() - start };
}

/** Cuts up to so many pages, and answers the time that each one took. */
function cutPages(frame: HTMLIFrameElement, limit = Number.POSITIVE_INFINITY): number[] {
	const engine = new ReflowEngineProvider().getReflowEngine();
	const chapter = new IframeReflowDocument(frame);
	const times: number[] = [];
	while (times.length < limit) {
		const start = performance.now();
		if (!engine.runReflow(chapter)) {
			break;
		}
		times.push(performance.now() - start);
	}
	return times;
}

const average = (times: readonly number[]) => times.reduce((sum, time) => sum + time, 0) / times.length;

async function measurePages(chapter: string, slowdown = 1): Promise<Figure[]> {
	const { frame, layoutTime } = await openFrame(chapter);
	await window.slowDown(slowdown);
	const before = await window.readMetrics();
	const times = cutPages(frame);
	const after = await window.readMetrics();
	const tenth = Math.ceil(times.length / 10);
	const first = average(times.slice(1, tenth));
	const last = average(times.slice(-tenth));
	const layouts = ((after.LayoutCount ?? 0) - (before.LayoutCount ?? 0)) / times.length;
	const yardstick = { name: "loading and one plain layout", value: layoutTime };
	return [
		{ of: `first of ${times.length} pages`, value: times[0] ?? 0, unit: "ms", yardstick },
		{ of: "each page", value: average(times), unit: "ms", limit: 1.1 * slowdown },
		{ of: "last tenth beside the first", value: last / first, unit: "times", limit: 1.5 },
		{ of: "layouts for each page", value: layouts, unit: "" },
	];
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
		async run() {
			const text = createParagraphs(130_000).join(" ");
			const { frame } = await openFrame(
				`<html xmlns="http://www.w3.org/1999/xhtml"><head><title/></head><body><p>${text}</p></body></html>`,
			);
			return [
				{ of: "each of the first 10 pages", value: average(cutPages(frame, 10)), unit: "ms", limit: 27 },
			];
		},
	},
];
