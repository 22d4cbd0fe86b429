/*
 * Drives the audio runtime with real media elements and generated MP3 bytes, and judges it by the
 * short texts that its callbacks write into `calls`. A test opens a timeline with open(), brings
 * it to "ready" with prepare() and lets it run with playUntil(), which acts as the player would.
 * The Logger spies are shared by all tests, so their records are cleared before each one. `close`
 * always belongs to the runtime opened last, and afterEach destroys that one.
 */
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { Logger } from "../../../../src/core/logging/Logger.ts";
import { BrowserDetector } from "../../../../src/core/platform/BrowserDetector.ts";
import { touchPage } from "../../../support/touchPage.ts";
import { createMp3, createSource } from "../streaming/mp3Files.ts";
import { type AudioTimelineOptions, type Clip, openAudioRuntime } from "./audioTimeline.ts";

/** Of five seconds. */
const { bytes } = createMp3(192);
const warn = vi.spyOn(Logger, "logWarning").mockImplementation(() => {});
vi.spyOn(Logger, "logInfo").mockImplementation(() => {});
const logError = vi.spyOn(Logger, "logError").mockImplementation(() => {});
/**
 * Does nothing until the first open(), so afterEach can call it even if a test fails before that.
 */
let close = () => {};

// Browsers can refuse audible playback on a page that the user has not touched, so this comes
// before any play().
beforeAll(touchPage);
// Forgets the recorded calls but keeps the mocked implementations, so the Logger stays silent.
beforeEach(() => vi.clearAllMocks());
afterEach(() => close());

function open(clips: readonly Clip[], options?: AudioTimelineOptions, source = createSource(bytes)) {
	const audio = openAudioRuntime(clips, source.provider, options);
	close = audio.close;
	return { ...audio, ...source };
}

/** The first sound of a busy machine takes its time. */
const eventually = (check: () => void) => vi.waitFor(check, 15_000);

type Audio = ReturnType<typeof open>;

/** Seeks, and waits until the runtime can play. */
async function prepare(audio: Audio, index: number, offsetMs = 0): Promise<void> {
	audio.seek(index, offsetMs);
	// Only the last call counts: a "waiting" or an error that follows "ready" keeps this waiting.
	await eventually(() => expect(audio.calls.at(-1)).toBe("ready"));
}

/** Plays fast, and moves on as a player does, until the given call. */
async function playUntil(audio: Audio, lastCall: string, playbackRate = 4): Promise<void> {
	const { callbacks, runtime } = audio;
	const { onActiveSegmentFinished, onRuntimeReady } = callbacks;
	// The runtime was given this same callbacks object, so replacing its functions works only as
	// long as it looks them up for each call.
	callbacks.onActiveSegmentFinished = (index) => {
		onActiveSegmentFinished(index);
		// The wrapped callback has just written this end down. With "finished 1" as the last call,
		// the end of segment 1 therefore leads no further, while the end of segment 0 still
		// activates segment 1. The microtask lets the runtime return from its callback before it
		// is called again.
		if (!audio.calls.includes(lastCall)) {
			queueMicrotask(() => runtime.setActiveSegmentIndex(index + 1));
		}
	};
	callbacks.onRuntimeReady = () => {
		onRuntimeReady();
		queueMicrotask(() => runtime.play());
	};
	runtime.setPlaybackRate(playbackRate);
	runtime.play();
	await eventually(() => expect(audio.calls).toContain(lastCall));
}

