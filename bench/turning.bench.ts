/*
 * Measures what turning pages costs in a running reader page: things still held in memory, late
 * frames during swipes, the longest task of a turn, and traffic from the page to its host. The
 * measurements hand withReader a callback that opens the book, waits for quiet, does the work and
 * reads counters before and after it or a recording made alongside. Functions given to
 * page.evaluate run inside the browser, so they see only their arguments and what lies on window.
 * The steps are awaited in order, because work left over from one would count in the next.
 */
import type { CDPSession } from "playwright-core";
import { createBook, createBookOfChapters, createNovelBook } from "./books.ts";
import { addMarks, createMarks } from "./marks.ts";
import { type Benchmark, type Figure, median } from "./measure.ts";
import { closeReaders, type OpenReader, withReader } from "./openReader.ts";
import { createChapter, createParagraphs } from "./texts.ts";

export const close = closeReaders;

const chapterLength = 100_000;

const sleep = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/** Opens the book without measuring anything. */
async function open({ page }: OpenReader, renderer: string, options: object): Promise<void> {
	await page.evaluate(
		async ([type, rendererOptions]) => {
			const { bookHost } = window;
			// The caller's options are spread last, so they win over the default given here. The
			// renderer is set before the book opens, so the first pages are already made with it.
			bookHost.setRenderer(type, { ignoreAspectRatio: true, ...rendererOptions });
			await bookHost.open(window.book);
			await window.untilSettled();
		},
		[renderer, options] as const,
	);
}

const turn = ({ page }: OpenReader, command: "next" | "previous", times: number) =>
	page.evaluate(
		async ([name, count]) => {
			// Waiting after each turn keeps turns from overlapping; the next command meets a page
			// at rest.
			for (let i = 0; i < count; i++) {
				await window.bookHost[name]();
				await window.untilSettled();
			}
		},
		[command, times] as const,
	);

/** What may not grow while somebody reads on. */
async function countHeldThings({ page, readMetrics }: OpenReader) {
	// Pages that are no longer needed are given up when there is time.
	await sleep(1000);
	const { Documents = 0, JSHeapUsedSize = 0, Nodes = 0 } = await readMetrics();
	const [iframes, objectUrls] = await page.evaluate(() => {
		// The reader lives in the document of the "device" frame. The query counts the frames of
		// that document only, not those nested deeper.
		const reader = (document.getElementById("device") as HTMLIFrameElement).contentDocument;
		return [reader?.querySelectorAll("iframe").length ?? 0, window.liveObjectUrls] as const;
	});
	return { iframes, documents: Documents, nodes: Nodes, "MB of heap": JSHeapUsedSize / 1e6, objectUrls };
}

/** Visits every chapter first, so that all caches are as full as they get. */
async function measureMemory(book: Uint8Array, renderer: string): Promise<Figure[]> {
	return withReader(book, async (reader) => {
		// Taken before any book is open. Only its count of object URLs is used, as the limit for
		// what may remain after closing.
		const unopened = await countHeldThings(reader);
		await open(reader, renderer, { disableAnimations: true });
		await reader.page.evaluate(async () => {
			const { bookHost, untilSettled } = window;
			const contents = await bookHost.fetchContents();
			// The first entry is appended again, so the tour ends at the first chapter and the
			// turns below start there.
			for (const { locator } of [...contents, ...contents.slice(0, 1)]) {
				await bookHost.goTo(locator);
				await untilSettled();
			}
		});
		await turn(reader, "next", 10);
		const before = await countHeldThings(reader);
		// As many turns back as forward, so that both counts are taken around the same place and
		// differ by what was kept, not by what is shown.
		await turn(reader, "next", 100);
		await turn(reader, "previous", 100);
		const after = await countHeldThings(reader);
		await reader.page.evaluate(() => window.bookHost.close());
		const closed = await countHeldThings(reader);
		// Growth of a fifth plus 2 is allowed: 3 iframes before give ceil(3.6) + 2 = 6 as the
		// limit. The added 2 matters for small counts, where a fifth is less than one thing.
		return [
			...(Object.keys(before) as (keyof typeof before)[]).map((name) => ({
				of: `${name} (after 10: ${Number(before[name].toPrecision(3))})`,
				value: after[name],
				unit: "",
				limit: Math.ceil(before[name] * 1.2) + 2,
			})),
			{
				of: "object URLs after the book was closed",
				value: closed.objectUrls,
				unit: "",
				limit: unopened.objectUrls,
			},
		];
	});
}

async function drag(devtools: CDPSession, points: Iterable<readonly [x: number, y: number]>): Promise<void> {
	// The first point puts the finger down and the later ones move it, so at least one point is
	// needed before the touchEnd below.
	let type: "touchStart" | "touchMove" = "touchStart";
	for (const [x, y] of points) {
		await devtools.send("Input.dispatchTouchEvent", { type, touchPoints: [{ x, y }] });
		type = "touchMove";
		await sleep(16);
	}
	// The protocol wants an empty list of points when the finger lifts.
	await devtools.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
}

