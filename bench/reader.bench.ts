import { createBook, createNovelBook, readSample } from "./books.ts";
import { type Benchmark, type Figure, median } from "./measure.ts";
import { closeReaders, withReader } from "./openReader.ts";
import { createChapter } from "./texts.ts";

export const close = closeReaders;

/** From the request that loads the book to its first page, each time in a new reader. */
async function measureFirstPage(book: Uint8Array, slowdown: number): Promise<number> {
	const times: number[] = [];
	for (let run = 0; run < 3; run++) {
		times.push(
			await withReader(
				book,
				({ page }) =>
					page.evaluate(async () => {
						const start = performance.now();
						await window.bookHost.open(window.book);
						await window.untilSettled();
						return performance.now() - start;
					}),
				slowdown,
			),
		);
	}
	return Math.min(...times);
}

/** Bytes that the host was asked for until the first page stood. */
async function measureBytes(of: string, filmLength: number): Promise<Figure[]> {
	const chapters = Array.from({ length: 20 }, (_, index) => createChapter(30_000, index + 1));
	const book = createBook({ chapters, filmLength });
	const { requests, bytes } = await withReader(book, ({ page }) =>
		page.evaluate(async () => {
			await window.bookHost.open(window.book);
			await window.untilSettled();
			const ranges = [...window.devHost.fetchedRanges.values()].flat();
			return { requests: ranges.length, bytes: ranges.reduce((sum, [start, end]) => sum + end - start, 0) };
		}),
	);
	return [
		{ of: `${of}, requests`, value: requests, unit: "" },
		{ of: `${of}, bytes`, value: bytes / 1000, unit: "kB", limit: 1000 },
	];
}

/** From each entry of the contents to the next, with the longest time that the page stood still. */
async function measureJumps(slowdown: number): Promise<Figure[]> {
	const jumps = await withReader(
		createNovelBook(),
		({ page }) =>
			page.evaluate(async () => {
				const { bookHost } = window;
				const tasks: number[] = [];
				const observer = new PerformanceObserver((list) => {
					tasks.push(...list.getEntries().map(({ duration }) => duration));
				});
				observer.observe({ type: "longtask" });
				const figures: { of: string; time: number; longestTask: number }[] = [];
				const measure = async (of: string, work: () => Promise<unknown>) => {
					tasks.length = 0;
					const start = performance.now();
					await work();
					await window.untilSettled();
					const time = performance.now() - start;
					await new Promise((resolve) => setTimeout(resolve, 500));
					figures.push({ of, time, longestTask: Math.max(0, ...tasks) });
				};
				await measure("opening it", () => bookHost.open(window.book));
				const contents = await bookHost.fetchContents();
				const places = ["", "to 10 %", "to 50 %", "to 100 %", "to the chapter behind it"];
				for (const [index, of] of places.entries()) {
					if (index > 0) {
						await measure(of, () => bookHost.goTo(contents[index]?.locator));
					}
				}
				await measure("one page back from there", () => bookHost.previous());
				return figures;
			}),
		slowdown,
	);
	return jumps.flatMap(({ of, time, longestTask }) => [
		{ of, value: time, unit: "ms" },
		{ of: `${of}, longest task`, value: longestTask, unit: "ms", limit: 50 * slowdown },
	]);
}

export const benchmarks: Benchmark[] = [
	{
		name: "Reader: first page of moby-dick-mo",
		async run() {
			const book = readSample("books/moby-dick-mo.epub");
			return [
				{ value: await measureFirstPage(book, 1), unit: "ms", limit: 300 },
				{ of: "slowed 6 times", value: await measureFirstPage(book, 6), unit: "ms", limit: 2000 },
			];
		},
	},
	{
		name: "Reader: before the first page",
		run: async () => [
			...(await measureBytes("of a 1 MB book", 1e6)),
			...(await measureBytes("of a 100 MB book", 1e8)),
		],
	},
	{ name: "Reader: a novel of 1.2 MB in one file", run: () => measureJumps(1) },
	{ name: "Reader: a novel of 1.2 MB in one file, slowed 4 times", run: () => measureJumps(4) },
	{
		name: "Reader: turns",
		run: () =>
			withReader(createNovelBook(100_000), async ({ page }) => {
				await page.evaluate(async () => {
					await window.bookHost.open(window.book);
					await window.untilSettled();
				});
				const starts: number[] = [];
				for (let turn = 0; turn < 10; turn++) {
					starts.push(await measureStartOfTurn(page));
				}
				const quick = await page.evaluate(async () => {
					const { bookHost, untilSettled } = window;
					const readPageIndex = () =>
						(bookHost.viewData.visiblePages as { pageIndexInReflowedDocument: number }[])[0]
							?.pageIndexInReflowedDocument ?? Number.NaN;
					const before = readPageIndex();
					const start = performance.now();
					await Promise.all(Array.from({ length: 10 }, () => bookHost.next()));
					await untilSettled();
					return { pages: readPageIndex() - before, time: performance.now() - start };
				});
				if (quick.pages !== 10) {
					throw new Error(`Ten quick taps led ${quick.pages} pages on`);
				}
				return [
					{ of: "from the tap to the first movement", value: median(starts), unit: "ms", limit: 50 },
					{ of: "ten quick ones", value: quick.time, unit: "ms" },
				];
			}),
	},
];

/** Taps on the shown page. The host turns it, and its first animation ends the time. */
async function measureStartOfTurn(page: import("playwright-core").Page): Promise<number> {
	const device = page.locator("#device");
	const time = page.evaluate(async () => {
		const { bookHost, devHost } = window;
		const reader = (document.getElementById("device") as HTMLIFrameElement).contentWindow as Window;
		const toOwnTime = (view: Window, time: number) =>
			view.performance.timeOrigin + time - performance.timeOrigin;
		let tapped = 0;
		for (const frame of reader.document.querySelectorAll("iframe")) {
			const view = frame.contentWindow as Window;
			view.addEventListener("pointerup", ({ timeStamp }) => {
				tapped = toOwnTime(view, timeStamp);
			});
		}
		const turn = new Promise<unknown>((resolve) => {
			const stop = devHost.listen(({ type }) => {
				if (type === "IViewMouseEngineEventNotification") {
					stop();
					resolve(bookHost.next());
				}
			});
		});
		while (!reader.document.getAnimations().some(({ playState }) => playState === "running")) {
			await new Promise((resolve) => setTimeout(resolve, 1));
		}
		const started = performance.now();
		await turn;
		await window.untilSettled();
		return started - tapped;
	});
	const { x = 0, y = 0, width = 0, height = 0 } = (await device.boundingBox()) ?? {};
	await page.waitForTimeout(100);
	await page.touchscreen.tap(x + width / 2, y + height / 2);
	return time;
}
