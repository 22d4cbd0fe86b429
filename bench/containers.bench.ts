/*
 * Times two parts of ZIP reading outside a browser: unpacking compressed data and building the
 * records of a large directory. Each is set beside work of the platform as a yardstick.
 */
import { deflateRawSync, inflateRawSync } from "node:zlib";
import { Inflater } from "../src/containers/zip/worker/Inflater.ts";
import { ZipEntryRecords } from "../src/containers/zip/ZipEntryRecords.ts";
import type { IZipEntry } from "../src/containers/zip/zipArchiveTypes.ts";
import { createBaseUrl } from "../src/containers/zip/zipBaseUrl.ts";
import { type Benchmark, fastest, results, speed } from "./measure.ts";
import { createChapter } from "./texts.ts";

const inputPiece = 16_384;

/**
 * Feeds the data in pieces and adds up the lengths of what comes out, without keeping it. 40,000
 * bytes go in as three pieces, and the third is marked as the last because 32,768 + 16,384 reaches
 * the end. Empty input pushes nothing and gives 0.
 */
function inflate(data: Uint8Array): number {
	let length = 0;
	const inflater = new Inflater(
		(bytes) => {
			length += bytes.length;
		},
		(error) => {
			throw new Error(`Inflate error ${error}`);
		},
	);
	for (let start = 0; start < data.length; start += inputPiece) {
		inflater.push(data.subarray(start, start + inputPiece), start + inputPiece >= data.length);
	}
	return length;
}

async function measureEntries(of: string, createPath: (index: number) => string) {
	// These entries have just three fields, and the cast hides that from the compiler. A record
	// that came to need another field would find it undefined.
	const entries = Array.from(
		{ length: 10_000 },
		(_, index) => ({ path: createPath(index), compressionMethod: 8, uncompressedSize: 1 }) as IZipEntry,
	);
	const baseUrl = createBaseUrl("0123456789abcdef0123456789abcdef01234567");
	const platform = () =>
		results.push(entries.map(({ path }) => new URL(path, "https://book.example/").href).length);
	// New records are made in each round, so no round profits from addresses worked out in an
	// earlier one.
	return {
		of,
		value: await fastest(() => results.push(new ZipEntryRecords(baseUrl, entries).getAll().length)),
		unit: "ms",
		yardstick: { name: "as platform's URLs", value: await fastest(platform) },
	};
}

export const benchmarks: Benchmark[] = [
	{
		name: "ZIP: inflating 10 MB of XHTML",
		async run() {
			const text = Buffer.from(createChapter(10_000_000));
			const data = deflateRawSync(text);
			// Checked once before timing, so that a fast but incomplete result can't pass as a
			// good one.
			if (inflate(data) !== text.length) {
				throw new Error("The text came back with another length");
			}
			return [
				{
					value: speed(text.length, await fastest(() => inflate(data))),
					unit: "MB/s",
					yardstick: {
						name: "zlib",
						value: speed(text.length, await fastest(() => inflateRawSync(data))),
					},
				},
			];
		},
	},
	{
		name: "ZIP: provider over 10,000 entries",
		run: async () => [
			await measureEntries("plain names", (index) => `OEBPS/Text/chapter-${index}.xhtml`),
			await measureEntries("names to encode", (index) => `OEBPS/Text/Kapitel ü ${index}.xhtml`),
		],
	},
];
