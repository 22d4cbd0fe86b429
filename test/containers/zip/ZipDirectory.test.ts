/*
 * Opens archives built in memory and checks the chunk plan, the directory and the contents of
 * entries. The open helper puts a recording source under a chunk reader, has the directory read
 * through it and returns a read function that unpacks entries through the same reader. Because
 * both share it, the source's log tells what opening and reading cost together. Failures are
 * recognised by a part of their message.
 */
import { deflateRawSync } from "node:zlib";
import { afterEach, describe, expect, it, vi } from "vitest";
import { ChunkPlan } from "../../../src/containers/zip/worker/ChunkPlan.ts";
import { ZipChunkReader } from "../../../src/containers/zip/worker/ZipChunkReader.ts";
import { openZipDirectory } from "../../../src/containers/zip/worker/ZipDirectory.ts";
import { type ContentRange, ZipEntryResource } from "../../../src/containers/zip/worker/ZipEntryResource.ts";
import { completeZipOptions } from "../../../src/containers/zip/zipArchiveTypes.ts";
import { buildZip, littleEndian, type ZipFixtureEntry } from "./buildZip.ts";
import { RecordingSource, readAll } from "./RecordingSource.ts";

const options = completeZipOptions(null);

async function open(archive: Uint8Array) {
	const source = new RecordingSource(archive);
	const reader = new ZipChunkReader(source, options);
	const directory = await openZipDirectory(reader, options);
	// Without a range or limit it returns the whole content. longestStart limits the result to
	// that many bytes from the beginning.
	const read = async (path: string, range: ContentRange | null = null, longestStart?: number) => {
		const resource = directory.getResource(path);
		if (!resource) {
			throw new Error(`no entry ${path}`);
		}
		const { entry, chunks } = resource;
		const stream = await new ZipEntryResource(reader, entry, chunks).createStream(range, longestStart);
		return Buffer.concat(await readAll(stream));
	};
	return { source, directory, read };
}

/**
 * Resolves in either case, so an archive that opens against expectation shows up as "no failure"
 * in the comparison.
 */
const failure = (archive: Uint8Array) =>
	open(archive).then(
		() => "no failure",
		(error: Error) => error.message,
	);

/** Incompressible, and different for each seed. */
function noise(length: number, seed: number): Buffer {
	// A linear congruential generator, kept to 32 bits. Only the top byte of each state is used,
	// because the low bits of such a generator repeat after short cycles and would compress.
	let state = seed + 1;
	return Buffer.from(
		Uint8Array.from({ length }, () => {
			state = (Math.imul(state, 1103515245) + 12345) >>> 0;
			return state >>> 24;
		}),
	);
}

afterEach(() => {
	vi.restoreAllMocks();
});

