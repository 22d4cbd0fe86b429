/*
 * Checks which ranges the chunk reader asks of its source and how it shares the answers between
 * reads. A recording source lies under the reader, so a read served from a loaded chunk shows as a
 * missing entry in the log. The order of reads matters, because it decides which chunk is dropped
 * next.
 */
import { describe, expect, it } from "vitest";
import { ZipChunkReader } from "../../../src/containers/zip/worker/ZipChunkReader.ts";
import { RecordingSource, readAll, streamInPieces } from "./RecordingSource.ts";

const options = { chunkCacheSize: 0, maxChunkSize: 400, preferredChunkSize: 100 };

/**
 * Values wrap at 256: byte 256 is 0 again.
 */
function bytesUpTo(length: number): Uint8Array {
	return Uint8Array.from({ length }, (_, index) => index);
}

describe("ZipChunkReader", () => {
	// At 149 bytes the first read fetches the whole archive and the other two are served from it.
	// At 150, one and a half times the preferred size, ranges are fetched as asked, but 6-7 lies
	// within the loaded 5-30 and needs no request.
	const sizes: [size: number, ranges: string[]][] = [
		[149, ["0-149"]],
		[150, ["10-20", "5-30"]],
	];
	it.each(sizes)("asks for the ranges of an archive of %i bytes in %j", async (size, ranges) => {
		const source = new RecordingSource(bytesUpTo(size));
		const reader = new ZipChunkReader(source, options);
		expect(await reader.readBytes(10, 20)).toEqual(bytesUpTo(20).subarray(10));
		expect(await reader.readBytes(5, 30)).toEqual(bytesUpTo(30).subarray(5));
		expect(await reader.readBytes(6, 7)).toEqual(new Uint8Array([6]));
		expect(source.ranges).toEqual(ranges);
		expect(reader.getRequestedChunks().map(({ start, end }) => `${start}-${end}`)).toEqual(ranges);
	});

	it("refuses empty ranges and ranges beyond the archive without asking the source", async () => {
		const source = new RecordingSource(bytesUpTo(200));
		const reader = new ZipChunkReader(source, options);
		await expect(reader.readBytes(10, 10)).rejects.toThrow(
			"INVALID_START_END_OFFSETS :: start: 10, end: 10, sizeOfDisk: 200",
		);
		await expect(reader.readBytes(0, 201)).rejects.toThrow("INVALID_START_END_OFFSETS");
		expect(source.ranges).toEqual([]);
	});

	it("drops the chunk used longest ago when its room is full", async () => {
		const source = new RecordingSource(bytesUpTo(1000));
		const reader = new ZipChunkReader(source, options);
		// Four chunks of 100 fill the room of 400. Reading 0 again makes 100 the one used longest
		// ago, so 400 pushes out 100. The next read of 0 is still a hit, and only the last read
		// has to ask again.
		for (const start of [0, 100, 200, 300, 0, 400, 0, 100]) {
			await reader.readBytes(start, start + 100);
		}
		expect(source.ranges).toEqual(["0-100", "100-200", "200-300", "300-400", "400-500", "100-200"]);
	});

	it("serves several readers from one stream, even after the chunk was dropped", async () => {
		const source = new RecordingSource(bytesUpTo(1000), (bytes) => streamInPieces(bytes, 7));
		const reader = new ZipChunkReader(source, options);
		const [first, second] = await Promise.all([reader.readStream(0, 100), reader.readStream(20, 90)]);
		// These 400 bytes take up the whole room, so the chunk 0-100 is dropped while two streams
		// still read from it. Both must finish from the one answer they share, whose pieces of 7
		// bytes don't line up with the start at 20.
		const reads = [readAll(first), readAll(second), reader.readBytes(200, 600)];
		const [firstBytes, secondBytes, others] = await Promise.all(reads);
		expect(Buffer.concat(firstBytes as Uint8Array[])).toEqual(Buffer.from(bytesUpTo(100)));
		expect(Buffer.concat(secondBytes as Uint8Array[])).toEqual(Buffer.from(bytesUpTo(90).subarray(20)));
		expect(others).toEqual(bytesUpTo(600).subarray(200));
		expect(source.ranges).toEqual(["0-100", "200-600"]);
	});

	it("cancels a stream that nobody reads any more once its chunk is dropped", async () => {
		let cancelled = 0;
		const endless = () =>
			new ReadableStream<Uint8Array>({
				pull: (controller) => controller.enqueue(new Uint8Array(1)),
				cancel: () => {
					cancelled++;
				},
			});
		const reader = new ZipChunkReader(new RecordingSource(bytesUpTo(1000), endless), options);
		const stream = await reader.readStream(0, 300);
		await stream.cancel();
		// The chunk is still kept for later readers, so its source stream must stay open.
		expect(cancelled).toBe(0);
		await reader.readBytes(400, 600);
		// 300 and 200 bytes don't fit into 400, so the first chunk goes and its stream is
		// cancelled. The second stream never ends by itself and is cancelled once its 200 bytes
		// are there.
		expect(cancelled).toBe(2);
	});

	// Both answers lack one byte: 99 instead of 100.
	const short: [name: string, respond: (bytes: Uint8Array) => Uint8Array | ReadableStream<Uint8Array>][] = [
		["array", (bytes) => bytes.subarray(1)],
		["stream", (bytes) => streamInPieces(bytes.subarray(1), 10)],
	];
	it.each(short)("fails on an %s that is too short, and asks again the next time", async (_name, respond) => {
		const source = new RecordingSource(bytesUpTo(1000), respond);
		const reader = new ZipChunkReader(source, options);
		for (let attempt = 0; attempt < 2; attempt++) {
			await expect(reader.readBytes(0, 100)).rejects.toThrow(
				"UNEXPECTED_END_OF_STREAM :: Stream returned by fetchChunk() ended too early.",
			);
		}
		// A second request proves that the failed chunk wasn't kept.
		expect(source.ranges).toEqual(["0-100", "0-100"]);
	});

	it("fails on answers that are no bytes", async () => {
		const source = new RecordingSource(bytesUpTo(1000), () => "text" as unknown as Uint8Array);
		await expect(new ZipChunkReader(source, options).readBytes(0, 100)).rejects.toThrow(
			"INVALID_RANDOM_ACCESS_DATA_CHUNK :: Expected an ArrayBuffer, Uint8Array or ReadableStream. Got: String",
		);
	});
});