describe("playing", () => {
	// The first clip ends at 400 ms. A start at 700 leaves a gap of 300 ms, which the sound simply
	// plays through; a start at 1000 leaves 600 ms, which is jumped over and shows as "waiting"
	// and "ready".
	it.each([
		["that almost meet without a seek", 700, ["finished 0", "finished 1"]],
		["that lie apart with one", 1000, ["finished 0", "waiting", "ready", "finished 1"]],
	])("goes through clips %s", async (_name, startMs, expected) => {
		const audio = open([
			["a.mp3", 0, 400],
			["a.mp3", startMs, startMs + 400],
			["a.mp3", startMs + 400, startMs + 2000],
		]);
		await prepare(audio, 0);
		// Empties the array in place, because the callbacks keep writing into this same one.
		audio.calls.length = 0;
		await playUntil(audio, "finished 1");
		// More calls may arrive before the polling notices "finished 1", so the list is cut there.
		// The Set then drops repeats, which leaves the order of first appearance to compare.
		const calls = audio.calls.slice(0, audio.calls.indexOf("finished 1") + 1);
		expect([...new Set(calls.filter((call) => !call.startsWith("position")))]).toEqual(expected);
	});

	it("passes segments without sound, changes files, and stops at the end", async () => {
		const audio = open([["a.mp3", 0, 200], null, null, ["b.mp3", 300, 500], null]);
		await prepare(audio, 0);
		const reportsIn = () => [0, 1, 2, 3].map((index) => audio.runtime.willCallPlaybackPositionUpdated(index));
		await eventually(() => expect(reportsIn()).toEqual([true, false, false, true]));
		await playUntil(audio, "finished 4");
		const finished = audio.calls.filter((call) => call.startsWith("finished"));
		// Repeats are dropped here too: this proves that each segment ends and in which order, not
		// that each end is told just once.
		expect([...new Set(finished)]).toEqual([0, 1, 2, 3, 4].map((index) => `finished ${index}`));
	});

	it.each(["a", "b"])(
		"catches up when the page was busy for many clips, the last one in %s.mp3",
		async (lastFile) => {
			// Twenty clips of 50 ms fill the first 1000 ms of a.mp3. The last clip starts at 1000
			// ms, either in the same file, where the sound runs on into it, or in b.mp3, where
			// another file has to take over.
			const words = Array.from({ length: 20 }, (_, index): Clip => ["a.mp3", index * 50, index * 50 + 50]);
			const audio = open([...words, [`${lastFile}.mp3`, 1000, 1400]], { preloadAheadMs: 3000 });
			await prepare(audio, 0);
			setTimeout(() => {
				// Blocks the main thread while the sound goes on. At rate 4 these 300 ms are 1200
				// ms of sound, more than all twenty short clips together, so the runtime wakes up
				// many segments late.
				for (const start = performance.now(); performance.now() - start < 300; ) {}
			}, 50);
			await playUntil(audio, "finished 20");
		},
	);

	it("reports the position at most every 200 ms", async () => {
		const audio = open([["a.mp3", 500, 4500]]);
		await prepare(audio, 0, 1000);
		// Positions are offsets within the segment: 1000 here is 1500 ms in the file, since the
		// clip starts at 500.
		expect(audio.calls).toEqual(["waiting", "position 0 1000", "ready"]);
		const started = performance.now();
		await playUntil(audio, "finished 0");
		const positions = audio.calls.flatMap((call) =>
			call.startsWith("position") ? Number(call.split(" ")[2]) : [],
		);
		// The position told by the seek is not counted. The remaining 3000 ms take at least 750 ms
		// at rate 4, which would allow three further reports.
		expect(positions.length - 1).toBeLessThanOrEqual((performance.now() - started) / 200);
		expect(positions).toEqual([...positions].sort((a, b) => a - b));
	});

	it("learns how long an open clip is, and that a file ends early", async () => {
		const audio = open([
			["a.mp3", 1000, null],
			["b.mp3", 4800, 9000],
		]);
		await prepare(audio, 0, 3500);
		const duration = audio.calls.find((call) => call.startsWith("duration 0"));
		// 192 frames of about 26.12 ms make 5015 ms, and the clip starts at 1000, so 4015 ms
		// remain.
		expect(Math.abs(Number(duration?.split(" ")[2]) - 4015)).toBeLessThan(60);
		await playUntil(audio, "finished 1");
		// The clip claims 4200 ms, but the file ends about 215 ms after its start at 4800. A
		// duration of three digits shows that the real end was taken.
		expect(audio.calls.some((call) => /^duration 1 \d{3}$/.test(call))).toBe(true);
	});

	it("tells what the platform refuses, and stays where it is", async () => {
		const audio = open([["a.mp3", 0, 4000]]);
		await prepare(audio, 0);
		const play = vi.spyOn(HTMLMediaElement.prototype, "play");
		for (const [name, errorType] of [
			["NotAllowedError", "PLAYBACK_NOT_ALLOWED"],
			["NotSupportedError", "MEDIA_NOT_SUPPORTED"],
			["OtherError", "UNKNOWN_ERROR"],
		]) {
			// Only the next play() is refused. The name of the exception selects the error type,
			// and a name without a type of its own becomes UNKNOWN_ERROR.
			play.mockRejectedValueOnce(new DOMException("No", name));
			audio.runtime.play();
			await eventually(() => expect(audio.calls.at(-1)).toBe(`error 0 ${errorType} true`));
		}
		play.mockRestore();
		audio.calls.length = 0;
		// No seek comes before this: after three refusals the runtime must still be at its place
		// and able to play.
		audio.runtime.play();
		await eventually(() => expect(audio.calls.at(-1)).toMatch(/^position/));
	});

	it("notices when somebody else pauses the sound, and lets nobody else start it", async () => {
		const audio = open([["a.mp3", 0, 4000]]);
		// The spy passes calls through and is there only to get hold of the element. It has to be
		// in place before prepare(), which makes the runtime acquire one.
		const acquire = vi.spyOn(audio.pool, "acquire");
		await prepare(audio, 0);
		const element = acquire.mock.results[0]?.value as HTMLAudioElement;
		audio.runtime.play();
		await eventually(() => expect(element.currentTime).toBeGreaterThan(0));
		element.pause();
		await eventually(() => expect(audio.calls.at(-1)).toBe("paused"));
		// When the runtime pauses the element again, this promise may reject, and an unhandled
		// rejection would fail the run.
		element.play().catch(() => {});
		await eventually(() => expect(element.paused).toBe(true));
	});
});

