/*
 * Measures the audiobook player in a browser: how many chunks it asks for, how long jumps take,
 * how often it sends events and how much its heap grows. Each run opens a fresh audiobook and
 * drives its player. The list of requests is shared with the sound's source, so runs empty it in
 * place before the part they want to count.
 */
import { type AudiobookOptions, chunkTimeMs, openAudiobook } from "./audiobook.ts";
import type { Benchmark, Figure } from "./measure.ts";
import { findLongestTask } from "./pageTools.ts";

type Audiobook = Awaited<ReturnType<typeof openAudiobook>>;

async function startPlaying({ player, untilReady }: Audiobook): Promise<void> {
	// The listener must be there before play is called, or an early ready event would be missed.
	const ready = untilReady();
	player.play();
	await ready;
}

/**
 * Adds the memory behind array buffers to the JavaScript heap, in MB of a million bytes, so sound
 * that is kept counts here.
 */
async function readHeap(): Promise<number> {
	const { backingStorage = 0, JSHeapUsedSize = 0 } = await window.readMetrics();
	return (backingStorage + JSHeapUsedSize) / 1e6;
}

const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/** One minute at five times the speed, with lit-up text whose pages turn. */
async function measureMinute(options: AudiobookOptions): Promise<Figure[]> {
	const audiobook = await openAudiobook(options);
	const { player } = audiobook;
	await audiobook.showView();
	let positions = 0;
	let segments = 0;
	player.addEngineEventListener("syncMediaTimelinePositionChanged", () => positions++);
	player.addEngineEventListener("syncMediaSegmentActive", () => segments++);
	player.setPlaybackRate(5);
	await startPlaying(audiobook);
	// Playback settles first, so that what is built up at the start is not taken for growth.
	await wait(10_000);
	// Not the bytes of the sound, of which up to 16 MB are kept.
	const readOwnHeap = async () => ((await window.readMetrics()).JSHeapUsedSize ?? 0) / 1e6;
	const before = await readOwnHeap();
	// The clock, the player's time and both counters are taken without an await between them, so
	// no event can slip in. The segments go on counting and are compared with their earlier
	// number, while the positions start again at 0.
	const [start, startMs, startSegments] = [performance.now(), player.getApproximateElapsedTimeMs(), segments];
	positions = 0;
	await wait(60_000);
	const seconds = (performance.now() - start) / 1000;
	// Played time over real time should come to about 5 if the player keeps up. In the first
	// figure, 360 position events with 60 segments in 60 seconds would make (360 - 60) / 60 = 5,
	// just the limit.
	const playedSeconds = (player.getApproximateElapsedTimeMs() - startMs) / 1000;
	return [
		{
			of: "position events a second, besides one for each segment",
			value: (positions - (segments - startSegments)) / seconds,
			unit: "",
			limit: 5,
		},
		{ of: "segments a second", value: (segments - startSegments) / seconds, unit: "" },
		{ of: "speed", value: playedSeconds / seconds, unit: "" },
		{ of: "heap growth", value: (await readOwnHeap()) - before, unit: "MB", limit: 1 },
	];
}

/** Jumps into all ten files, in an order that seldom stays in one. */
async function measureJumps(options: AudiobookOptions, minutes: number): Promise<Figure[]> {
	let elements = 0;
	// Bound to the document, as the browser's method throws when called without it. The counting
	// version must be in place before the audiobook is opened, so that elements made on opening
	// count too.
	const createElement = document.createElement.bind(document);
	document.createElement = (name: string) => {
		elements += name === "audio" ? 1 : 0;
		return createElement(name);
	};
	const { jump } = await openAudiobook(options);
	let after20 = 0;
	let slowest = 0;
	for (let i = 1; i <= 500; i++) {
		// The first jumps go to chapters 7, 4, 1 and 8, and ten in a row reach each chapter once.
		// The minute must lie within the chapter's clips, or the jump would land in a later
		// chapter.
		slowest = Math.max(slowest, await jump((i * 7) % 10, (i * 13) % minutes));
		// Stays 0 until the twentieth jump and then keeps the count of that moment. As this is the
		// limit for the final count, the other 480 jumps may add no audio element.
		after20 ||= i === 20 ? elements : 0;
	}
	return [
		{ of: "audio elements", value: elements, unit: "", limit: after20 },
		{ of: "slowest", value: slowest, unit: "ms" },
	];
}

/**
 * 3000 clips of 200 ms fill ten minutes of a chapter, which is why the jumps to words stay below
 * minute 10. At five times the speed, 25 clips pass in a second.
 */
const words = { clipMs: 200, clipsPerChapter: 3000 };

export const benchmarks: Benchmark[] = [
	{
		name: "Long audiobook, constant rate",
		async run() {
			const audiobook = await openAudiobook();
			const { jump, player, requests, untilReady } = audiobook;
			await startPlaying(audiobook);
			const started = requests.length;
			// Until it has read as far ahead as it wants to.
			await wait(2000);
			// Emptied in place, because the source goes on writing to this same array.
			requests.length = 0;
			const jumpMs = await jump(0, 50);
			const jumped = requests.length;
			// Nine seeks from 0:00 to 48:00, each 20 ms after the last. A chunk takes 50 ms, so a
			// new seek comes before a chunk asked for by the previous one can arrive. The time is
			// taken from the tenth seek on.
			for (let i = 0; i < 9; i++) {
				player.seekToApproximateTimeMs(i * 360_000);
				await wait(20);
			}
			const last = performance.now();
			const ready = untilReady();
			player.seekToApproximateTimeMs(1_500_000);
			await ready;
			return [
				{ of: "chunks until it is ready", value: started, unit: "", limit: 3 },
				// Five seconds before the new place are read as well. They and it may lie in three chunks.
				{ of: "chunks for a jump to 50:00", value: jumped, unit: "", limit: 3 },
				{ of: "jump to 50:00", value: jumpMs, unit: "ms", limit: 3 * chunkTimeMs },
				{ of: "the last of ten jumps", value: performance.now() - last, unit: "ms", limit: 3 * chunkTimeMs },
			];
		},
	},
	{
		name: "Long audiobook, variable rate",
		async run() {
			const audiobook = await openAudiobook({ isVariable: true });
			const { jump, requests } = audiobook;
			await startPlaying(audiobook);
			const before = await readHeap();
			let repeated = 0;
			const longestTask = await findLongestTask(async () => {
				await jump(0, 50);
				// Requests less distinct requests: 40 with 38 different ones make 2. The count
				// starts at the opening and is taken right after the jump, before more reading
				// ahead can add to it.
				repeated = requests.length - new Set(requests).size;
			});
			const growth = (await readHeap()) - before;
			// Goes back to the start and repeats the jump, now counting from zero. The limit is
			// that of a constant rate, so the way to 50:00 may not be read through again.
			await jump(0, 1);
			requests.length = 0;
			await jump(0, 50);
			return [
				{ of: "chunks read twice for a jump to 50:00", value: repeated, unit: "", limit: 0 },
				{ of: "longest task of that jump", value: longestTask, unit: "ms", limit: 50 },
				{ of: "heap growth", value: growth, unit: "MB", limit: 25 },
				{ of: "chunks for the same jump again", value: requests.length, unit: "", limit: 3 },
			];
		},
	},
	{ name: "Long audiobook, a minute at rate 5", run: () => measureMinute({}) },
	{ name: "Long audiobook, a minute of words at rate 5", run: () => measureMinute(words) },
	{ name: "Long audiobook, 500 jumps", run: () => measureJumps({}, 60) },
	{ name: "Long audiobook, 500 jumps to words", run: () => measureJumps(words, 10) },
];