describe("an archive's chunks", () => {
	it("hold small entries together and cut large ones", () => {
		// These two ranges are given out of order and must come out as chunks of their own, sorted
		// among the placed ones.
		const plan = new ChunkPlan(
			[
				{ start: 2000000, end: 2065578 },
				{ start: 1010010, end: 1020000 },
			],
			options,
		);
		// The first two entries share a chunk of 80000 bytes, and the third opens a new one. The
		// fourth is cut into 400000 + 400000 + 100000, so the fifth starts at chunk 5. The sizes
		// add up to 1010010, exactly where the first fixed range begins.
		const sizes = [30000, 50000, 30000, 900000, 10];
		let offset = 0;
		const places = sizes.map((size) => {
			const { startChunkIndex, startOffsetInChunk, numChunks } = plan.place(offset, size);
			offset += size;
			return `${startChunkIndex}:${startOffsetInChunk} x${numChunks}`;
		});
		// Must follow the last entry, since the chunks are compared only in their finished state.
		plan.finish();
		expect(places).toEqual(["0:0 x1", "0:30000 x1", "1:0 x1", "2:0 x3", "5:0 x1"]);
		expect(plan.chunks.map(({ start, length }) => `${start}+${length}`)).toEqual([
			"0+80000",
			"80000+30000",
			"110000+400000",
			"510000+400000",
			"910000+100000",
			"1010000+10",
			"1010010+9990",
			"2000000+65578",
		]);
	});

	// The last number counts the requests for opening alone. With names of 3000 bytes, 60
	// directory headers of 46 bytes plus name take about 180 KB, more than the first request for
	// the tail brings, so a second one is needed.
	const archives: [name: string, size: number, pathLength: number, numberOfRequests: number][] = [
		["a small archive", 100_000, 10, 1],
		["a large archive", 1_000_000, 10, 1],
		["an archive whose directory is longer than its tail", 1_000_000, 3000, 2],
	];
	it.each(archives)("are all that is ever read of %s", async (_name, size, pathLength, numberOfRequests) => {
		const contents = new Map<string, Buffer>();
		const entries: ZipFixtureEntry[] = [];
		// The name is padded at the front, so its telling part stays at the end. The map keeps the
		// unpacked content to compare with.
		const add = (name: string, content: Buffer, method: number) => {
			const path = name.padStart(pathLength, "x");
			contents.set(path, content);
			const data = method === 8 ? deflateRawSync(content) : content;
			entries.push({ path, data, method, size: content.length });
		};
		for (let index = 0; index < 20; index++) {
			// One entry takes half of the archive and nineteen take a fortieth each, which makes
			// 97.5 percent of the size. Odd ones are deflated, but noise hardly shrinks, so the
			// archive keeps about its planned length.
			const length = index === 10 ? size / 2 : size / 40;
			add(`${index}.bin`, noise(length, index), index % 2 ? 8 : 0);
			add(`${index}.empty`, Buffer.alloc(0), index % 2 ? 8 : 0);
			add(`${index}/`, Buffer.alloc(0), 0);
		}
		const { source, directory, read } = await open(buildZip(entries));
		// Has to come before the reads below, which may add requests.
		expect(source.ranges).toHaveLength(numberOfRequests);
		for (const [path, content] of contents) {
			expect((await read(path)).equals(content), path.slice(-10)).toBe(true);
		}
		const listed = directory.getDataChunkDescriptors().map(({ start, end }) => `${start}-${end}`);
		// The log still holds the requests made while opening, so these too must match listed
		// chunks exactly, not just lie within them.
		expect(source.ranges.filter((range) => !listed.includes(range))).toEqual([]);

		const { dataChunkIndex, rangeWithinDataChunk, sha1Hash } = directory.getSignature();
		const chunk = directory.getDataChunkDescriptors()[dataChunkIndex];
		// The signature's range counts from the start of its chunk, not of the archive. A chunk
		// index that doesn't exist gives undefined and fails here.
		expect(chunk && chunk.end - chunk.start).toBeGreaterThanOrEqual(rangeWithinDataChunk.end);
		expect(sha1Hash).toMatch(/^[0-9a-f]{40}$/);
	});
});