describe("a seek", () => {
	it("to the end needs nothing", () => {
		const audio = open([["a.mp3", 0, 1000]]);
		// Index 1 is one past the only clip and means the end of the timeline. Nothing is awaited,
		// so both calls must come during the seek itself.
		audio.seek(1);
		expect(audio.calls).toEqual(["waiting", "ready"]);
		// Activating a clip while the position is already behind it finishes it at once, without a
		// request for its file.
		audio.runtime.setActiveSegmentIndex(0);
		expect(audio.calls.at(-1)).toBe("finished 0");
		expect(audio.requests).toEqual([]);
	});

	it("gives way to the next one, and gives back the element that was still loading", async () => {
		const clips = ["a", "b", "c", "d"].map((name): Clip => [`${name}.mp3`, 0, 60_000]);
		const audio = open(clips, { preloadAheadMs: 0, preloadBehindMs: 0 }, createSource(bytes, { delayMs: 5 }));
		const acquired = new Set<unknown>();
		// Taken before the spy replaces it, so that the mock can call the real method, with the
		// pool as `this`.
		const { acquire } = audio.pool;
		vi.spyOn(audio.pool, "acquire").mockImplementation(() => {
			const element = acquire.call(audio.pool);
			acquired.add(element);
			return element;
		});
		for (let i = 0; i < 40; i++) {
			audio.seek(i % 4);
			// The pauses go from 0 to 7 ms around the source's delay of 5 ms, so some seeks
			// interrupt a load and others come after it.
			await new Promise((resolve) => setTimeout(resolve, i % 8));
		}
		await prepare(audio, 2, 700);
		expect(audio.calls.filter((call) => call.startsWith("position")).at(-1)).toBe("position 2 700");
		expect(audio.calls.some((call) => call.startsWith("error"))).toBe(false);
		// With nothing preloaded, one file at a time is wanted. If seeks failed to give elements
		// back, forty of them would use up far more than three.
		expect(acquired.size).toBeLessThanOrEqual(3);
		expect(logError).not.toHaveBeenCalled();
	});

	it("tells when the file can't be loaded, and tries again the next time", async () => {
		const source = createSource(bytes);
		const fetch = vi.spyOn(source.provider, "fetch").mockRejectedValueOnce(new Error("Lost"));
		const audio = open(
			[
				["a.mp3", 0, 4000],
				["a.mp3", 4000, 5000],
			],
			{},
			source,
		);
		audio.seek(0);
		await eventually(() => expect(audio.calls).toEqual(["waiting", "error 0 MEDIA_LOAD_ERROR true"]));
		expect(logError.mock.calls).toEqual([[new Error("Lost")]]);
		// The second attempt gets 500 bytes that are no sound. The fetch succeeds this time, and
		// it is the media element that fails, with code 4 for an unsupported source.
		fetch.mockResolvedValueOnce((await createSource(new Uint8Array(500)).provider.fetch("a")) as never);
		audio.seek(0);
		await eventually(() =>
			expect(audio.calls.slice(2)).toEqual(["waiting", "error 0 MEDIA_LOAD_ERROR true"]),
		);
		expect(String(logError.mock.lastCall?.[0])).toContain(
			"SYNC_MEDIA_AUDIO_ELEMENT_ERROR :: Code: 4, Message: ",
		);
		// Both one-time answers are used up, so this third seek reaches the real provider and must
		// succeed in spite of the earlier errors.
		await prepare(audio, 0);
	});

	it("leads back when a pause lost the position, but not when the pause was part of a seek", async () => {
		const audio = open([["a.mp3", 0, 4000]]);
		await prepare(audio, 0, 2000);
		const { pause } = HTMLMediaElement.prototype;
		// Imitates a browser in which pause() moves the position, here from 2 s to a little over 3
		// s. The mock is a plain function because it needs the element as `this`.
		const jump = vi.spyOn(HTMLMediaElement.prototype, "pause").mockImplementation(function (
			this: HTMLMediaElement,
		) {
			pause.call(this);
			this.currentTime += 1;
		});
		audio.runtime.play();
		audio.runtime.pause();
		// Restored at once, so that a pause on the way back does not move the position again.
		jump.mockRestore();
		expect(String(warn.mock.lastCall?.[0])).toMatch(
			/PAUSE_BUG_MITIGATED.*\(currentTime before: 2 s, after: 3.* s\)/,
		);
		await eventually(() => expect(audio.calls.at(-1)).toBe("ready"));
		expect(audio.calls).toContain("position 0 2000");
	});
});

