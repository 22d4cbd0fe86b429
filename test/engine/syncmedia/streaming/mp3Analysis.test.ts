/*
 * Checks MP3 parsing against byte arrays built by hand, from single headers up to seek tables. The
 * helpers assemble tags and headers, and scan() feeds them in pieces to a scanner through a reader
 * that both share. Later groups skip the scanner: they hand parsed facts to Mp3StreamInfo, add
 * frames, and then read the duration and the seek table it picks. The log spy is shared by the
 * tests here, so a test that reads it has to clear it first.
 */
import { describe, expect, it, vi } from "vitest";
import { Logger } from "../../../../src/core/logging/Logger.ts";
import { BigEndingArrayByteReader } from "../../../../src/engine/support/BigEndingArrayByteReader.ts";
import { Mp3FrameScanner } from "../../../../src/engine/syncmedia/streaming/Mp3FrameScanner.ts";
import { Mp3StreamInfo } from "../../../../src/engine/syncmedia/streaming/Mp3StreamInfo.ts";
import {
	getFrameDurationMs,
	getFrameLength,
	type MpegAudioFrameHeader,
	parseFrameHeader,
} from "../../../../src/engine/syncmedia/streaming/MpegAudioFrameHeader.ts";
import {
	CbrSeekTable,
	FrameScanSeekTable,
	XingSeekTable,
} from "../../../../src/engine/syncmedia/streaming/mp3SeekTables.ts";
import { createMp3, frameDurationMs } from "./mp3Files.ts";

const log = vi.spyOn(Logger, "logInfo").mockImplementation(() => {});

const ascii = (text: string) => Array.from(text, (character) => character.charCodeAt(0));
const uint32 = (value: number) => [value >>> 24, (value >>> 16) & 255, (value >>> 8) & 255, value & 255];
/**
 * Seven bits to a byte, so that the top bit stays clear: 300 becomes 0, 0, 2, 44, where uint32
 * gives 0, 0, 1, 44.
 */
const syncsafe = (value: number) => [value >>> 21, (value >>> 14) & 127, (value >>> 7) & 127, value & 127];

function id3Tag(body: number[], { version = 4, flags = 0 } = {}): number[] {
	return [...ascii("ID3"), version, 0, flags, ...syncsafe(body.length), ...body];
}

function id3Frame(id: string, content: number[], sizeOf = syncsafe, flags = 0): number[] {
	// Version 4 codes a frame size like that of the tag, version 3 as a plain uint32, so sizeOf
	// has to match the version given to id3Tag.
	return [...ascii(id), ...sizeOf(content.length), 0, flags, ...content];
}

/** A first frame that holds the given header at this distance from its start. */
function frameWith(offset: number, header: number[]): Uint8Array {
	// In a mono MPEG-1 frame, Xing and Info stand behind 4 bytes of header and 17 of side
	// information, at 21. VBRI stands at 4 + 32 = 36.
	const { bytes } = createMp3(3);
	bytes.set(header, offset);
	return bytes;
}

function scan(file: Uint8Array, pieceLength: number): Mp3FrameScanner {
	const reader = new BigEndingArrayByteReader();
	const scanner = new Mp3FrameScanner(reader);
	for (let start = 0; start < file.length && scanner.needsMoreData(); start += pieceLength) {
		reader.pushData(file.subarray(start, start + pieceLength), false);
		scanner.advance();
	}
	// Null together with true marks the end, so a scanner that still waits has to decide with what
	// it has.
	if (scanner.needsMoreData()) {
		reader.pushData(null, true);
		scanner.advance();
	}
	return scanner;
}