describe("opening an archive", () => {
	// The 20 bytes of a ZIP64 locator: signature, a disk number of zero, the offset of the ZIP64
	// end record and the number of disks.
	const locator = (offset: number, disks = 1) => [
		...[0x50, 0x4b, 6, 7, 0, 0, 0, 0],
		...littleEndian(offset, 8),
		...littleEndian(disks, 4),
	];

	it("finds the end record behind the longest comment, and the one nearest the end", async () => {
		// 65535 is the most that the 16-bit length of a comment can tell, so the end record lies
		// as far from the end as it can.
		const archive = buildZip([{ path: "a", data: "1" }], { comment: "c".repeat(65535) });
		expect((await open(archive)).directory.getZipEntries()).toHaveLength(1);
		const inner = buildZip([{ path: "inner", data: "2" }]);
		// The comment is an archive itself. Opening fails because its end record, the last one in
		// the bytes, is taken instead of the outer one.
		expect(await failure(buildZip([{ path: "a" }], { comment: inner }))).toContain(
			"INVALID_CENTRAL_DIRECTORY_FILE_HEADER_SIGNATURE",
		);
	});

	it("reads ZIP64 records, whose fields may hold only what the header has no room for", async () => {
		// Makes the bytes between directory and end record: a ZIP64 record of 56 bytes with the
		// entry count, length and start of the directory, then a locator that points to it. It
		// reads directoryLength, which is declared further down, so it may run only after that
		// line, as it does inside buildZip.
		const beforeEnd = (start: number) => {
			const record = [0x50, 0x4b, 6, 6, ...littleEndian(0, 28), ...littleEndian(3, 8)];
			record.push(...littleEndian(directoryLength, 8), ...littleEndian(start, 8));
			return [...record, ...locator(start + directoryLength)];
		};
		// A 32-bit header field with all bits set says that the real value is in the ZIP64 extra
		// field.
		const overflow = 0xffffffff;
		// An extra field without content, which has to be skipped to reach the ZIP64 one behind
		// it.
		const timestamp = [0x55, 0x54, 0, 0];
		// The second entry moves only its offset to the extra field, the third both sizes and then
		// the offset. Local headers take 30 bytes plus the name: 30 + 1 + 5 puts the second entry
		// at 36, and 30 + 1 + 6 more puts the third at 73.
		const entries: ZipFixtureEntry[] = [
			{ path: "a", data: "first" },
			{
				path: "b",
				data: "second",
				directory: { offset: overflow },
				extra: [...timestamp, 1, 0, 8, 0, ...littleEndian(36, 8)],
			},
			{
				path: "c",
				data: "third",
				directory: { offset: overflow, size: overflow, compressedSize: overflow },
				extra: [1, 0, 24, 0, ...littleEndian(5, 8), ...littleEndian(5, 8), ...littleEndian(73, 8)],
			},
		];
		// Three headers of 46 bytes with a name of one byte, plus the extra fields of 16 and 28
		// bytes.
		const directoryLength = 3 * 47 + 16 + 28;
		const { directory, read } = await open(buildZip(entries, { beforeEnd }));
		expect(directory.getZipEntry("b")).toMatchObject({ compressedSize: 6, uncompressedSize: 6 });
		expect([await read("a"), await read("b"), await read("c")].join()).toBe("first,second,third");
	});

	it("does without a ZIP64 record that is broken", async () => {
		vi.spyOn(console, "error").mockImplementation(() => {});
		// The locator points to offset 0, where an entry begins and no ZIP64 record. The problem
		// is logged once, and the ordinary end record is used.
		const { read } = await open(buildZip([{ path: "a", data: "1" }], { beforeEnd: () => locator(0) }));
		expect((await read("a")).toString()).toBe("1");
		expect(console.error).toHaveBeenCalledTimes(1);
	});

	// A ZIP64 extra field holds the size, the compressed size and the offset, in this order. The
	// second of the numbers below is too large, so the message names the compressed size.
	const zip64Sizes = (...sizes: number[]) => [
		1,
		0,
		sizes.length * 8,
		0,
		...sizes.flatMap((size) => littleEndian(size, 8)),
	];
	const whole = buildZip([{ path: "a", data: noise(5000, 1) }]);
	const secondDisk = buildZip([{ path: "a" }]);
	// Without a comment the end record is 22 bytes long, so this is its byte 4, where the number
	// of its disk starts.
	secondDisk[secondDisk.length - 18] = 2;
	// Cutting 30 bytes removes the end record and a bit of the directory. Cutting the first 3000
	// leaves 2100 bytes with an intact end record, but that places the directory at 5031, beyond
	// the end.
	const failures: [name: string, archive: Uint8Array, message: string][] = [
		["no entries", buildZip([]), "END_OF_CENTRAL_DIRECTORY_SIGNATURE_NOT_FOUND"],
		["its end cut off", whole.subarray(0, -30), "END_OF_CENTRAL_DIRECTORY_SIGNATURE_NOT_FOUND"],
		["its beginning cut off", whole.subarray(3000), "INVALID_START_END_OFFSETS"],
		["several disks", secondDisk, "MULTI_VOLUME_ZIP_UNSUPPORTED"],
		[
			"several disks and a locator",
			buildZip([{ path: "a" }], { beforeEnd: () => locator(0, 2) }),
			"MULTI_VOLUME_ZIP_UNSUPPORTED",
		],
		[
			"a ZIP64 record beyond all numbers",
			buildZip([{ path: "a" }], { beforeEnd: () => locator(2 ** 53) }),
			"ZIP64_FIELD_LARGER_THAN_52BITS :: Archive not supported",
		],
		[
			"an entry beyond all numbers",
			buildZip([{ path: "a", extra: zip64Sizes(1, 2 ** 53, 0) }]),
			"ZIP64_FIELD_LARGER_THAN_52BITS :: Compressed size",
		],
	];
	it.each(failures)("fails on an archive with %s", async (_name, archive, message) => {
		expect(await failure(archive)).toContain(message);
	});

	it("gives no entry more than the archive holds, wherever the next one claims to be", async () => {
		// 2 ** 52 is still accepted as a number, unlike 2 ** 53 above, so opening succeeds and
		// only reading this entry fails.
		const extra = [1, 0, 8, 0, ...littleEndian(2 ** 52, 8)];
		const entries = [
			{ path: "a", data: "1" },
			{ path: "far", data: "2", directory: { offset: 0xffffffff }, extra },
		];
		const { directory, read } = await open(buildZip(entries, { gap: 500_000 }));
		// Neither the gap of 500000 bytes nor the far offset of the next entry may count towards
		// this one's size.
		expect(directory.getZipEntry("a")).toMatchObject({ entrySize: 66, numChunks: 1 });
		expect((await read("a")).toString()).toBe("1");
		await expect(read("far")).rejects.toThrow("INVALID_LOCAL_HEADEAR_SIGNATURE");
	});

	it("finds everything behind bytes that the archive doesn't count", async () => {
		const archive = buildZip([
			{ path: "a", data: "1" },
			{ path: "b", data: "2" },
		]);
		// With four bytes in front, every offset stored in the archive is 4 too low.
		const { directory, read } = await open(Buffer.concat([Buffer.from("\r\n\r\n"), archive]));
		expect([String(await read("a")), String(await read("b"))]).toEqual(["1", "2"]);
		const { rangeWithinDataChunk } = directory.getSignature();
		// The directory ends where the 22 bytes of the end record begin, moved by the four bytes
		// in front.
		expect(rangeWithinDataChunk.end).toBe(archive.length - 22 + 4);
	});

	it("decodes names by their flag", async () => {
		// Flag 2048 marks names as UTF-8, where these two bytes are one letter. Without it they
		// are two characters of code page 437.
		const name = new Uint8Array([0xc3, 0xa9]);
		const { directory } = await open(
			buildZip([
				{ path: name, flags: 2048 },
				{ path: name, flags: 0 },
			]),
		);
		expect(directory.getZipEntries().map(({ path }) => path)).toEqual(["é", "├⌐"]);
	});
});