it("reports a stream that breaks while it plays, and loads it anew with the next seek", async () => {
	const source = createSource(createMp3(20_000).bytes);
	const audio = open([["a.mp3", 0, 500_000]], { rendererOptions: { enableMediaStreaming: true } }, source);
	await prepare(audio, 0);
	// From here on nothing more can be read. What is already buffered still plays, at 16 times the
	// speed, until the stream runs dry and the error appears.
	const fetch = vi.spyOn(source.provider, "fetch").mockRejectedValue(new Error("Lost"));
	await playUntil(audio, "error 0 MEDIA_LOAD_ERROR true", 16);
	fetch.mockRestore();
	// 400 s lies far from the part played so far, so this works only if the broken stream is
	// replaced by a new one.
	await prepare(audio, 0, 400_000);
});

it("loads what lies around the position, but nothing behind a clip of unknown length", async () => {
	const names = ["a", "b", "c", "d", "e", "f"];
	const openFiles = async (endMs: number | null) => {
		const audio = open(
			names.map((name): Clip => [`${name}.mp3`, 0, endMs]),
			{ preloadAheadMs: 7000 },
		);
		const fetch = vi.spyOn(audio.provider, "fetch");
		audio.seek(2);
		// Read right after the seek, before anything could finish loading. The slice picks the
		// letter in front of ".mp3".
		const loadedAtOnce = fetch.mock.calls.map(([url]) => String(url).slice(-5, -4)).join("");
		await eventually(() => expect(fetch.mock.calls.length).toBeGreaterThan(2));
		// The next openFiles() call replaces `close`, and afterEach would then never reach this
		// runtime.
		close();
		return loadedAtOnce;
	};
	// From the start of c, 7000 ms ahead cover c (0 to 5000) and reach into d, but not e, which
	// starts at 10000. The default 5000 ms behind cover just b. With open ends it is unknown where
	// d would start, so c is loaded alone at first.
	expect(await openFiles(5000)).toBe("cdb");
	expect(await openFiles(null)).toBe("c");
});

it("reads a file that the device refuses no further time before its turn comes", async () => {
	const source = createSource(bytes);
	const { provider: noSound } = createSource(new Uint8Array(500));
	const { fetch } = source.provider;
	const fetchRefused = vi.fn(noSound.fetch);
	source.provider.fetch = (url, options) =>
		(String(url).endsWith("b.mp3") ? fetchRefused : fetch)(url, options);
	const clips = [0, 1000, 2000].map((start): Clip => ["a.mp3", start, start + 1000]);
	const audio = open([...clips, ["b.mp3", 0, 1000]], {}, source);
	await prepare(audio, 0);
	// b.mp3 lies 3000 ms ahead, within the default range of 20000, so it is preloaded and refused
	// while the runtime is ready in a.mp3.
	await eventually(() => expect(logError).toHaveBeenCalled());
	await prepare(audio, 1);
	await prepare(audio, 2);
	// The seeks to clips 1 and 2 bring b.mp3 into range again, but its failure is remembered. Only
	// a seek into clip 3 reads it a second time and reports the error to the player.
	expect(fetchRefused).toHaveBeenCalledTimes(1);
	audio.seek(3);
	await eventually(() => expect(audio.calls.at(-1)).toBe("error 3 MEDIA_LOAD_ERROR true"));
	expect(fetchRefused).toHaveBeenCalledTimes(2);
});

it("waits for news from an EdgeHTML element even when it is ready", async () => {
	vi.spyOn(BrowserDetector, "isRenderingEngine").mockImplementation((name) => name === "EdgeHTML");
	const audio = open([["a.mp3", 0, 4000]]);
	await prepare(audio, 0, 100);
	// The second "waiting" is what differs from other browsers, where the position is followed
	// directly by "ready".
	expect(audio.calls.slice(0, 4)).toEqual(["waiting", "position 0 100", "waiting", "ready"]);
	const element = audio.pool.acquire();
	audio.pool.release(element);
	// Here the pool does not hand out a released element again, unlike in other browsers.
	expect(audio.pool.acquire()).not.toBe(element);
	// Restored by hand, because clearing the mocks between tests would leave this implementation
	// in place.
	vi.mocked(BrowserDetector.isRenderingEngine).mockRestore();
});