describe("the frame scanner reads the start of a file, whole and byte by byte:", () => {
	const frames = [...createMp3(3).bytes];
	const tlen = [0, ...ascii("185000"), 0];
	// A run of 0xFF resembles the start of audio frames, so the picture must be skipped by its
	// size. Read with seven bits to a byte, 300 would come out as 172 and lead into the middle of
	// the picture.
	const picture = id3Frame("APIC", new Array(300).fill(0xff), uint32);
	const toc = Array.from({ length: 100 }, (_, i) => i * 2);
	const xing = [...uint32(15), ...uint32(5000), ...uint32(900), ...toc, ...uint32(0)];
	const vbri = (version: number, entrySize: number) =>
		[...ascii("VBRI"), 0, version, ...new Array(8).fill(0), ...uint32(5000)].concat([
			0,
			1,
			0,
			1,
			0,
			entrySize,
		]);

	// A null duration means that a tag was read but gives none; undefined means that there is no
	// tag information. With zeros put behind 0xFF, PRIV declares one byte of content but occupies
	// two, so TLEN is found only once the added zero is dropped. A footer adds ten bytes that the
	// tag size leaves out: 10 + 1000 + 10 = 1020.
	it.each<[string, ArrayLike<number>, object]>([
		["frames only", frames, { start: 0 }],
		["bytes that look like a frame before it", [0xff, 0xff, 0xfb, 0xf0, ...frames], { start: 4 }],
		["a tag's duration", [...id3Tag(id3Frame("TLEN", tlen)), ...frames], { start: 28, durationMs: 185_000 }],
		[
			"a duration behind a picture in an older tag",
			[...id3Tag([...picture, ...id3Frame("TLEN", tlen, uint32)], { version: 3 }), ...frames],
			{ start: 338, durationMs: 185_000 },
		],
		[
			"a duration in an older tag with zeros put behind 0xFF",
			[
				...id3Tag([...ascii("PRIV"), ...uint32(1), 0, 0, 0xff, 0, ...id3Frame("TLEN", tlen, uint32)], {
					version: 3,
					flags: 0x80,
				}),
				...frames,
			],
			{ start: 40, durationMs: 185_000 },
		],
		["an unknown duration", [...id3Tag(id3Frame("TLEN", [0, 0x30, 0])), ...frames], { durationMs: null }],
		[
			"a tag with a footer",
			[...id3Tag(new Array(1000).fill(0), { flags: 0x10 }), ...new Array(10).fill(0), ...frames],
			{ start: 1020, durationMs: null },
		],
		["an unsupported tag", [...id3Tag([], { version: 5 }), ...frames], { start: 10, durationMs: undefined }],
		["a variable rate", frameWith(21, [...ascii("Xing"), ...xing]), { xing: [true, 5000, 900, 100] }],
		[
			"a constant rate",
			frameWith(21, [...ascii("Info"), ...uint32(1), ...uint32(7)]),
			{ xing: [false, 7, -1, undefined] },
		],
		["another encoder's header", frameWith(36, vbri(1, 2)), { vbri: 5000 }],
		["one of an unknown version", frameWith(36, vbri(2, 2)), { vbri: undefined }],
		["one with a broken table", frameWith(36, vbri(1, 5)), { vbri: undefined }],
		["a file that ends in its first frame", frames.slice(0, 50), { start: 0, vbri: undefined }],
	])("%s", (_name, file, expected) => {
		// Pieces of one byte interrupt the scanner at every place, and the outcome has to stay the
		// same.
		for (const pieceLength of [1, file.length]) {
			const scanner = scan(Uint8Array.from(file), pieceLength);
			const xingHeader = scanner.getXingHeader();
			expect(scanner.getStatus()).toBe("found");
			expect({
				start: scanner.getCurrentFrame()?.startOffset,
				durationMs: scanner.getId3Info()?.durationMs,
				vbri: scanner.getVbriHeader()?.frames,
				xing: xingHeader && [xingHeader.isXing, xingHeader.frames, xingHeader.bytes, xingHeader.toc?.length],
			}).toMatchObject(expected);
		}
	});

	it("says which headers it can't use", () => {
		log.mockClear();
		// The last tag is written out because syncsafe() gives no size byte with its top bit set
		// for a body this short.
		const tags = [
			id3Tag([], { version: 5 }),
			id3Tag([], { flags: 0x1a }),
			[...ascii("ID3"), 4, 0, 0, 0x80, 0, 0, 1],
		];
		for (const tag of tags) {
			scan(Uint8Array.from([...tag, ...frames]), 500);
		}
		scan(frameWith(36, vbri(2, 2)), 500);
		scan(frameWith(36, vbri(1, 5)), 500);
		expect(log.mock.calls.flat()).toEqual([
			"Unsupported ID3 tag: ID3v2.5.0",
			"Invalid ID3 header flags: 0x1a",
			"Invalid ID3 tag size format: 0x80000001",
			"MPEG Audio VBRI Header: Unknown version: 2",
			"MPEG Audio VBRI Header: Invalid size per toc entry: 5",
		]);
	});
});