/** Turns pages by swiping on a slow phone. */
async function measureFrames(renderer: string, marks: readonly string[] = []): Promise<Figure[]> {
	const swipes = 5;
	const durationMs = 300;
	const use = async (reader: OpenReader): Promise<Figure[]> => {
		await open(reader, renderer, { animationDurationMs: durationMs });
		await addMarks(reader.page, marks);
		await sleep(2000);
		const { devtools, page } = reader;
		const isScrolled = renderer === "SINGLE_DOCUMENT_SCROLL";
		let late = 0;
		let all = 0;
		for (let swipe = 0; swipe < swipes; swipe++) {
			// Deliberately not awaited here: the page records its frames while the drag runs. The
			// 12 points take about 200 ms and the animation 300, so both fit into the 800 ms.
			const frames = page.evaluate(async () => {
				const times: number[] = [];
				const end = performance.now() + 800;
				while (performance.now() < end) {
					times.push(await new Promise<number>((resolve) => requestAnimationFrame(resolve)));
				}
				// Since slice drops the first time, the same index in the full list is the frame
				// before. Times of 0, 16 and 50 give gaps of 16 and 34, of which one is late.
				return times.slice(1).map((time, index) => time - (times[index] ?? 0));
			});
			// The finger covers 220 pixels in steps of 20: upwards from 600 to 380 when scrolling,
			// otherwise leftwards from 340 to 120.
			const points = Array.from({ length: 12 }, (_, step) =>
				isScrolled ? ([200, 600 - step * 20] as const) : ([340 - step * 20, 400] as const),
			);
			await drag(devtools, points);
			const times = await frames;
			all += times.length;
			late += times.filter((time) => time > 32).length;
			await page.evaluate(() => window.untilSettled());
		}
		const frames = { of: `frames over 32 ms, of ${all}`, value: late, unit: "" };
		if (isScrolled) {
			return [frames];
		}
		// The command waits by itself until the view can turn. Waiting here first keeps that time
		// out of the measurement.
		await page.waitForFunction(() => window.bookHost.viewData.canPerformNext);
		const settled = await page.evaluate(async () => {
			const start = performance.now();
			await window.bookHost.next();
			return performance.now() - start;
		});
		return [
			frames,
			{ of: "a turn by command, beyond its animation", value: settled - durationMs, unit: "ms" },
		];
	};
	return withReader(createBook({ chapters: [createChapter(chapterLength)] }), use, 6);
}

/**
 * The fields of a Chrome trace event that are needed here. Times are in microseconds, and pid with
 * tid names the thread.
 */
interface TraceEvent {
	name: string;
	pid: number;
	tid: number;
	ts: number;
	/** Microseconds that the thread really worked. */
	tdur?: number;
}

/** The longest time that the page could draw nothing, in the median of some turns. */
async function measureLongestTask(slowdown: number): Promise<number> {
	// An odd number, so the median can be one measured turn instead of a mean of two.
	const turns = 11;
	const use = async (reader: OpenReader): Promise<number> => {
		const { page } = reader;
		await open(reader, "SINGLE_PAGE_SWIPE", {});
		await sleep(2000);
		// The first turns run code for the first time.
		await turn(reader, "next", 3);
		const browser = page.context().browser();
		// The first category brings the tasks of the threads, the second the marks set by
		// performance.mark. Without the marks no task could be assigned to a turn.
		await browser?.startTracing(page, { categories: ["toplevel", "blink.user_timing"] });
		for (let index = 0; index < turns; index++) {
			await page.evaluate(() => performance.mark("turn"));
			await turn(reader, "next", 1);
			// Gives work that follows a turn time to run before the next mark, so it counts for
			// the turn that caused it.
			await sleep(500);
		}
		const trace = await browser?.stopTracing();
		const { traceEvents } = JSON.parse(String(trace)) as { traceEvents: TraceEvent[] };
		const marks = traceEvents.filter(({ name }) => name === "turn");
		// The marks were set on the page's main thread, so their pid and tid pick out its tasks
		// from those of all other threads.
		const tasks = traceEvents.filter(
			({ name, pid, tid }) => name.endsWith("RunTask") && pid === marks[0]?.pid && tid === marks[0]?.tid,
		);
		// A turn owns the tasks that start between its mark and the next one; the last turn has no
		// end. This relies on the marks being in order of time.
		const longest = marks.map(({ ts }, index) => {
			const end = marks[index + 1]?.ts ?? Number.POSITIVE_INFINITY;
			return Math.max(...tasks.filter((task) => task.ts >= ts && task.ts < end).map(({ tdur = 0 }) => tdur));
		});
		return median(longest) / 1000;
	};
	return withReader(createBook({ chapters: [createChapter(chapterLength)] }), use, slowdown);
}

