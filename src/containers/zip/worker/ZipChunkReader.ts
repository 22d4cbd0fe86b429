/*
 * Turns byte ranges of an archive into streams or arrays. A read first looks for a cached chunk
 * that covers the whole range; failing that, it asks the data source for a new one and cuts the
 * range out of the result. The cache holds promises, so a request still in flight already serves
 * other reads. The record of requested ranges is kept apart from the cache and outlives what the
 * cache drops.
 */
import { readAllBytes } from "../../../core/util/bytes.ts";
import { kindOf } from "../kindOf.ts";
import type { RandomAccessDataSource } from "../RandomAccessDataSource.ts";
import type { IDataChunkDescriptor, ZipChunkOptions } from "../zipArchiveTypes.ts";
import { ChunkCache } from "./ChunkCache.ts";
import { ZipChunk } from "./ZipChunk.ts";
import { ZipWorkerError, ZipWorkerErrorType } from "./ZipWorkerError.ts";

interface CachedChunk extends IDataChunkDescriptor {
	chunk: Promise<ZipChunk>;
	/**
	 * True while the cache holds this very request. It keeps a dropped request from removing a
	 * newer one under the same key.
	 */
	isCached: boolean;
}

/** Reads ranges of an archive in whole chunks of its data source, and remembers which ones it asked for. */
export class ZipChunkReader {
	readonly #source: RandomAccessDataSource;
	readonly #options: ZipChunkOptions;
	readonly #cache: ChunkCache<CachedChunk>;
	readonly #requestedChunks = new Map<string, IDataChunkDescriptor>();

	constructor(source: RandomAccessDataSource, options: ZipChunkOptions) {
		this.#source = source;
		this.#options = options;
		// The limit is at least maxChunkSize, even when a smaller cache is configured. The flag
		// falls at once, but the release waits for the bytes, since a chunk can be dropped before
		// it has arrived.
		this.#cache = new ChunkCache(Math.max(options.maxChunkSize, options.chunkCacheSize), (removed) => {
			removed.isCached = false;
			removed.chunk.then(
				(chunk) => chunk.release(),
				() => {}, // Whoever asked for the chunk was told.
			);
		});
	}

	getSize(): number {
		return this.#source.getSize();
	}

	/** Every chunk the source was asked for, in the order of the first requests. */
	getRequestedChunks(): IDataChunkDescriptor[] {
		return [...this.#requestedChunks.values()];
	}

	async readStream(start: number, end: number): Promise<ReadableStream<Uint8Array>> {
		const size = this.#source.getSize();
		// Written as a negation so that NaN fails too. Empty ranges are refused as well.
		if (!(start >= 0 && start < end && end <= size)) {
			throw new ZipWorkerError(
				ZipWorkerErrorType.INVALID_START_END_OFFSETS,
				`start: ${start}, end: ${end}, sizeOfDisk: ${size}`,
			);
		}
		// One chunk must cover the range: a range that spans two cached neighbours counts as a
		// miss.
		const cached =
			this.#cache.find((chunk) => chunk.start <= start && chunk.end >= end) ??
			this.#requestChunk(isFetchedWhole(size, this.#options) ? { start: 0, end: size } : { start, end });
		const chunk = await cached.chunk;
		return chunk.createStream(start - cached.start, end - start);
	}

	async readBytes(start: number, end: number): Promise<Uint8Array> {
		return readAllBytes(await this.readStream(start, end));
	}

	#requestChunk({ start, end }: IDataChunkDescriptor): CachedChunk {
		const key = `${start}:${end}`;
		if (!this.#requestedChunks.has(key)) {
			this.#requestedChunks.set(key, { start, end });
		}
		const requested = { start, end, chunk: this.#fetchChunk(start, end), isCached: false };
		// Readers that come before the bytes share this request.
		requested.isCached = this.#cache.set(key, requested, end - start);
		const remove = () => {
			if (requested.isCached) {
				this.#cache.remove(key);
			}
		};
		// A failed request leaves the cache, so that the next read asks the source again instead
		// of getting the old rejection.
		requested.chunk.then((chunk) => {
			if (requested.isCached) {
				chunk.keep(remove);
			}
		}, remove);
		return requested;
	}

	async #fetchChunk(start: number, end: number): Promise<ZipChunk> {
		const data: unknown = await this.#source.fetchChunk(start, end);
		if (data instanceof ArrayBuffer) {
			return new ZipChunk(new Uint8Array(data), end - start);
		}
		if (data instanceof Uint8Array || data instanceof ReadableStream) {
			return new ZipChunk(data, end - start);
		}
		throw new ZipWorkerError(
			ZipWorkerErrorType.INVALID_RANDOM_ACCESS_DATA_CHUNK,
			`Expected an ArrayBuffer, Uint8Array or ReadableStream. Got: ${kindOf(data)}`,
		);
	}
}

/** For a small archive one request is cheaper than several. */
export function isFetchedWhole(size: number, { maxChunkSize, preferredChunkSize }: ZipChunkOptions): boolean {
	// With a preferred size of 100 and a maximum of 200, 149 bytes are fetched whole and 150 are
	// not.
	return size < 1.5 * preferredChunkSize && size < maxChunkSize;
}
