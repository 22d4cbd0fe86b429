/*
 * Measures how soon a book's first page stands, how long jumps, page turns and page counting take,
 * and how much the host is asked for before the first page. A measuring function hands a book to
 * withReader, drives window.bookHost and window.devHost inside the page, and gives plain numbers
 * back, from which the benchmarks make figures, many with a limit. Code passed to evaluate runs in
 * the browser and sees this module's values only if they are handed over. Measurements on a shown
 * page first open the book and wait until it has settled.
 */
import type { Page } from "playwright-core";
import { createBook, createNovelBook, createPictureBook, readSample } from "./books.ts";
import { type Benchmark, type Figure, median } from "./measure.ts";
import { closeReaders, withReader } from "./openReader.ts";
import { createChapter, createNovel } from "./texts.ts";

export const close = closeReaders;

/** Where hosts leave the reader page alone for so long after its greeting, it has warmed up. */
const pauseMs = 500;

/**
 * From the request that loads the book to its first page, each time in a new reader. What the development host takes
 * to encode the book's bytes is left out.
 */
async function measureFirstPage(book: Uint8Array, pause: number, slowdown = 1): Promise<number> {
	const times: number[] = [];
	for (let run = 0; run < 5; run++) {
		times.push(
			await withReader(
				book,
				({ page }) =>
					page.evaluate(async () => {
						const { bookHost, devHost, untilSettled } = window;
						let pending = 0;
						let pendingSince = 0;
						let hostTime = 0;
						// Adds up the time in which at least one request is open, so that
						// overlapping requests are not counted twice. With requests at 0 and 2 ms,
						// answered at 5 and 8 ms, pending goes 1, 2, 1, 0: the clock starts at 0,
						// stops at 8, and hostTime grows by 8 ms, not by 11.
						devHost.onEnvelope = (direction, { type }) => {
							if (direction === "in" && type === "REQUEST" && pending++ === 0) {
								pendingSince = performance.now();
							} else if (direction === "out" && type.startsWith("RESPONSE") && --pending === 0) {
								hostTime += performance.now() - pendingSince;
							}
						};
						const start = performance.now();
						await bookHost.open(window.book);
						await untilSettled();
						// If the page stood after 120 ms and requests were open for 30 of them, 90
						// ms are left.
						return performance.now() - start - hostTime;
					}),
				slowdown,
				pause,
			),
		);
	}
	// Disturbances from outside add time, so the fastest of the five runs comes closest to what
	// the reader itself needs.
	return Math.min(...times);
}

/** What the host was asked for until the first page stood. */
async function countFetches(filmLength: number): Promise<{ requests: number; kilobytes: number }> {
	const chapters = Array.from({ length: 20 }, (_, index) => createChapter(30_000, index + 1));
	return withReader(createBook({ chapters, filmLength }), ({ page }) =>
		page.evaluate(async () => {
			await window.bookHost.open(window.book);
			await window.untilSettled();
			const ranges = [...window.devHost.fetchedRanges.values()].flat();
			// The end of a range is exclusive: from 0 to 1000 are 1000 bytes. Ranges that overlap
			// count in full each time.
			const bytes = ranges.reduce((sum, [start, end]) => sum + end - start, 0);
			return { requests: ranges.length, kilobytes: bytes / 1000 };
		}),
	);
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
					// Emptied in place, because the observer keeps pushing into this same array.
					tasks.length = 0;
					const start = performance.now();
					await work();
					await window.untilSettled();
					// Taken before the pause below. The pause thus leaves the time alone, but lets
					// long tasks that come after the jump, and entries delivered late, still count
					// for this step.
					const time = performance.now() - start;
					await new Promise((resolve) => setTimeout(resolve, 500));
					// The 0 covers a step without any long task, where Math.max of nothing would
					// be -Infinity.
					figures.push({ of, time, longestTask: Math.max(0, ...tasks) });
				};
				await measure("opening it", () => bookHost.open(window.book));
				const contents = await bookHost.fetchContents();
				// Each name stands at the index of its entry in the contents, so both lists have
				// to keep the same order. Index 0 is skipped below, and the jumps start from where
				// the book opened.
				const places = ["", "to 10 %", "to 50 %", "to 100 %", "to the chapter behind it"];
				for (const [index, of] of places.entries()) {
					if (index > 0) {
						await measure(of, () => bookHost.goTo(contents[index]?.locator));
					}
				}
				// Has to follow the last jump, since it starts from the page that this one led to.
				await measure("one page back from there", () => bookHost.previous());
				return figures;
			}),
		slowdown,
	);
	// Each step gives two figures. The index is that of the step, so the limit for the longest
	// task is left out for the opening alone. It is 75 ms at full speed and 150 ms when slowed 4
	// times.
	return jumps.flatMap(({ of, time, longestTask }, index) => [
		{ of, value: time, unit: "ms" },
		{
			of: `${of}, longest task`,
			value: longestTask,
			unit: "ms",
			// Opening lays the whole text out at once. Later tasks are slices of 50 ms, with one smaller layout.
			...(index === 0 ? {} : { limit: 50 + 25 * slowdown }),
		},
	]);
}

