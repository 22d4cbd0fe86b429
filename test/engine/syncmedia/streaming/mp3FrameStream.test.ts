/*
 * Runs the path from a fake resource to a stream of MP3 frames and checks both the bytes and the
 * requests behind them. A ResourceByteReaderProvider cuts the resource into chunks and keeps some
 * of them, analyseMp3Stream makes a descriptor from it, and createMp3FrameStream delivers frames
 * from a start time on. The last group tests the byte readers alone, with chunks of 100 bytes.
 */
import { describe, expect, it, vi } from "vitest";
import { Logger } from "../../../../src/core/logging/Logger.ts";
import { joinBytes } from "../../../../src/core/util/bytes.ts";
import {
	analyseMp3Stream,
	type Mp3StreamDescriptor,
} from "../../../../src/engine/syncmedia/streaming/Mp3StreamDescriptor.ts";
import { createMp3FrameStream } from "../../../../src/engine/syncmedia/streaming/mp3FrameStream.ts";
import { ResourceByteReaderProvider } from "../../../../src/engine/syncmedia/streaming/ResourceByteReaderProvider.ts";
import { createMp3, createSource, type FakeSource, frameDurationMs, framesPerHour } from "./mp3Files.ts";

/**
 * The hour of variable rate has about 47.9 million bytes, more than the cache limit here, while
 * the 20,000 frames used elsewhere fit in.
 */
function createByteReaders({ provider, metadata, url }: FakeSource, chunkSize = 256_000) {
	return new ResourceByteReaderProvider(provider, metadata, url, { chunkSize, cacheSizeLimit: 16_000_000 });
}

async function openMp3(source: FakeSource, chunkSize?: number): Promise<Mp3StreamDescriptor> {
	const byteReaders = createByteReaders(source, chunkSize);
	const descriptor = await analyseMp3Stream(byteReaders, source.metadata.size ?? 0, true);
	if (!descriptor) {
		throw new Error("No MP3 file");
	}
	return descriptor;
}

/** The test framework takes minutes to compare files of this size. */
function areEqual(a: Uint8Array, b: Uint8Array): boolean {
	return a.length === b.length && a.every((byte, index) => byte === b[index]);
}

/**
 * Each item is a run of bytes that may hold many frames, so the number of runs says nothing about
 * the number of frames.
 */
async function readAll(stream: ReadableStream<Uint8Array>): Promise<Uint8Array[]> {
	const reader = stream.getReader();
	const runs: Uint8Array[] = [];
	for (let result = await reader.read(); !result.done; result = await reader.read()) {
		runs.push(result.value);
	}
	return runs;
}

