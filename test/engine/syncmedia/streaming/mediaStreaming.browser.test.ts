/*
 * Plays generated MP3 files through real audio elements, either whole or fed piece by piece
 * through a media source, and checks how many reads it takes to start and to jump. openAudio()
 * returns once the element can play through, and leaves its clean-up in `cleanUps`. `requests`
 * lists the offset of each read in order, and tests empty it in place to count from a certain
 * point. Any warning or error left in the Logger spies fails a test, so one that provokes a
 * complaint has to check and clear it itself.
 */
import { afterEach, assert, describe, expect, it, vi } from "vitest";
import type { IResourceMetadata } from "../../../../src/core/io/resource.ts";
import { Logger } from "../../../../src/core/logging/Logger.ts";
import { BrowserDetector } from "../../../../src/core/platform/BrowserDetector.ts";
import { MediaSourceFactory } from "../../../../src/engine/syncmedia/streaming/MediaSourceFactory.ts";
import { touchPage } from "../../../support/touchPage.ts";
import { createMp3, createSource, frameDurationMs, framesPerHour } from "./mp3Files.ts";

const log = vi.spyOn(Logger, "logInfo").mockImplementation(() => {});
const warn = vi.spyOn(Logger, "logWarning").mockImplementation(() => {});
const logError = vi.spyOn(Logger, "logError").mockImplementation(() => {});

const cleanUps: (() => void)[] = [];
afterEach(() => {
	for (const cleanUp of cleanUps.splice(0)) {
		cleanUp();
	}
	// Copied before the mocks are cleared and checked last, so that a complaint fails its own test
	// and not the next one too.
	const complaints = [...warn.mock.calls, ...logError.mock.calls];
	vi.clearAllMocks();
	expect(complaints).toEqual([]);
});

async function openAudio(
	bytes: Uint8Array,
	changes?: Partial<IResourceMetadata>,
	enableMediaStreaming = true,
) {
	const source = createSource(bytes, { delayMs: 5, ...changes });
	const factory = new MediaSourceFactory(source.provider, null, {
		enableMediaStreaming,
		highPrecisionSeek: true,
	});
	const element = document.createElement("audio");
	element.muted = true;
	// Registered before the first wait, so that an element that fails to open is cleaned up as
	// well. Removing `src` does not unload the media by itself; it takes the load() call after it.
	cleanUps.push(() => {
		factory.destroy();
		element.removeAttribute("src");
		element.load();
	});
	const { urlPromise } = factory.createUrl(element, "audio/ch1.mp3");
	element.src = await urlPromise;
	await waitFor(element, "canplaythrough");
	return { element, provider: source.provider, requests: source.requests };
}

function waitFor(element: HTMLMediaElement, event: string): Promise<void> {
	return new Promise((resolve, reject) => {
		element.addEventListener(event, () => resolve(), { once: true });
		// A media error ends the wait with the element's own MediaError instead of a timeout.
		// After the awaited event this has no effect, since the promise is settled.
		element.addEventListener("error", () => reject(element.error), { once: true });
	});
}

async function seek(element: HTMLMediaElement, seconds: number): Promise<void> {
	element.currentTime = seconds;
	await waitFor(element, "seeked");
}

async function playToEnd(element: HTMLMediaElement): Promise<void> {
	// Starts to listen before playing, as a short rest could end before the code after play() goes
	// on.
	const ended = waitFor(element, "ended");
	await element.play();
	await ended;
}

const hourSeconds = (framesPerHour * frameDurationMs) / 1000;

