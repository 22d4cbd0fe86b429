/*
 * Times a search for a frequent pair of letters through whole books, on a processor slowed 4
 * times. measureSearch opens the book in a reader and runs the same query three times in a row
 * over the messages of the host. measureBook makes figures of the result, while the last benchmark
 * compares the times of two text lengths to see how the search grows.
 */
import { createBook, readSample } from "./books.ts";
import type { Benchmark, Figure } from "./measure.ts";
import { closeReaders, withReader } from "./openReader.ts";
import { createNovel } from "./texts.ts";

export const close = closeReaders;

const slowdown = 4;

/** Frequent in English and in made-up words. */
const wordPart = "ee";

/** Looks for it in the whole book, on a slow phone: the first hits, all others, and all once more. */
async function measureSearch(book: Uint8Array) {
	return withReader(
		book,
		({ page }) =>
			page.evaluate(async (queryString) => {
				const { bookHost, devHost } = window;
				const { readerPublication } = await bookHost.open(window.book);
				await window.untilSettled();
				// Gives work that goes on after the first page a second to finish, so that it
				// burdens neither the times nor the longest task.
				await new Promise((resolve) => setTimeout(resolve, 1000));
				const channel = "READER_DOCUMENT_SEARCH";
				const documents = readerPublication.spine.map((_, readerDocumentIndex) => ({
					publicationId: bookHost.publicationId,
					readerDocumentIndex,
				}));
				let longestTask = 0;
				new PerformanceObserver((list) => {
					longestTask = Math.max(longestTask, ...list.getEntries().map(({ duration }) => duration));
				}).observe({ type: "longtask" });
				// The query is created once, and each run below refers to it by its id.
				devHost.notify(channel, "ISearchCreateTextQueryNotification", { queryId: 1, queryString });
				// A number asks for that many hits, null for all that remain. Each run sends the
				// query anew under the same iterator id, so a run has to be answered before the
				// next one starts.
				const execute = async (amount: number | null) => {
					const searchResultIteratorId = 1;
					devHost.notify(channel, "ISearchExecuteQueryNotification", {
						queryId: 1,
						readerPublicationDocumentIndexes: documents,
						searchResultIteratorId,
					});
					const start = performance.now();
					const { items } = await devHost.request<{ items: unknown[] }>(
						channel,
						amount === null ? "ISearchIteratorTakeRemainingRequest" : "ISearchIteratorTakeRequest",
						{ amount, searchResultIteratorId },
					);
					return { hits: items.length, time: performance.now() - start };
				};
				const first = await execute(10);
				const all = await execute(null);
				// The repeated run is awaited here, after the other two. longestTask is read
				// before it, so the tasks of the repetition are not in that figure.
				return { all, first, longestTask, again: await execute(null) };
			}, wordPart),
		slowdown,
	);
}

async function measureBook(book: Uint8Array): Promise<Figure[]> {
	// The number of hits goes into the name of a figure, so it shows when a changed text or search
	// finds more or fewer.
	const { again, all, first, longestTask } = await measureSearch(book);
	return [
		{ of: "first ten hits", value: first.time, unit: "ms" },
		{ of: `all ${all.hits} hits`, value: all.time, unit: "ms" },
		{ of: "all hits once more", value: again.time, unit: "ms" },
		// Writing all hits into one answer is a task, too.
		{ of: "longest task", value: longestTask, unit: "ms", limit: 50 + 70 * slowdown },
	];
}

export const benchmarks: Benchmark[] = [
	{
		name: `Long search in moby-dick-mo, slowed ${slowdown} times`,
		run: () => measureBook(readSample("books/moby-dick-mo.epub")),
	},
	{
		name: `Long search in one chapter of 1.2 MB, slowed ${slowdown} times`,
		run: () => measureBook(createBook({ chapters: [createNovel(1_200_000).text] })),
	},
	{
		name: "Long search, text doubled",
		async run() {
			const search = async (length: number) => {
				const book = createBook({ chapters: [createNovel(length).text] });
				const times: number[] = [];
				// Each run opens a new reader, so none profits from an earlier search. The fastest
				// of the three counts.
				for (let run = 0; run < 3; run++) {
					const { all, first } = await measureSearch(book);
					times.push(first.time + all.time);
				}
				return Math.min(...times);
			};
			const single = await search(600_000);
			// Time that grows in step with the text gives about 2 for twice the length, and
			// quadratic growth would give about 4. The limit of 2.2 leaves a tenth for variation.
			return [{ value: (await search(1_200_000)) / single, unit: "times", limit: 2.2 }];
		},
	},
];