describe("the frame scanner", () => {
	it("gives up where no frame begins, or one of unknown length", () => {
		expect(scan(new Uint8Array(99_000), 1000).getStatus()).toBe("notMp3");
		// One byte short of 100,000 the scanner still searches; the next byte makes it give up,
		// though the data hasn't ended.
		const reader = new BigEndingArrayByteReader(new Uint8Array(99_999));
		const scanner = new Mp3FrameScanner(reader);
		expect(scanner.getStatus()).toBe("searching");
		reader.pushData(Uint8Array.of(0), false);
		scanner.advance();
		expect(scanner.getStatus()).toBe("notMp3");
		expect(() => scanner.nextFrame()).toThrow("MP3_PARSE_ERROR :: Cannot find next frame ");
		expect(scan(Uint8Array.from([0xff, 0xfb, 0, 0xc0, ...new Array(200).fill(0)]), 500).getStatus()).toBe(
			"notMp3",
		);
	});

	it("passes over frames of another kind when it begins in the middle of a file", () => {
		const { bytes } = createMp3(2);
		const reference = parseFrameHeader(0xfffb90c0, 0);
		// 0x94 means 48,000 Hz where the reference has 44,100, so this header is valid by itself
		// but doesn't belong to the stream.
		const file = Uint8Array.from([0xff, 0xfb, 0x94, 0xc0, ...bytes]);
		const scanner = new Mp3FrameScanner(new BigEndingArrayByteReader(file, true), reference);
		const starts: (number | undefined)[] = [];
		for (; scanner.getCurrentFrame(); scanner.nextFrame()) {
			starts.push(scanner.getCurrentFrame()?.startOffset);
		}
		expect(starts).toEqual([4, 421]);
	});
});

it.each([
	["MPEG-1 layer III", 0xfffb9000, 417, 26.122],
	["the same with padding", 0xfffb9200, 418, 26.122],
	["MPEG-1 layer I", 0xffff9400, 288, 8],
	["MPEG-1 layer II", 0xfffd9400, 480, 24],
	["MPEG-2 layer III", 0xfff39400, 240, 24],
	["MPEG-2.5 layer III", 0xffe39400, 480, 48],
])("knows length and duration of a frame: %s", (_name, bits, length, durationMs) => {
	const frame = parseFrameHeader(bits, 0) as MpegAudioFrameHeader;
	expect([getFrameLength(frame), getFrameDurationMs(frame)]).toEqual([length, expect.closeTo(durationMs, 3)]);
});