describe("the frames of a file", () => {
	it("of variable rate arrive complete over an hour, and each seek point has its exact time", async () => {
		const { bytes, starts } = createMp3(framesPerHour, true);
		const source = createSource(bytes);
		const descriptor = await openMp3(source);
		expect(`${descriptor}`).toMatch(/^Audio - MPEG 1, Layer 3, 44100 Hz, VBR, .*, Seek table: Frame scan$/);
		// The stream is read to its end before any seek point is asked for, because a scanned
		// table answers from the points added to it so far.
		const runs = await readAll(createMp3FrameStream(descriptor, 0));
		expect(areEqual(joinBytes(runs), bytes)).toBe(true);
		// Fewer than 200 runs for 137,813 frames means that at least 690 frames share a run on
		// average.
		expect(runs.length).toBeLessThan(200);
		const indexOfStart = new Map(starts.map((start, index) => [start, index]));
		for (let second = 0; second < 3600; second += 1) {
			const { byteOffset, timeMs } = descriptor.seekTable.findSeekPoint(second * 1000);
			// An offset that isn't the start of a frame gives NaN here, and the comparison with
			// NaN fails the test.
			const trueTime = (indexOfStart.get(byteOffset) ?? Number.NaN) * frameDurationMs;
			expect(Math.abs(timeMs - trueTime)).toBeLessThan(1);
			// Points lie a little over 100,000 bytes apart. At 1042 bytes for three frames that is
			// about 288 frames or 7.5 seconds, which leaves some room below 9.
			expect(second * 1000 - timeMs).toBeLessThan(9000);
		}
	});

	it("of constant rate begin within a frame of the time asked for", async () => {
		const { bytes, starts } = createMp3(framesPerHour);
		const descriptor = await openMp3(createSource(bytes));
		// A precision of -3 allows a difference of up to 500 ms.
		expect(descriptor.getDurationMs()).toBeCloseTo(framesPerHour * frameDurationMs, -3);
		for (let index = 0; index < framesPerHour; index += 1000) {
			const { byteOffset } = descriptor.seekTable.findSeekPoint(index * frameDurationMs);
			expect(Math.abs(byteOffset - (starts[index] ?? 0))).toBeLessThanOrEqual(1);
		}
	});

	it("before the start time are read once, and not again", async () => {
		const { bytes, starts } = createMp3(20_000, true);
		const source = createSource(bytes);
		const descriptor = await openMp3(source);
		// One millisecond before frame 15,000 begins, frame 14,999 is still sounding, but the
		// stream starts with the next whole frame.
		const startMs = 15_000 * frameDurationMs - 1;
		const readFirst = async () => {
			const reader = createMp3FrameStream(descriptor, startMs).getReader();
			const { value } = await reader.read();
			await reader.cancel();
			return value;
		};
		const start = starts[15_000] ?? 0;
		const first = await readFirst();
		expect(first && areEqual(first, bytes.subarray(start, start + first.length))).toBe(true);
		// 15,000 frames take 5,000 * 1042 = 5,210,000 bytes, so the start lies in the 21st chunk.
		// Each chunk up to there is requested once and in order, and none behind it.
		expect(source.requests).toEqual(
			Array.from({ length: Math.ceil(start / 256_000) }, (_, i) => i * 256_000),
		);
		source.requests.length = 0;
		// The second stream finds its chunks in the cache, for 21 chunks are about 5.4 million
		// bytes.
		expect((await readFirst())?.length).toBe(first?.length);
		expect(source.requests).toEqual([]);
	});

	it.each([
		["a frame that is cut off", (bytes: Uint8Array) => bytes.subarray(0, -100), 99],
		["bytes that are no frame", (bytes: Uint8Array) => joinBytes([bytes, new Uint8Array(5000)]), 100],
	])("end before %s", async (_name, change, frames) => {
		const { bytes } = createMp3(100);
		// The sizes put chunk borders inside each frame, exactly between frames, at changing
		// places, and nowhere, since the 41,700 bytes fit in one chunk of 256,000.
		for (const chunkSize of [100, 417, 1000, 256_000]) {
			const descriptor = await openMp3(createSource(change(bytes)), chunkSize);
			const runs = await readAll(createMp3FrameStream(descriptor, 0));
			expect(joinBytes(runs)).toEqual(bytes.subarray(0, frames * 417));
		}
	});

	it("are no longer fetched for streams that were cancelled", async () => {
		const source = createSource(createMp3(20_000).bytes, { delayMs: 5 });
		const descriptor = await openMp3(source);
		source.requests.length = 0;
		const readers = [100, 200, 300, 400].map((seconds) =>
			createMp3FrameStream(descriptor, seconds * 1000).getReader(),
		);
		// The reads are begun but not awaited, so that the cancellations meet requests under way.
		// A cancelled reader settles its pending read as done.
		const reads = readers.map((reader) => reader.read());
		for (const reader of readers.slice(0, 3)) {
			await reader.cancel();
		}
		expect((await Promise.all(reads)).map(({ done }) => done)).toEqual([true, true, true, false]);
		// One request may have started before the cancellations; the other is for the stream that
		// is left. Its 400 seconds are 15,312.5 frames, about byte 6,385,000, which lies in chunk
		// 24.
		expect(source.requests.length).toBeLessThanOrEqual(2);
		expect(source.requests.at(-1)).toBe(24 * 256_000);
	});
});

