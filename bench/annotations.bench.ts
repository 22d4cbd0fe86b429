import { createBook } from "./books.ts";
import { addMarks, createMarks } from "./marks.ts";
import type { Benchmark, Figure } from "./measure.ts";
import { closeReaders, withReader } from "./openReader.ts";
import { createChapter, createParagraphs } from "./texts.ts";

export const close = closeReaders;

const chapterLength = 1_200_000;

/** The host names the places by their locators, as it does with the hits of a search. */
async function measureManyMarks(count: number): Promise<Figure[]> {
	const marks = createMarks(createParagraphs(chapterLength), 30, 150).slice(0, count);
	return withReader(createBook({ chapters: [createChapter(chapterLength)] }), async ({ page }) => {
		await page.evaluate(async () => {
			window.bookHost.setRenderer("SINGLE_DOCUMENT_SCROLL");
			await window.bookHost.open(window.book);
			await window.untilSettled();
			// Neighbours are made, pages counted.
			await new Promise((resolve) => setTimeout(resolve, 1000));
		});
		const drawn = page.evaluate(async (expected) => {
			const reader = (document.getElementById("device") as HTMLIFrameElement).contentDocument;
			const found = reader?.getElementsByClassName("lumestra-reader-view-annotation") ?? [];
			const tasks: number[] = [0];
			const observer = new PerformanceObserver((list) => {
				tasks.push(...list.getEntries().map(({ duration }) => duration));
			});
			observer.observe({ type: "longtask" });
			const start = performance.now();
			const waitFor = async (number: number) => {
				while (found.length < number) {
					await new Promise((resolve) => requestAnimationFrame(resolve));
				}
				return performance.now() - start;
			};
			const first = await waitFor(1);
			const last = await waitFor(expected);
			await new Promise((resolve) => setTimeout(resolve, 100));
			return { first, last, longestTask: Math.max(...tasks) };
		}, marks.length);
		await addMarks(page, marks);
		const { first, last, longestTask } = await drawn;
		return [
			{ of: "until the first are seen", value: first, unit: "ms" },
			{ of: "until all are seen", value: last, unit: "ms", limit: 200 },
			{ of: "longest task", value: longestTask, unit: "ms" },
		];
	});
}

export const benchmarks: Benchmark[] = [
	{ name: "100 marks in a scrolled chapter", run: () => measureManyMarks(100) },
	{ name: "4,000 marks in a scrolled chapter", run: () => measureManyMarks(4000) },
];
