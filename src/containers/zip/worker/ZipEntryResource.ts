import type { ZipDataChunk } from "./ChunkPlan.ts";
import { type EntryTransformer, InflateTransformer, StoredTransformer } from "./entryTransformers.ts";
import { ZipLocalFileHeader } from "./fileHeaders.ts";
import {
	createPlatformInflater,
	inflateByPlatform,
	joinParts,
	type PlatformInflater,
} from "./platformInflater.ts";
import type { ZipChunkReader } from "./ZipChunkReader.ts";
import type { ZipDirectoryEntry } from "./ZipDirectory.ts";
import { ZipWorkerError, ZipWorkerErrorType } from "./ZipWorkerError.ts";

/** A range of an entry's content; `end` is exclusive. */
export interface ContentRange {
	start: number;
	end: number;
}

const storedMethod = 0;
const deflatedMethod = 8;

/** Texts seldom grow more than tenfold, tables of numbers up to forty times. */
const maxGrowth = 100;
const maxFreeLength = 5_000_000;

/** Reads the content of one entry, chunk by chunk. */
export class ZipEntryResource {
	readonly #reader: ZipChunkReader;
	readonly #entry: ZipDirectoryEntry;
	readonly #chunks: readonly ZipDataChunk[];

	constructor(reader: ZipChunkReader, entry: ZipDirectoryEntry, chunks: readonly ZipDataChunk[]) {
		this.#reader = reader;
		this.#entry = entry;
		this.#chunks = chunks;
	}

	/** Each piece of the stream is an array with a buffer of its own. It may end when the longest start is there. */
	async createStream(range: ContentRange | null, longestStart?: number): Promise<ReadableStream<Uint8Array>> {
		const transformer = this.#createTransformer(range);
		const bytesToRead = range ? range.end - range.start : this.#entry.compressedSize;
		// An entry without data may end with its chunk, so that no chunk holds the place where the data begins.
		if (bytesToRead === 0 && this.#entry.uncompressedSize === 0) {
			return new ReadableStream({ start: (controller) => controller.close() });
		}
		const firstChunk = this.#entry.localHeader ? null : await this.#readLocalHeader();
		const dataStart = this.#entry.startOffsetInChunk + (this.#entry.localHeader?.length ?? 0);
		const readData = () => this.#readData(dataStart + (range?.start ?? 0), bytesToRead, firstChunk);
		const transform = () => transformAll(readData(), bytesToRead, transformer);
		if (longestStart !== undefined) {
			// The platform's inflater takes in much more than it gives at first.
			return streamFrom(takeStart(transform(), longestStart));
		}
		if (this.#entry.compressionMethod !== deflatedMethod) {
			return streamFrom(transform());
		}
		const inflater = createPlatformInflater();
		const content = inflater ? this.#inflate(readData, inflater, transform) : transform();
		return streamFrom(limitGrowth(content, this.#entry));
	}

	/**
	 * The platform's inflater is faster, but stumbles over a byte behind the data, and doesn't say what is wrong. Whenever
	 * its content isn't just what the archive promised, the own one begins anew and has the last word.
	 */
	async *#inflate(
		readData: () => AsyncGenerator<Uint8Array, void>,
		inflater: PlatformInflater,
		inflateAnew: () => AsyncGenerator<Uint8Array, void>,
	): AsyncGenerator<Uint8Array, void> {
		let length = 0;
		let isComplete = false;
		let isSourceBroken = false;
		async function* watchData() {
			try {
				yield* readData();
			} catch (error) {
				isSourceBroken = true;
				throw error;
			}
		}
		try {
			for await (const piece of inflateByPlatform(watchData(), inflater)) {
				length += piece.length;
				yield piece;
			}
			isComplete = length === this.#entry.uncompressedSize;
		} catch (error) {
			if (isSourceBroken) {
				throw error;
			}
		}
		if (!isComplete) {
			yield* skipBytes(inflateAnew(), length);
		}
	}

	#createTransformer(range: ContentRange | null): EntryTransformer {
		const { compressedSize, compressionMethod, isEncrypted, path, uncompressedSize } = this.#entry;
		if (compressionMethod === deflatedMethod) {
			if (range) {
				throw new ZipWorkerError(ZipWorkerErrorType.RANGE_REQUEST_NOT_SUPPORTED);
			}
			return new InflateTransformer(path, uncompressedSize);
		}
		// Encryption puts a header before the data. Deflated entries fail by themselves when they are decoded.
		const isReadable = !(isEncrypted && compressedSize !== uncompressedSize);
		if (compressionMethod !== storedMethod || !isReadable) {
			throw new ZipWorkerError(ZipWorkerErrorType.COMPRESSION_METHOD_UNSUPPORTED, String(compressionMethod));
		}
		return new StoredTransformer();
	}

