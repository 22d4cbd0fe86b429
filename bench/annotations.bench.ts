/*
 * Measures how soon a batch of annotations appears in a long chapter that is already open. The
 * reader is first brought to the middle of the marks and left to settle. A watcher then starts
 * inside the page, the marks are added from outside, and the watcher's promise yields the times
 * for the figures.
 */
import { createBook } from "./books.ts";
import { addMarks, createMarks } from "./marks.ts";
import type { Benchmark, Figure } from "./measure.ts";
import { closeReaders, withReader } from "./openReader.ts";
import { createChapter, createParagraphs } from "./texts.ts";

export const close = closeReaders;

/**
 * The paragraphs from which the marks are made and the chapter that is opened both take this
 * length, so the two must change together.
 */
const chapterLength = 1_200_000;

/** The host names the places by their locators, as it does with the hits of a search. The reader is amid the chapter. */
async function measureManyMarks(count: number): Promise<Figure[]> {
	const all = createMarks(createParagraphs(chapterLength), 30, 150);
	// Takes the middle of the list: of 4200 marks, a count of 100 leaves those from 2050 up to
	// 2150. The one at index 50 of these is where the reader goes, so marks lie on both sides of
	// it.
	const marks = all.slice((all.length - count) / 2, (all.length + count) / 2);
	return withReader(createBook({ chapters: [createChapter(chapterLength)] }), async ({ page }) => {
		await page.evaluate(
			async (selectors) => {
				const { bookHost, untilSettled } = window;
				bookHost.setRenderer("SINGLE_DOCUMENT_SCROLL");
				await bookHost.open(window.book);
				await untilSettled();
				const { sourceUrl } = bookHost.viewData.readingPosition as { sourceUrl: string };
				await bookHost.goTo({ sourceUrl, selectors });
				await untilSettled();
				// Neighbours are made, pages counted.
				await new Promise((resolve) => setTimeout(resolve, 1000));
			},
			marks.slice(count / 2, count / 2 + 1),
		);
		// Not awaited here, since it ends only when the marks are there. Awaiting it before
		// addMarks would wait forever.
		const drawn = page.evaluate(async (expected) => {
			const reader = (document.getElementById("device") as HTMLIFrameElement).contentDocument as Document;
			const found = reader.getElementsByClassName("lumestra-reader-view-annotation");
			// The zero keeps the maximum finite when no long task is reported. Browsers report
			// tasks from 50 ms on, so 0 means that none took that long.
			const tasks: number[] = [0];
			const observer = new PerformanceObserver((list) => {
				tasks.push(...list.getEntries().map(({ duration }) => duration));
			});
			observer.observe({ type: "longtask" });
			const start = performance.now();
			const times = new Map<Node, number>();
			// The callback runs before the next frame, so the nodes get the time of the frame that
			// first shows them, not that of their insertion.
			const additions = new MutationObserver((records) =>
				requestAnimationFrame((time) => {
					for (const node of records.flatMap(({ addedNodes }) => [...addedNodes])) {
						times.set(node, time - start);
					}
				}),
			);
			additions.observe(reader, { childList: true, subtree: true });
			// The collection is live, so its length grows by itself as marks are drawn. It is
			// looked at once a frame.
			while (found.length < expected) {
				await new Promise((resolve) => requestAnimationFrame(resolve));
			}
			const last = performance.now() - start;
			// Leaves time for the last frame callback and for late reports of long tasks, both of
			// which come after the final mark is found.
			await new Promise((resolve) => setTimeout(resolve, 100));
			additions.disconnect();
			// A mark counts as in view if even a part of it is. One that was not itself added as a
			// node has no time and turns the figure into NaN.
			const inView = [...found].filter((mark) => {
				const { bottom, top } = mark.getBoundingClientRect();
				return bottom > 0 && top < reader.documentElement.clientHeight;
			});
			return {
				inView: Math.max(...inView.map((mark) => times.get(mark) ?? Number.NaN)),
				last,
				longestTask: Math.max(...tasks),
			};
		}, marks.length);
		await addMarks(page, marks);
		const { inView, last, longestTask } = await drawn;
		return [
			{ of: "until those in view are seen", value: inView, unit: "ms", limit: 200 },
			{ of: "until all are drawn", value: last, unit: "ms" },
			{ of: "longest task", value: longestTask, unit: "ms" },
		];
	});
}

export const benchmarks: Benchmark[] = [
	{ name: "100 marks in a scrolled chapter", run: () => measureManyMarks(100) },
	{ name: "4,000 marks in a scrolled chapter", run: () => measureManyMarks(4000) },
];