/** The page before a chapter is the last of the chapter before, which has to be cut to its end for it. */
async function measureJumpBehindLongChapter(slowdown: number): Promise<number> {
	// The long chapter lies between two short ones. The book opens, and the jump to the contents
	// entry at index 2 then passes over the long one.
	const chapters = [createChapter(5000), createNovel(1_000_000).text, createChapter(5000, 2)];
	return withReader(
		createBook({ chapters, contents: ["0.xhtml", "1.xhtml", "2.xhtml"] }),
		({ page }) =>
			page.evaluate(async () => {
				const { bookHost, untilSettled } = window;
				await bookHost.open(window.book);
				const contents = await bookHost.fetchContents();
				// Whatever opening still has to do must be over before the clock starts, or it
				// would count as part of the jump.
				await untilSettled();
				const start = performance.now();
				await bookHost.goTo(contents[2]?.locator);
				await untilSettled();
				return performance.now() - start;
			}),
		slowdown,
	);
}

/** Counts all pages of the book by cutting them, while nobody turns any. */
async function measureCounting(book: Uint8Array): Promise<Figure[]> {
	const { longestTask, time } = await withReader(book, ({ page }) =>
		page.evaluate(async () => {
			const { bookHost, devHost } = window;
			// Sent before the book is opened, so that the options are already requested when its
			// pages are laid out.
			devHost.notify("VIEW", "IViewSetViewOptionsNotification", {
				options: { pageProgressionTimelineOptions: { enabled: true, forceCompleteRendition: true } },
			});
			// Also set up before opening: a count that is finished while the first page is still
			// settling would otherwise be missed, and the wait below would not end.
			const isCounted = new Promise<void>((resolve) => {
				devHost.listen(({ type }) => {
					if (type === "IViewPageProgressionTimelineRecalculatedNotification") {
						resolve();
					}
				});
			});
			await bookHost.open(window.book);
			await window.untilSettled();
			let longest = 0;
			// Starts observing after the first page stands, which keeps the long tasks of opening
			// out of the figure that has a limit.
			new PerformanceObserver((list) => {
				longest = Math.max(longest, ...list.getEntries().map(({ duration }) => duration));
			}).observe({ type: "longtask" });
			const start = performance.now();
			await isCounted;
			return { longestTask: longest, time: performance.now() - start };
		}),
	);
	return [
		{ value: time, unit: "ms" },
		{ of: "longest task", value: longestTask, unit: "ms", limit: 50 },
	];
}