describe("the facts about a stream", () => {
	const firstFrame = parseFrameHeader(0xfffb90c0, 500) as MpegAudioFrameHeader;
	const facts = { firstFrame, id3Info: null, xingHeader: null, vbriHeader: null };
	const toc = new Uint8Array(100);
	const xingHeader = { isXing: true, frames: 1000, bytes: 999_000, toc };

	// The last number counts the frames seen: 1148 last 29,989 ms and 574 last 14,994 ms, so a
	// constant rate is accepted after about 30 seconds, or 15 if the duration is known. Audio
	// takes 999,500 bytes. Divided by 417 that gives 62,612 ms by bit rate, but 62,589 ms by file
	// size, where 2396 whole frames count. A header that claims 999,501 bytes is ignored; one that
	// claims half, 499,750, has its 1000 frames doubled.
	it.each([
		["only frames", facts, ["bitrate", 62_612, "CBR", 1148]],
		["a duration in the tag", { ...facts, id3Info: { durationMs: 99 } }, ["ID3-TLEN", 99, "CBR", 574]],
		["a table of contents", { ...facts, xingHeader }, ["XING/VBRI", 26_122, "XING", 1]],
		[
			"a table in a file of constant rate",
			{ ...facts, xingHeader: { ...xingHeader, isXing: false } },
			["XING/VBRI", 26_122, "CBR", 574],
		],
		[
			"a header of another file",
			{ ...facts, xingHeader: { ...xingHeader, bytes: 999_501 } },
			["bitrate", 62_612, "CBR", 1148],
		],
		[
			"a header that counts the first half",
			{ ...facts, xingHeader: { ...xingHeader, bytes: 499_750 } },
			["XING/VBRI", 52_244, "Frame scan", 1],
		],
		["no table", { ...facts, vbriHeader: { frames: 1000 } }, ["XING/VBRI", 26_122, "Frame scan", 1]],
		[
			"a count that was never filled in",
			{ ...facts, vbriHeader: { frames: 0 } },
			["file size", 62_589, "Frame scan", 1],
		],
	])("come from %s", (_name, given, expected) => {
		const info = new Mp3StreamInfo(given, 1_000_000, false);
		// The first frame is already part of the given facts.
		let frames = 1;
		for (; info.needsMoreFrames(); frames++) {
			info.addFrame(firstFrame);
		}
		const { source, durationMs } = info.getDuration();
		expect([source, durationMs, info.createSeekTable().getName(), frames]).toEqual(expected);
	});

	it("trust the written bit rate only where padding makes up for its fractions", () => {
		// Over 1000 frames, 128,000 bit/s amount to 417,959 bytes, while unpadded frames hold
		// 417,000. The padding of the added frame decides which of the two rates the table uses.
		const [exact, padded] = [false, true].map((padding) => {
			const info = new Mp3StreamInfo(facts, 1_000_000, false);
			info.addFrame({ ...firstFrame, padding });
			return info.createSeekTable().findSeekPoint(1000 * frameDurationMs).byteOffset;
		});
		expect([exact, padded]).toEqual([500 + 417_000, 500 + 417_959]);
	});

	it("use no coarse table where precision is wanted", () => {
		const info = new Mp3StreamInfo({ ...facts, xingHeader }, 1_000_000, true);
		expect(info.createSeekTable().getName()).toBe("Frame scan");
	});

	it("estimate a variable rate from all frames seen", () => {
		const info = new Mp3StreamInfo(facts, 417_500, false);
		for (let i = 1; i < 39; i++) {
			info.addFrame({ ...firstFrame, startOffset: 500 + i * 417 });
		}
		expect(info.needsMoreFrames()).toBe(true);
		info.addFrame({ ...firstFrame, bitrate: 64_000, startOffset: 500 + 39 * 417 });
		expect(info.needsMoreFrames()).toBe(false);
		// The 40 frames take 16,471 bytes, so 417,000 bytes hold 1012 whole ones.
		const frames = Math.floor((417_000 / (39 * 417 + 208)) * 40);
		expect(info.getDuration()).toEqual({
			source: "file size",
			durationMs: Math.trunc(frames * frameDurationMs),
		});
	});
});

describe("the seek table", () => {
	it("for a constant rate calculates", () => {
		expect(new CbrSeekTable(417, 128_000).findSeekPoint(1000)).toEqual({ byteOffset: 16_417, timeMs: 1000 });
	});

	it("of scanned frames keeps one point in 100,000 bytes", () => {
		const table = new FrameScanSeekTable(417);
		table.addSeekPoint(50_000, 1000);
		// A distance of exactly 100,000 bytes is not enough; one byte more is. A lookup gives the
		// last kept point at or before the time, or the first for a negative time.
		table.addSeekPoint(100_417, 2000);
		table.addSeekPoint(100_418, 2001);
		const offsets = [-1, 0, 2000, 2001, 9999].map((timeMs) => table.findSeekPoint(timeMs).byteOffset);
		expect(offsets).toEqual([417, 417, 417, 100_418, 100_418]);
	});

	it("from a table of contents lies between its entries", () => {
		const toc = Uint8Array.from({ length: 100 }, (_, i) => 2 * i + 1);
		const table = new XingSeekTable(toc, 400, 2960, 1000);
		// Entries are fractions of 256 over the 2560 bytes from 400 to 2960. 15 ms is 1.5%,
		// halfway between the entries 3 and 5, so 4 / 256 leads to 440. Behind the last entry,
		// 199, the table runs on to 256: 99.5% gives 227.5 and so 2675.
		const offsets = [0, 15, 995, 1000, 2000].map((timeMs) => table.findSeekPoint(timeMs).byteOffset);
		expect(offsets).toEqual([410, 440, 2675, 2960, 2960]);
	});
});