interface Traffic {
	envelopes: number;
	kilobytes: number;
	threadTime: number;
}

/**
 * Starts new counters on each call, so two measurements in one reader don't add up. Only envelopes
 * that reach the host count, sized by the length of their JSON text.
 */
async function measureTraffic(reader: OpenReader, work: () => Promise<unknown>): Promise<Traffic> {
	const { page, readMetrics } = reader;
	await page.evaluate(() => {
		window.traffic = { envelopes: 0, bytes: 0 };
		window.devHost.onEnvelope = (direction, envelope) => {
			if (direction === "in") {
				window.traffic.envelopes++;
				window.traffic.bytes += JSON.stringify(envelope).length;
			}
		};
	});
	const before = await readMetrics();
	await work();
	const after = await readMetrics();
	const { envelopes, bytes } = await page.evaluate(() => window.traffic);
	// TaskDuration is a running total in seconds, hence the difference and the factor: 1.20 before
	// and 1.25 after are 50 ms.
	const threadTime = ((after.TaskDuration ?? 0) - (before.TaskDuration ?? 0)) * 1000;
	return { envelopes, kilobytes: bytes / 1000, threadTime };
}

async function measureBridge(book: Uint8Array): Promise<{ drag: Traffic; turn: Traffic }> {
	return withReader(book, async (reader) => {
		await open(reader, "SINGLE_PAGE_SWIPE", {});
		await turn(reader, "next", 2);
		await sleep(1000);
		// One full sine wave: from 200 out to 300, back to 100 and home to 200. Dividing by 119,
		// the last step, closes the wave, so the finger lifts where it went down.
		const points = Array.from({ length: 120 }, (_, step) => {
			return [200 + 100 * Math.sin((step / 119) * 2 * Math.PI), 400] as const;
		});
		const dragTraffic = await measureTraffic(reader, () => drag(reader.devtools, points));
		await sleep(1000);
		return { drag: dragTraffic, turn: await measureTraffic(reader, () => turn(reader, "next", 1)) };
	});
}

/** Some 50 on each of the first pages. */
const manyMarks = createMarks(createParagraphs(chapterLength), 15, 30).slice(0, 800);

/**
 * The name of the scrolling renderer must stay the same as the one measureFrames compares with,
 * which decides the direction of the swipe.
 */
const renderers = ["SINGLE_PAGE_SWIPE", "SPREAD_SWIPE", "FLIP_BOOK", "STACK", "SINGLE_DOCUMENT_SCROLL"];

export const benchmarks: Benchmark[] = [
	{
		name: "200 turns in a book of 60 chapters",
		run: () => measureMemory(createBookOfChapters(60, 20_000), "SINGLE_PAGE_SWIPE"),
	},
	{
		name: "200 turns of two pages",
		run: () => measureMemory(createBookOfChapters(60, 20_000), "SPREAD_SWIPE"),
	},
	{
		name: "200 turns in a novel in one file",
		run: () => measureMemory(createNovelBook(), "SINGLE_PAGE_SWIPE"),
	},
	{
		name: "Longest task of a turn",
		// The two runs are awaited one after the other, so they don't compete for the processor.
		run: async () => [
			{ value: await measureLongestTask(1), unit: "ms", limit: 12 },
			{ of: "slowed 4 times", value: await measureLongestTask(4), unit: "ms", limit: 40 },
		],
	},
	...renderers.map((renderer) => ({
		name: `Swipes, slowed 6 times: ${renderer}`,
		run: () => measureFrames(renderer),
	})),
	...renderers.map((renderer) => ({
		name: `Swipes over 50 marks, slowed 6 times: ${renderer}`,
		run: () => measureFrames(renderer, manyMarks),
	})),
	{
		name: "Bridge",
		async run() {
			const short = await measureBridge(createBookOfChapters(5, 20_000));
			const long = await measureBridge(createBookOfChapters(300, 20_000));
			// The short book sets the limits for the long one, so costs that grow with the number
			// of chapters show up. If 50 envelopes suffice for 5 chapters, 300 chapters may take
			// 60.
			const compare = (of: string, one: Traffic, other: Traffic): Figure[] => [
				{ of: `${of}, envelopes`, value: other.envelopes, unit: "", limit: Math.ceil(one.envelopes * 1.2) },
				{ of: `${of}, bytes`, value: other.kilobytes, unit: "kB", limit: Math.ceil(one.kilobytes * 1.2) },
				{
					of: `${of}, page's thread`,
					value: other.threadTime,
					unit: "ms",
					limit: Math.ceil(one.threadTime * 2),
				},
			];
			return [
				...compare("a drag of two seconds", short.drag, long.drag),
				...compare("a turn", short.turn, long.turn),
			];
		},
	},
];

declare global {
	interface Window {
		/**
		 * Exists in the page only once measureTraffic has set it.
		 */
		traffic: { envelopes: number; bytes: number };
	}
}
