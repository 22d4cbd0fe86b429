/*
 * Compares Inflater with data packed by zlib, for several kinds of content and encoding and for
 * input cut in many ways, and then feeds it broken data written bit by bit. The helper inflate
 * collects the output and the last error code, where 0 means that none was reported.
 * InflateTransformer is checked on top of it for the errors that name an entry.
 */
import { constants, deflateRawSync } from "node:zlib";
import { describe, expect, it } from "vitest";
import { InflateTransformer } from "../../../src/containers/zip/worker/entryTransformers.ts";
import { Inflater } from "../../../src/containers/zip/worker/Inflater.ts";

function inflate(pieces: Uint8Array[]): { output: Uint8Array[]; error: number } {
	const output: Uint8Array[] = [];
	let error = 0;
	const inflater = new Inflater(
		(bytes) => output.push(bytes),
		(code) => {
			error = code;
		},
	);
	pieces.forEach((piece, index) => {
		// Only the last piece is marked as final, which is how a missing end can be noticed.
		inflater.push(piece, index === pieces.length - 1);
	});
	return { output, error };
}

function random(seed: number): () => number {
	let state = seed;
	return () => {
		// A fixed seed gives the same numbers in every run. The state is kept to 32 bits, so the
		// result lies from 0 up to but not including 1. Contents and cuts draw from the same
		// sequence, so an added call changes what follows it.
		state = (Math.imul(state, 1103515245) + 12345) >>> 0;
		return state / 2 ** 32;
	};
}

const nextRandom = random(1);
const words = Array.from({ length: 3000 }, () =>
	nextRandom()
		.toString(36)
		.slice(2, 3 + nextRandom() * 8),
);
/**
 * The cube favours words at the front of the list: half of the draws fall among the first 375 of
 * 3000. This gives the repetitions and uneven frequencies that compression works with.
 */
const text = Array.from({ length: 25000 }, () => words[Math.floor(nextRandom() ** 3 * words.length)]).join(
	" ",
);
const contents: Record<string, Buffer> = {
	"no bytes": Buffer.alloc(0),
	"one byte": Buffer.from("x"),
	"200000 equal bytes": Buffer.alloc(200_000, 97),
	text: Buffer.from(text.slice(0, 120_000)),
	"random bytes": Buffer.from(Uint8Array.from({ length: 100_000 }, () => nextRandom() * 256)),
};
const { Z_DEFAULT_STRATEGY, Z_FIXED, Z_HUFFMAN_ONLY, Z_RLE } = constants;
const encodings: Record<string, { level: number; strategy: number }> = {
	stored: { level: 0, strategy: Z_DEFAULT_STRATEGY },
	fast: { level: 1, strategy: Z_DEFAULT_STRATEGY },
	best: { level: 9, strategy: Z_DEFAULT_STRATEGY },
	"fixed codes": { level: 6, strategy: Z_FIXED },
	"literals only": { level: 6, strategy: Z_HUFFMAN_ONLY },
	runs: { level: 6, strategy: Z_RLE },
};

describe.each(Object.entries(contents))("%s", (_name, content) => {
	it.each(Object.entries(encodings))("comes back from data written as %s", (_encoding, options) => {
		const data = deflateRawSync(content, options);
		// Begins with an empty piece, followed by pieces of 1 to 5000 bytes. An end past the data
		// is cut back by subarray.
		const cuts = [data.subarray(0, 0)];
		for (let start = 0; start < data.length; ) {
			const end = start + 1 + Math.floor(nextRandom() * 5000);
			cuts.push(data.subarray(start, end));
			start = end;
		}
		// Single bytes interrupt the reading wherever a byte ends, even within a code.
		const bytes = Array.from(data, (_, index) => data.subarray(index, index + 1));
		for (const pieces of [[data], cuts, bytes]) {
			const { output, error } = inflate(pieces);
			expect(error).toBe(0);
			expect(Buffer.concat(output).equals(content)).toBe(true);
		}

		// Whatever is missing, the content must never pass for whole.
		const ends = Array.from({ length: 100 }, (_, index) => [index, data.length - 1 - index]).flat();
		// Short data has fewer than 100 places at either end, so lengths that do not exist are
		// dropped.
		for (const end of ends.filter((end) => end >= 0 && end < data.length)) {
			expect(inflate([data.subarray(0, end)]).error, `cut at ${end} of ${data.length}`).not.toBe(0);
		}
	});
});