	/** Gives the bytes of the first chunk, which often hold the data as well. */
	async #readLocalHeader(): Promise<Uint8Array> {
		const [chunk] = this.#chunks;
		if (!chunk) {
			throw new ZipWorkerError(ZipWorkerErrorType.INVALID_LOCAL_HEADER_SIGNATURE);
		}
		const bytes = await this.#reader.readBytes(chunk.start, chunk.start + chunk.length);
		this.#entry.localHeader = new ZipLocalFileHeader(bytes, this.#entry.startOffsetInChunk);
		return bytes;
	}

	/** The entry's data as the archive holds it, from a position in its chunks. */
	async *#readData(
		position: number,
		length: number,
		firstChunk: Uint8Array | null,
	): AsyncGenerator<Uint8Array, void> {
		let bytesToSkip = position;
		let remaining = length;
		for (const [index, chunk] of this.#chunks.entries()) {
			if (bytesToSkip >= chunk.length) {
				bytesToSkip -= chunk.length;
				continue;
			}
			const end = chunk.start + chunk.length;
			const pieces =
				index === 0 && firstChunk
					? [firstChunk]
					: readPieces(await this.#reader.readStream(chunk.start, end));
			for await (const piece of pieces) {
				const wanted = piece.subarray(bytesToSkip, bytesToSkip + remaining);
				bytesToSkip = Math.max(bytesToSkip - piece.length, 0);
				remaining -= wanted.length;
				yield wanted;
				if (remaining === 0) {
					return;
				}
			}
		}
	}
}

async function* transformAll(
	data: AsyncIterable<Uint8Array>,
	length: number,
	transformer: EntryTransformer,
): AsyncGenerator<Uint8Array, void> {
	let remaining = length;
	let output: Uint8Array[] = [];
	const emit = (bytes: Uint8Array) => {
		output.push(bytes);
	};
	for await (const piece of data) {
		for (let start = 0; start < piece.length; start += transformer.maxInputLength) {
			const input = piece.subarray(start, start + transformer.maxInputLength);
			remaining -= input.length;
			transformer.transform(input, remaining === 0, emit);
			yield* output;
			output = [];
		}
	}
	if (remaining > 0 || length === 0) {
		transformer.endEarly(emit);
		yield* output;
	}
}

/** A few thousand bytes can stand for some that a browser reads for minutes. */
async function* limitGrowth(
	content: AsyncIterable<Uint8Array>,
	{ compressedSize, path }: ZipDirectoryEntry,
): AsyncGenerator<Uint8Array, void> {
	let length = 0;
	for await (const piece of content) {
		length += piece.length;
		if (length > maxFreeLength && length > compressedSize * maxGrowth) {
			throw new ZipWorkerError(ZipWorkerErrorType.INFLATE_ERROR, `Grows too much: ${path}`);
		}
		yield piece;
	}
}

/** In one piece. Nothing behind it is read. */
async function* takeStart(
	content: AsyncIterable<Uint8Array>,
	length: number,
): AsyncGenerator<Uint8Array, void> {
	const parts: Uint8Array[] = [];
	let missing = length;
	for await (const piece of content) {
		parts.push(piece.subarray(0, missing));
		missing -= piece.length;
		if (missing <= 0) {
			break;
		}
	}
	yield joinParts(parts);
}

async function* skipBytes(
	pieces: AsyncIterable<Uint8Array>,
	count: number,
): AsyncGenerator<Uint8Array, void> {
	let bytesToSkip = count;
	for await (const piece of pieces) {
		if (bytesToSkip < piece.length) {
			yield bytesToSkip > 0 ? piece.slice(bytesToSkip) : piece;
		}
		bytesToSkip = Math.max(bytesToSkip - piece.length, 0);
	}
}

async function* readPieces(stream: ReadableStream<Uint8Array>): AsyncGenerator<Uint8Array, void> {
	const reader = stream.getReader();
	try {
		for (let result = await reader.read(); !result.done; result = await reader.read()) {
			yield result.value;
		}
	} finally {
		reader.cancel().catch(() => {}); // Whoever reads the pieces was told of the failure already.
	}
}

function streamFrom(pieces: AsyncGenerator<Uint8Array, void>): ReadableStream<Uint8Array> {
	return new ReadableStream<Uint8Array>({
		async pull(controller) {
			const result = await pieces.next();
			if (result.done) {
				controller.close();
			} else {
				controller.enqueue(result.value);
			}
		},
		cancel() {
			// Not awaited: it waits for the piece that is being read.
			pieces.return();
		},
	});
}