describe("the byte readers of a resource", () => {
	// The pattern repeats after 251 bytes, so no two chunks of 100 are alike and a wrong one would
	// show.
	const bytes = Uint8Array.from({ length: 1050 }, (_, i) => i % 251);

	it("fetch single ranges, each once while it is kept", async () => {
		const source = createSource(bytes);
		const byteReaders = createByteReaders(source, 100);
		const reader = await byteReaders.openReader(930);
		// Chunks begin at multiples of 100, so the one from 900 is loaded and the reader stands 30
		// bytes into it. The next chunk has just 50 bytes, which makes 120 in all.
		expect(reader.getBytesAvailable()).toBe(70);
		await byteReaders.appendNextChunk(reader);
		expect(reader.readBytes(120)).toEqual(bytes.subarray(930));
		expect(reader.isAtEnd()).toBe(true);
		expect((await byteReaders.openReader(1050)).isAtEnd()).toBe(true);
		expect((await byteReaders.openReader(5000)).isAtEnd()).toBe(true);
		expect(await byteReaders.fetchChunk(1100)).toBeNull();
		expect(source.requests).toEqual([900, 1000]);
	});

	it("read on, or again from the start, where there are no ranges", async () => {
		const source = createSource(bytes, { acceptsRanges: false, size: undefined });
		const { provider, metadata, url } = source;
		const byteReaders = new ResourceByteReaderProvider(provider, metadata, url, {
			chunkSize: 100,
			cacheSizeLimit: 300,
		});
		// Without ranges the transfer starts at 0 and runs past everything before 900. The
		// following chunks continue it, which is why one request is enough up to the end.
		expect(await byteReaders.fetchChunk(900)).toEqual(bytes.subarray(900, 1000));
		expect(await byteReaders.fetchChunk(1000)).toEqual(bytes.subarray(1000));
		expect(await byteReaders.fetchChunk(1100)).toBeNull();
		expect(source.requests).toEqual([0]);
		// The cache holds three chunks at most, and this one is no longer among them. A running
		// transfer can't go back, so a new one starts at 0.
		expect(await byteReaders.fetchChunk(200)).toEqual(bytes.subarray(200, 300));
		expect(source.requests).toEqual([0, 0]);
		const reader = await byteReaders.openReader(1010);
		expect(reader.readBytes(40)).toEqual(bytes.subarray(1010));
		// The metadata gives no size, so the end is noticed only when one more chunk is asked for.
		expect(reader.isAtEnd()).toBe(false);
		await byteReaders.appendNextChunk(reader);
		expect(reader.isAtEnd()).toBe(true);
	});

	it("begin a broken transfer anew", async () => {
		const source = createSource(bytes, { acceptsRanges: false });
		const fetch = vi.spyOn(source.provider, "fetch");
		// This replaces the first fetch alone; the second goes to the real fake source and
		// succeeds.
		fetch.mockResolvedValueOnce({
			abort: () => {},
			getReadableStream: () =>
				new ReadableStream({ start: (controller) => controller.error(new Error("Lost")) }),
		} as unknown as Awaited<ReturnType<typeof source.provider.fetch>>);
		const byteReaders = createByteReaders(source, 100);
		const warn = vi.spyOn(Logger, "logWarning");
		await expect(byteReaders.openReader(0)).rejects.toThrow("Lost");
		expect(warn).not.toHaveBeenCalled();
		expect((await byteReaders.openReader(0)).readBytes(100)).toEqual(bytes.subarray(0, 100));
	});

	it.each([true, false])("fail at once when they are destroyed (ranges: %s)", async (acceptsRanges) => {
		const byteReaders = createByteReaders(createSource(bytes, { acceptsRanges, delayMs: 5 }), 100);
		const aborted = { errorType: "ABORTED" };
		const opened = [byteReaders.openReader(0), byteReaders.openReader(500)];
		// The expectations are attached before destroy() so that the rejections don't arrive
		// unhandled.
		const results = Promise.all(opened.map((reader) => expect(reader).rejects.toMatchObject(aborted)));
		await Promise.resolve();
		byteReaders.destroy();
		await results;
		await expect(byteReaders.openReader(0)).rejects.toMatchObject(aborted);
	});

	it("refuse readers of others", async () => {
		const [one, other] = [createByteReaders(createSource(bytes)), createByteReaders(createSource(bytes))];
		await expect(one.appendNextChunk(await other.openReader(0))).rejects.toThrow(
			"Invalid ByteReader instance. It was not created from ResourceByteReaderProvider!",
		);
	});
});
