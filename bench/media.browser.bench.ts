/*
 * Loads generated MP3s of an hour through the media source factory into a real audio element and
 * counts the chunks that this takes. `openAudio` answers once the element can play; `jump` empties
 * the shared list of requests, seeks and counts what was added. The list thus holds only the
 * requests since the last jump, and the order of the steps decides what a figure means.
 */
import { Logger } from "../src/core/logging/Logger.ts";
import { MediaSourceFactory } from "../src/engine/syncmedia/streaming/MediaSourceFactory.ts";
import {
	createMp3,
	createSource,
	type FakeSource,
	framesPerHour,
} from "../test/engine/syncmedia/streaming/mp3Files.ts";
import type { Benchmark } from "./measure.ts";
import { findLongestTask } from "./pageTools.ts";

/** Where the jump goes to, in seconds. */
const half = 1800;

interface OpenAudio extends FakeSource {
	element: HTMLAudioElement;
}

/** An hour of sound whose chunks take 50 ms each, ready to be played. */
async function openAudio(bytes: Uint8Array): Promise<OpenAudio> {
	Logger.setLogger({ logError() {}, logInfo() {}, logWarning() {} });
	const source = createSource(bytes, { delayMs: 50 });
	const factory = new MediaSourceFactory(source.provider, null, {
		enableMediaStreaming: true,
		highPrecisionSeek: true,
	});
	const element = document.createElement("audio");
	element.muted = true;
	element.src = await factory.createUrl(element, "audio/ch1.mp3").urlPromise;
	await waitFor(element, "canplay");
	return { ...source, element };
}

/**
 * Must be called in the same task that sets off the event, or the event could pass unheard. A
 * media error rejects instead of leaving the benchmark waiting.
 */
function waitFor(element: HTMLMediaElement, event: string): Promise<void> {
	return new Promise((resolve, reject) => {
		element.addEventListener(event, () => resolve(), { once: true });
		element.addEventListener("error", () => reject(element.error), { once: true });
	});
}

/** Answers how many chunks the jump took. */
async function jump({ element, requests }: OpenAudio, seconds: number): Promise<number> {
	// Emptied in place, because the source holds the same array and goes on adding to it.
	requests.length = 0;
	element.currentTime = seconds;
	await waitFor(element, "seeked");
	return requests.length;
}

async function readHeap(): Promise<number> {
	// A metric that the browser does not give counts as zero bytes.
	const { backingStorage = 0, JSHeapUsedSize = 0 } = await window.readMetrics();
	return backingStorage + JSHeapUsedSize;
}

export const benchmarks: Benchmark[] = [
	{
		name: "MP3 of an hour, constant rate",
		async run() {
			const audio = await openAudio(createMp3(framesPerHour).bytes);
			// The figures are worked out in order: the first count is read before the jump empties
			// the list.
			return [
				{ of: "chunks until it can play", value: audio.requests.length, unit: "", limit: 3 },
				// Five seconds before the new place are read as well. They and it may lie in three chunks.
				{ of: "chunks for a jump to its half", value: await jump(audio, half), unit: "", limit: 3 },
			];
		},
	},
	{
		name: "MP3 of an hour, variable rate",
		async run() {
			const audio = await openAudio(createMp3(framesPerHour, true).bytes);
			const started = audio.requests.length;
			const before = await readHeap();
			let repeated = 0;
			const longestTask = await findLongestTask(async () => {
				await jump(audio, half);
				// Four requests of which two are for the same chunk leave three in the set, which
				// makes one repeated.
				repeated = audio.requests.length - new Set(audio.requests).size;
			});
			// The element and its source are still in use here, so the growth is what they hold on
			// to after the jump.
			const after = await readHeap();
			// Moves away from the half, so that the last figure is a real jump back to a place
			// visited before.
			await jump(audio, 100);
			return [
				{ of: "chunks until it can play", value: started, unit: "", limit: 3 },
				{ of: "chunks read twice for a jump to its half", value: repeated, unit: "", limit: 0 },
				{ of: "longest task of that jump", value: longestTask, unit: "ms", limit: 50 },
				{ of: "heap that it left behind", value: (after - before) / 1e6, unit: "MB", limit: 25 },
				{ of: "chunks for the same jump again", value: await jump(audio, half), unit: "", limit: 3 },
			];
		},
	},
];