describe("an MP3 file", () => {
	it("plays whole, and streamed to its end", async () => {
		await touchPage();
		const { bytes } = createMp3(2500);
		// 2500 frames of about 26.12 ms are 65.3 s, the 1:05 of the log message below.
		const seconds = (2500 * frameDurationMs) / 1000;
		for (const isStreamed of [false, true]) {
			const { element } = await openAudio(bytes, {}, isStreamed);
			// The browser estimates a whole file's length by its written bit rate.
			expect(Math.abs(element.duration - seconds)).toBeLessThan(0.2);
			await seek(element, seconds - 0.5);
			await playToEnd(element);
			expect(Math.abs(element.currentTime - seconds)).toBeLessThan(0.2);
			// Having reached the end must not be final: the element has to go back and play again,
			// streamed or not.
			await seek(element, 1);
			await element.play();
			await vi.waitFor(() => expect(element.currentTime).toBeGreaterThan(1.2));
		}
		// One message for two passes: only the streamed one logs.
		expect(log.mock.calls).toEqual([
			[
				"Streaming audio/ch1.mp3 - Audio - MPEG 1, Layer 3, 44100 Hz, CBR, Duration: 1:05 (from bitrate), Seek table: CBR",
			],
		]);
	});

	it("feeds an iPhone's media source when that asks for it", async () => {
		const sources: {
			streaming: boolean;
			sourceBuffers: SourceBufferList;
			dispatchEvent(event: Event): boolean;
		}[] = [];
		vi.stubGlobal(
			"ManagedMediaSource",
			class extends MediaSource {
				streaming = false;
				constructor() {
					super();
					sources.push(this);
				}
			},
		);
		vi.stubGlobal("MediaSource", undefined);
		// Not awaited, because the element can't become playable before `streaming` turns true
		// further down.
		const opening = openAudio(createMp3(2500).bytes);
		await vi.waitFor(() => expect(sources[0]?.sourceBuffers.length).toBe(1));
		const [source] = sources;
		assert(source);
		// Ten times the source's delay of 5 ms: enough for data to arrive, if any were appended
		// unasked.
		await new Promise((resolve) => setTimeout(resolve, 50));
		expect(source.sourceBuffers[0]?.buffered.length).toBe(0);
		// The flag is set before the event, as a listener may read it.
		source.streaming = true;
		source.dispatchEvent(new Event("startstreaming"));
		// A managed media source needs remote playback to be disabled on the element, unless there
		// is another source for it.
		expect((await opening).element.disableRemotePlayback).toBe(true);
		vi.unstubAllGlobals();
	});

	it("of an hour needs few chunks to start and to jump", async () => {
		const { element, requests } = await openAudio(createMp3(framesPerHour).bytes);
		expect(element.duration).toBeCloseTo(hourSeconds, 0);
		expect(requests.length).toBeLessThanOrEqual(3);
		await seek(element, 1800);
		// One more than it needs may be on its way.
		expect(requests.filter((offset) => offset > 10_000_000).length).toBeLessThanOrEqual(3);
		const { buffered } = element;
		// After the jump there is a single range that begins 5 s before the target, so what was
		// buffered at the start has been given up.
		expect([buffered.length, buffered.start(0)]).toEqual([1, expect.closeTo(1795, 0)]);
		await seek(element, 1799);
		// 1799 lies inside that range. A new load would have begun at 1794, so an unchanged start
		// shows that the buffer was used.
		expect(element.buffered.start(0)).toBeCloseTo(1795, 0);
	});

	it.each([true, false])("of variable rate is searched once (ranges: %s)", async (acceptsRanges) => {
		const { bytes } = createMp3(40_000, true);
		const { element, requests } = await openAudio(bytes, { acceptsRanges });
		await seek(element, 900);
		// No offset occurs twice: what was read while searching for the place is not fetched
		// again.
		expect(requests).toEqual([...new Set(requests)]);
		await seek(element, 100);
		requests.length = 0;
		await seek(element, 900);
		// The way to 900 s is known from the first jump, so the second one needs no new search.
		expect(requests.length).toBeLessThanOrEqual(3);
	});

	it("follows a slider that is dragged", async () => {
		const { element, requests } = await openAudio(createMp3(framesPerHour).bytes);
		requests.length = 0;
		for (let second = 100; second <= 3000; second += 100) {
			element.currentTime = second;
			// Shorter than the source's delay of 5 ms, so most of the thirty jumps are overtaken
			// by the next before their data arrives. Only the last, to 3000 s, decides what is
			// buffered in the end.
			await new Promise((resolve) => setTimeout(resolve, 1));
		}
		await waitFor(element, "seeked");
		expect(element.buffered.start(0)).toBeCloseTo(2995, 0);
		expect(element.currentTime).toBe(3000);
	});
});