describe("inflating", () => {
	it("hands out pieces of 65536 bytes as soon as they are complete", () => {
		const { output } = inflate([deflateRawSync(Buffer.alloc(200_000, 97))]);
		// 200,000 bytes make three full pieces of 65536 and a rest of 3392. Each has a buffer of
		// its own, so later output cannot overwrite one already handed out.
		expect(output.map((piece) => piece.length)).toEqual([65536, 65536, 65536, 3392]);
		expect(new Set(output.map((piece) => piece.buffer)).size).toBe(4);
	});

	// In the stored block, the second 5, 0 should be the complement of the length, 250, 255.
	// Distance code 00001 means 2 bytes back when only one has been written. In the last case only
	// one code length is set, which gives the single code 0, so the ones that follow match
	// nothing.
	const broken: [name: string, data: number[], error: number][] = [
		["a block of an unknown type", [0b111], 4],
		["a stored block with a wrong check", [1, 5, 0, 5, 0, 1, 2, 3, 4, 5], 6],
		// Fixed codes: literal 'a' (10010001), then 11000110 for 286, or length 3 (0000001) at distance 30.
		["an unknown length", bits("1 10 10010001 11000110", 4), 7],
		["an unknown distance", bits("1 10 10010001 0000001 11110", 4), 3],
		["a distance that leads before the beginning", bits("1 10 10010001 0000001 00001", 4), 3],
		["a code length without a code", bits("1 01 00000 00000 0000 100 000 000 000 1111111", 12), 5],
	];
	it.each(broken)("reports %s", (_name, data, error) => {
		expect(inflate([Uint8Array.from(data)]).error).toBe(error);
	});

	it("delivers what it has before it reports that the input ended", () => {
		const data = deflateRawSync(Buffer.from("abcdefgh".repeat(3)), { level: 0 });
		// A stored block has 5 bytes of header, so 15 bytes leave 10 of the 24 letters.
		const { output, error } = inflate([data.subarray(0, 15)]);
		expect(error).toBe(2);
		expect(Buffer.concat(output).toString()).toBe("abcdefghab");
	});

	it("takes no scrap for the whole: nothing may follow the last block of content that is too short", () => {
		const data = deflateRawSync(Buffer.from("scrap"));
		const rest = Buffer.from("x");
		const read = (pieces: Uint8Array[], length: number) => () => {
			const transformer = new InflateTransformer("a", length);
			pieces.forEach((piece, index) => {
				transformer.transform(piece, index === pieces.length - 1, () => {});
			});
		};
		// The data unpacks to 5 bytes. A byte behind it is an error when 9 were promised, and is
		// ignored when the 5 are complete. It may come in the same piece or a later one.
		for (const pieces of [[Buffer.concat([data, rest])], [data, rest], [data, rest, rest.subarray(1)]]) {
			expect(read(pieces, 9)).toThrow("INFLATE_ERROR :: Inflate error code: 8, file: a");
			expect(read(pieces, 5)).not.toThrow();
		}
		// An empty piece is nothing that follows, so short content alone does not fail here.
		expect(read([data, rest.subarray(1)], 9)).not.toThrow();
	});

	it("names the entry that is broken, and refuses data after the end", () => {
		const transformer = new InflateTransformer("OEBPS/a.xhtml", 1);
		const transform = () => transformer.transform(new Uint8Array([7]), true, () => {});
		expect(transform).toThrow("INFLATE_ERROR :: Inflate error code: 4, file: OEBPS/a.xhtml");
		// The first call was already the final one, even though it failed, so the second is
		// refused before any inflating.
		expect(transform).toThrow("Inflate error: Final chunk already pushed: OEBPS/a.xhtml");
	});
});

/** Bits in the order in which they are read, with zero bytes behind them. */
function bits(text: string, zeros: number): number[] {
	const all = text.replaceAll(" ", "");
	// The zero bytes keep the input from ending right behind the bits under test.
	const bytes = new Array(Math.ceil(all.length / 8) + zeros).fill(0);
	[...all].forEach((bit, index) => {
		// Deflate fills each byte from its lowest bit, so the bits 1, 1, 0 at the beginning add up
		// to 3.
		bytes[index >> 3] |= Number(bit) << (index & 7);
	});
	return bytes;
}