describe("reading an entry", () => {
	it("gives a range of a stored one, and refuses ranges of deflated ones", async () => {
		const data = deflateRawSync(Buffer.from("0123456789"));
		const { read } = await open(
			buildZip([
				{ path: "stored", data: "0123456789" },
				{ path: "deflated", data, method: 8, size: 10 },
			]),
		);
		// The end is exclusive: 3 to 7 gives four bytes.
		expect((await read("stored", { start: 3, end: 7 })).toString()).toBe("3456");
		await expect(read("deflated", { start: 3, end: 7 })).rejects.toThrow("RANGE_REQUEST_NOT_SUPPORTED");
	});

	it("reads no more than the first chunk for the beginning of a large one", async () => {
		const content = noise(900_000, 1);
		const { read, source } = await open(
			buildZip([
				{ path: "stored", data: content },
				{ path: "deflated", data: deflateRawSync(content), method: 8, size: content.length },
			]),
		);
		for (const path of ["stored", "deflated"]) {
			// Opening and the previous round are in the log already, so only the difference
			// counts.
			const before = source.ranges.length;
			expect((await read(path, null, 1000)).equals(content.subarray(0, 1000))).toBe(true);
			expect(source.ranges.length - before).toBe(1);
		}
	});

	const text = Buffer.from("abc".repeat(1000));
	const deflated = deflateRawSync(text);
	// The encrypted stored entry has 22 bytes for a size of 10, twelve more, as ZIP's traditional
	// encryption puts in front of the data. The one with 1e6 bytes claims more than the archive
	// has. Six million zeros deflate to less than a thousandth. An offset of 1 misses the
	// signature of the local header by a byte.
	const failures: [name: string, entry: ZipFixtureEntry, message: string][] = [
		["of an unknown method", { path: "a", data: "x", method: 14 }, "COMPRESSION_METHOD_UNSUPPORTED :: 14"],
		["that is encrypted", { path: "a", data: "x".repeat(22), size: 10, flags: 1 }, "COMPRESSION_METHOD"],
		[
			"that is encrypted and deflated",
			{ path: "a", data: noise(50, 3), method: 8, size: 3000, flags: 1 },
			"INFLATE_ERROR",
		],
		[
			"that is longer than the archive",
			{ path: "a", data: "x", directory: { compressedSize: 1e6, size: 1e6 } },
			"UNEXPECTED_END_OF_STREAM",
		],
		[
			"that is deflated and cut off",
			{ path: "a", data: deflated.subarray(0, -2), method: 8, size: 3000 },
			"INFLATE_ERROR :: Inflate error code: 2, file: a",
		],
		[
			"that grows a thousandfold",
			{ path: "a", data: deflateRawSync(Buffer.alloc(6_000_000)), method: 8, size: 6_000_000 },
			"INFLATE_ERROR :: Grows too much: a",
		],
		[
			"without its header",
			{ path: "a", data: "x", directory: { offset: 1 } },
			"INVALID_LOCAL_HEADEAR_SIGNATURE",
		],
	];
	it.each(failures)("fails on one %s", async (_name, entry, message) => {
		const { read } = await open(buildZip([entry]));
		await expect(read("a")).rejects.toThrow(message);
	});

	it("takes a deflated one for whole when its data ends before the size that the directory gives", async () => {
		// The directory promises 100000 bytes more than there are. A stored entry fails on this,
		// as above, but deflated data marks its own end, so all 3000 bytes are known to be there.
		const compressedSize = deflated.length + 100_000;
		const entry = { path: "a", data: deflated, method: 8, directory: { compressedSize, size: 3000 } };
		const { read } = await open(buildZip([entry]));
		expect((await read("a")).equals(text)).toBe(true);
	});
});