describe("a stream that fails", () => {
	const quotaError = new DOMException("Full", "QuotaExceededError");
	const { appendBuffer } = SourceBuffer.prototype;
	// This runs while tests are collected, so the spy is also active in the tests above, where it
	// just passes calls on. The real method is taken before it, for the mocks to call.
	const append = vi.spyOn(SourceBuffer.prototype, "appendBuffer");

	it("for lack of memory gives up what was heard", async () => {
		const { element } = await openAudio(createMp3(2500).bytes);
		let isFull = true;
		append.mockImplementation(function (this: SourceBuffer, bytes) {
			// Fails once, on the first append during the seek. The implementation outlives this
			// test, but passes everything on once `isFull` is false.
			if (isFull && element.seeking) {
				isFull = false;
				throw quotaError;
			}
			appendBuffer.call(this, bytes);
		});
		// Shortly behind the 16 or 32 seconds that are buffered by now.
		await seek(element, 34);
		expect(element.buffered.length).toBe(1);
		// The range no longer starts near 0, so the beginning was removed to make room, and the
		// append that failed was made up for.
		expect(element.buffered.start(0)).toBeGreaterThan(10);
		expect(warn.mock.calls).toEqual([["Unable to append audio", quotaError]]);
		warn.mockClear();
	});

	it("for lack of any memory ends the playing", async () => {
		append.mockImplementation(() => {
			throw quotaError;
		});
		// Here making room doesn't help, since each append fails. The stream gives up, and the
		// element's error rejects the wait in openAudio().
		await expect(openAudio(createMp3(2500).bytes)).rejects.toBeInstanceOf(MediaError);
		expect(logError.mock.calls).toEqual([[expect.objectContaining({ errorType: "MEDIA_STREAM_ERROR" })]]);
		// The next test needs real appends again, and clearing the mocks would not bring them
		// back.
		append.mockRestore();
		logError.mockClear();
		warn.mockClear();
	});

	it("to read on tells the element", async () => {
		const { element, provider } = await openAudio(createMp3(20_000).bytes);
		vi.spyOn(provider, "fetch").mockRejectedValue(new Error("Lost"));
		// The file lasts about 522 s, so 400 s is a valid target, but its data can't be fetched
		// any more. The element must learn of it as a network error instead of seeking forever.
		await expect(seek(element, 400)).rejects.toMatchObject({ code: MediaError.MEDIA_ERR_NETWORK });
		// Reading ahead may have failed before the jump did.
		expect(logError.mock.calls[0]).toEqual([new Error("Lost")]);
		logError.mockClear();
	});
});

// Streaming begins at 1,000,000 bytes, so one byte less is loaded whole without a look inside. At
// the limit the content is examined, and zeros are turned down with a message. Another media type
// rules streaming out before that, even for real MP3 data.
it.each([
	["is small", new Uint8Array(999_999), {}, []],
	["only claims to be MP3", new Uint8Array(1_000_000), {}, ["This file does not seem to be an MP3 file"]],
	["is of another type", createMp3(2500).bytes, { mediaType: "audio/mp4" }, []],
])("doesn't stream a file that %s", async (_name, bytes, changes, messages) => {
	const { provider } = createSource(bytes, changes);
	const factory = new MediaSourceFactory(provider, null, { enableMediaStreaming: true });
	const url = await factory.createUrl(document.createElement("audio"), "audio/ch1.mp3").urlPromise;
	// Whatever the reason, the fallback must deliver the complete file.
	expect((await (await fetch(url)).blob()).size).toBe(bytes.length);
	expect(log.mock.calls.flat()).toEqual(messages);
	factory.destroy();
});

it("doesn't stream on a tablet that poses as a Mac", async () => {
	vi.spyOn(BrowserDetector, "getOsName").mockReturnValue("macOS");
	vi.spyOn(navigator, "maxTouchPoints", "get").mockReturnValue(5);
	const factory = new MediaSourceFactory(createSource(createMp3(2500).bytes).provider, null, {
		enableMediaStreaming: true,
	});
	await factory.createUrl(document.createElement("audio"), "audio/ch1.mp3").urlPromise;
	// The same kind of file would be streamed elsewhere and logged. Silence shows that it was not
	// even examined.
	expect(log).not.toHaveBeenCalled();
	factory.destroy();
});
