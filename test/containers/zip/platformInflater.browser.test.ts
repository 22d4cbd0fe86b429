/*
 * Runs the same reading tests twice, once with the platform's DecompressionStream and once with
 * that global removed, and expects equal bytes and equal error messages from both. The data is
 * built here as stored DEFLATE blocks, put into a ZIP archive, and read back as a stream through a
 * source that the tests can watch.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { ZipChunkReader } from "../../../src/containers/zip/worker/ZipChunkReader.ts";
import { openZipDirectory } from "../../../src/containers/zip/worker/ZipDirectory.ts";
import { ZipEntryResource } from "../../../src/containers/zip/worker/ZipEntryResource.ts";
import { completeZipOptions } from "../../../src/containers/zip/zipArchiveTypes.ts";
import { buildZip, littleEndian } from "./buildZip.ts";
import { RecordingSource, readAll } from "./RecordingSource.ts";

const content = Uint8Array.from({ length: 2_500_000 }, (_, index) => index ^ (index >> 8));
const blockLength = 50_000;

/** DEFLATE data that compresses nothing, so that no other program has to write it. */
function deflate(bytes: Uint8Array): Uint8Array {
	const blocks: number[][] = [];
	for (let start = 0; start < bytes.length; start += blockLength) {
		const block = bytes.subarray(start, start + blockLength);
		// Marks the block that reaches the end: with 2,500,000 bytes that is the 50th, starting at
		// 2,450,000. A decoder stops after the block with this bit.
		const isLast = start + blockLength >= bytes.length;
		// A stored block has a header byte, its length and the complement of that length, five
		// bytes in all. Two length bytes hold at most 65,535, which blockLength has to respect.
		blocks.push([
			isLast ? 1 : 0,
			...littleEndian(block.length, 2),
			...littleEndian(65_535 - block.length, 2),
			...block,
		]);
	}
	return Uint8Array.from(blocks.flat());
}

const deflated = deflate(content);
const broken = deflated.slice();
// Hits the header byte of the 46th block. The bits 111 name the reserved block type, so 2,250,000
// good bytes come before the error.
broken[45 * (blockLength + 5)] = 7;

async function open(data: Uint8Array, size = content.length) {
	const options = completeZipOptions(null);
	const source = new RecordingSource(buildZip([{ path: "a", data, method: 8, size }]));
	const reader = new ZipChunkReader(source, { ...options, chunkCacheSize: 0 });
	const entry = (await openZipDirectory(reader, options)).getResource("a");
	if (!entry) {
		throw new Error("no entry");
	}
	return { source, read: () => new ZipEntryResource(reader, entry.entry, entry.chunks).createStream(null) };
}

afterEach(() => {
	vi.unstubAllGlobals();
});

describe.each(["the platform inflates", "the reader has to inflate"])("an entry that %s", (who) => {
	const prepare = () => {
		if (who !== "the platform inflates") {
			// Has to happen before the entry is opened and read, so that the reader finds no
			// platform inflater.
			vi.stubGlobal("DecompressionStream", undefined);
		}
	};

	it.each([
		["nothing else", deflated],
		["a byte behind it", Uint8Array.from([...deflated, 0])],
	])("comes whole, with %s", async (_, data) => {
		prepare();
		const pieces = await readAll(await (await open(data)).read());
		const whole = new Uint8Array(await new Blob(pieces as BlobPart[]).arrayBuffer());
		expect(whole.length).toBe(content.length);
		expect(whole.every((byte, index) => byte === content[index])).toBe(true);
		// No piece may be a view into a larger buffer.
		expect(pieces.every((piece) => piece.length === piece.buffer.byteLength)).toBe(true);
	});

	// The last case is a complete stream of nine bytes with two more behind it, while the archive
	// promises 2,500,000. The decoder sees a proper end, so the declared size has to reveal the
	// error.
	it.each([
		["is damaged far behind its start", broken, 4],
		["ends too early", deflated.subarray(0, -2), 2],
		["has a block that passes for the last", Uint8Array.from([...deflate(content.subarray(0, 9)), 1, 2]), 8],
	])("says what is wrong with data that %s", async (_, data, code) => {
		prepare();
		const stream = await (await open(data)).read();
		await expect(readAll(stream)).rejects.toThrow(`Inflate error code: ${code}, file: a`);
	});

	it("passes on what its source says, and doesn't ask again", async () => {
		prepare();
		const { source, read } = await open(deflated);
		const stream = await read();
		// Set up after the directory and the stream exist, so the count covers just the reading of
		// data. The mock would reject repeatedly, which makes a second attempt visible.
		const fetchChunk = vi.spyOn(source, "fetchChunk").mockRejectedValue(new TypeError("no such file"));
		await expect(readAll(stream)).rejects.toThrow("no such file");
		expect(fetchChunk).toHaveBeenCalledTimes(1);
	});
});
