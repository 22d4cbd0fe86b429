import { createBook } from "./books.ts";
import type { Benchmark, Figure } from "./measure.ts";
import { closeReaders, withReader } from "./openReader.ts";
import { createChapter } from "./texts.ts";

export const close = closeReaders;

const script = "<script>document.title = 'ran'</script></head>";

function createScrolledBook(hasScripts: boolean): Buffer {
	const chapters = Array.from({ length: 12 }, (_, index) => createChapter(30_000, index + 1));
	return createBook({
		chapters: hasScripts ? chapters.map((text) => text.replace("</head>", script)) : chapters,
		contents: chapters.map((_, index) => `${index}.xhtml`),
	});
}

/**
 * From the request that loads the book until its first chapter is to be seen. Chromium on a desktop starts a process
 * for the sandboxed frame, which phones don't.
 */
async function measureFirstChapter(hasScripts: boolean): Promise<number> {
	const times: number[] = [];
	for (let run = 0; run < 5; run++) {
		times.push(
			await withReader(createScrolledBook(hasScripts), ({ page }) =>
				page.evaluate(async () => {
					window.bookHost.setRenderer("SINGLE_DOCUMENT_SCROLL");
					const start = performance.now();
					await window.bookHost.open(window.book);
					await window.untilSettled();
					return performance.now() - start;
				}),
			),
		);
	}
	return Math.min(...times);
}

/** What ten chapters leave behind when another ten were read after them. */
function measureRemains(): Promise<Figure[]> {
	return withReader(createScrolledBook(true), async ({ page, readMetrics }) => {
		const read = async () => {
			await page.evaluate(async () => {
				const { bookHost, untilSettled } = window;
				const contents = await bookHost.fetchContents();
				for (const { locator } of [...contents.slice(1, 11), ...contents.slice(0, 1)]) {
					await bookHost.goTo(locator);
					await untilSettled();
				}
				// Neighbours are still on their way.
				await new Promise((resolve) => setTimeout(resolve, 1500));
			});
			const { Documents = 0 } = await readMetrics();
			return {
				frames: page.frames().length,
				workers: page.workers().length,
				documents: Documents,
				"object URLs": await page.evaluate(() => window.liveObjectUrls),
			};
		};
		await page.evaluate(async () => {
			window.bookHost.setRenderer("SINGLE_DOCUMENT_SCROLL");
			await window.bookHost.open(window.book);
		});
		const before = await read();
		const after = await read();
		return (Object.keys(before) as (keyof typeof before)[]).map((of) => ({
			of,
			value: after[of],
			unit: "",
			// Whether the last neighbour is kept depends on what was ready first.
			limit: before[of] + (of === "documents" ? 1 : 0),
		}));
	});
}

export const benchmarks: Benchmark[] = [
	{
		name: "Scripted chapter, first page",
		run: async () => [
			{
				value: await measureFirstChapter(true),
				unit: "ms",
				yardstick: { name: "ms without scripts", value: await measureFirstChapter(false) },
			},
		],
	},
	{ name: "Ten scripted chapters read again", run: measureRemains },
];