export const benchmarks: Benchmark[] = [
	...["moby-dick-mo", "linear-algebra", "childrens-literature"].map((name) => ({
		name: `Reader: first page of ${name}`,
		async run() {
			const book = readSample(`books/${name}.epub`);
			// The calls below are awaited one after another, so that no two readers compete for
			// the processor.
			const measure = async (of: string, limit: number, pause: number, slowdown?: number) => {
				return { of, value: await measureFirstPage(book, pause, slowdown), unit: "ms", limit };
			};
			return [
				await measure("half a second after the greeting", 200, pauseMs),
				await measure("at once", 330, 0),
				await measure("slowed 4 times", 500, pauseMs, 4),
			];
		},
	})),
	{
		name: "Reader: first page of a chapter with 20 MB of pictures",
		async run() {
			const book = createPictureBook();
			return [
				{ value: await measureFirstPage(book, pauseMs), unit: "ms", limit: 200 },
				{ of: "slowed 4 times", value: await measureFirstPage(book, pauseMs, 4), unit: "ms", limit: 700 },
			];
		},
	},
	{
		name: "Reader: before the first page",
		async run() {
			// The two books differ only in the length of their film. The figures of the small one
			// become the limits for the large one: no more requests, and at most a tenth more
			// bytes, so 500 kB would allow 550 kB.
			const small = await countFetches(1e6);
			const large = await countFetches(1e8);
			return [
				{ of: "requests for a book of 1 MB", value: small.requests, unit: "" },
				{ of: "bytes", value: small.kilobytes, unit: "kB" },
				{ of: "requests for a book of 100 MB", value: large.requests, unit: "", limit: small.requests },
				{ of: "bytes", value: large.kilobytes, unit: "kB", limit: small.kilobytes * 1.1 },
			];
		},
	},
	{ name: "Reader: a novel of 1.2 MB in one file", run: () => measureJumps(1) },
	{ name: "Reader: a novel of 1.2 MB in one file, slowed 4 times", run: () => measureJumps(4) },
	{
		name: "Reader: jump to the chapter behind one of 1 MB",
		run: async () => [
			{ value: await measureJumpBehindLongChapter(1), unit: "ms" },
			{ of: "slowed 6 times", value: await measureJumpBehindLongChapter(6), unit: "ms" },
		],
	},
	{
		name: "Reader: counting the pages of moby-dick-mo",
		run: () => measureCounting(readSample("books/moby-dick-mo.epub")),
	},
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
					// Comes back after the turn has settled, so the next tap meets a page at rest.
					starts.push(await measureStartOfTurn(page));
				}
				const quick = await page.evaluate(async () => {
					const { bookHost, untilSettled } = window;
					// Without a visible page this is NaN. The difference is then NaN too, which is
					// not equal to 10, so the check below throws instead of passing.
					const readPageIndex = () =>
						(bookHost.viewData.visiblePages as { pageIndexInReflowedDocument: number }[])[0]
							?.pageIndexInReflowedDocument ?? Number.NaN;
					const before = readPageIndex();
					const start = performance.now();
					// All ten calls are made before any is awaited, so they come faster than the
					// turns can finish. The page index counts within one document, so the check
					// holds as long as these turns stay inside it.
					await Promise.all(Array.from({ length: 10 }, () => bookHost.next()));
					await untilSettled();
					return { pages: readPageIndex() - before, time: performance.now() - start };
				});
				// The time would mean nothing if taps had been dropped or counted twice.
				if (quick.pages !== 10) {
					throw new Error(`Ten quick taps led ${quick.pages} pages on`);
				}
				return [
					// Three frames, and what the clocks differ by.
					{ of: "from the tap to the first movement", value: median(starts), unit: "ms", limit: 55 },
					{ of: "ten quick ones", value: quick.time, unit: "ms" },
				];
			}),
	},
];

/** Taps on the shown page. The host turns it, and its first movement ends the time. */
async function measureStartOfTurn(page: Page): Promise<number> {
	const device = page.locator("#device");
	// Not awaited here: the function has to be listening and polling in the page while the tap
	// below is made from outside.
	const time = page.evaluate(async () => {
		const { bookHost, devHost } = window;
		const reader = (document.getElementById("device") as HTMLIFrameElement).contentWindow as Window;
		// Each window counts its time from its own origin. If the frame's origin lies 200 ms after
		// this window's, an event at 50 ms there happened at 250 ms here.
		const toOwnTime = (view: Window, time: number) =>
			view.performance.timeOrigin + time - performance.timeOrigin;
		let tapped = 0;
		// The frame that lies in the middle of the screen's width, 300 pixels down. Its left edge
		// is remembered to notice when it starts to move.
		const shown = reader.document.elementFromPoint(reader.innerWidth / 2, 300) as HTMLIFrameElement;
		const { left } = shown.getBoundingClientRect();
		const view = shown.contentWindow as Window;
		view.addEventListener("pointerup", ({ timeStamp }) => {
			tapped = toOwnTime(view, timeStamp);
		});
		const turn = new Promise<unknown>((resolve) => {
			// Stops listening before it turns the page, so that further mouse events of the same
			// tap don't turn another one.
			const stop = devHost.listen(({ type }) => {
				if (type === "IViewMouseEngineEventNotification") {
					stop();
					resolve(bookHost.next());
				}
			});
		});
		// Looks again after every short timeout until the frame has moved by at least half a
		// pixel. If the page never moves, this loop doesn't end.
		while (Math.abs(shown.getBoundingClientRect().left - left) < 0.5) {
			await new Promise((resolve) => setTimeout(resolve, 1));
		}
		const started = performance.now();
		// The time is already taken. This waits for the turn to end, so that the next measurement
		// starts from a resting page.
		await turn;
		await window.untilSettled();
		return started - tapped;
	});
	const { x = 0, y = 0, width = 0, height = 0 } = (await device.boundingBox()) ?? {};
	// Leaves the function in the page time to find the frame and add its listeners before the tap.
	await page.waitForTimeout(100);
	await page.touchscreen.tap(x + width / 2, y + height / 2);
	return time;
}
