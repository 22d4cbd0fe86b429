/*
 * Gives byte readers the contents of a resource in chunks of fixed size, from a cache where
 * possible. A reader is opened at some offset and then extended chunk by chunk, while
 * `#nextOffsets` remembers where it goes on. Missing chunks pass through a queue that runs one
 * task at a time. They are fetched as byte ranges if the resource allows that and its size is
 * known, and otherwise taken in order from one long transfer.
 */
import { ExpiringLruCache } from "../../../core/collections/ExpiringLruCache.ts";
import { InternalError } from "../../../core/errors/InternalError.ts";
import { LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import type { IResourceMetadata, IResourceProvider, IResourceResponse } from "../../../core/io/resource.ts";
import { AsyncTaskQueue } from "../../../core/tasks/AsyncTaskQueue.ts";
import type { URL } from "../../../core/url/URL.ts";
import { EngineError } from "../../EngineError.ts";
import { BigEndingArrayByteReader } from "../../support/BigEndingArrayByteReader.ts";
import { SequentialChunkReader } from "./SequentialChunkReader.ts";

export interface ResourceByteReaderOptions {
	/** Bytes; chunks used least recently are dropped. */
	readonly cacheSizeLimit: number;
	readonly chunkSize: number;
}

/** Who waits for chunks. */
export interface ChunkRequester {
	/** Larger ones are served first. */
	readonly priority: number;
	/** Once aborted, its requests fail without a transfer. */
	readonly signal: AbortSignal;
}

/** Reads any part of a large resource, chunk by chunk, one transfer at a time. */
export class ResourceByteReaderProvider {
	readonly #provider: IResourceProvider;
	readonly #url: URL;
	readonly #size: number | null;
	readonly #acceptsRanges: boolean;
	readonly #chunkSize: number;
	readonly #chunks: ExpiringLruCache<number, Uint8Array>;
	/**
	 * `#sequence` and `#rangeResponse` have room for one transfer each and rely on tasks not
	 * overlapping.
	 */
	readonly #queue = new AsyncTaskQueue(1);
	/** Offset of the chunk that each reader receives next. */
	readonly #nextOffsets = new WeakMap<BigEndingArrayByteReader, number>();
	#sequence: SequentialChunkReader | null = null;
	#rangeResponse: IResourceResponse | null = null;
	#isDestroyed = false;

	constructor(
		provider: IResourceProvider,
		metadata: IResourceMetadata,
		url: URL,
		{ cacheSizeLimit, chunkSize }: ResourceByteReaderOptions,
	) {
		this.#provider = provider;
		this.#url = url;
		this.#size = metadata.size ?? null;
		this.#acceptsRanges = metadata.acceptsRanges === true;
		this.#chunkSize = chunkSize;
		this.#chunks = new ExpiringLruCache({
			entryLifetimeMs: 0,
			maximumEntrySize: cacheSizeLimit,
			maximumTotalSize: cacheSizeLimit,
			minimumEntries: 1,
		});
	}

	/** A reader from this offset to the end of its chunk. `appendNextChunk` gives it more. */
	async openReader(offset: number, requester?: ChunkRequester): Promise<BigEndingArrayByteReader> {
		// With chunks of 65 536 bytes, offset 70 000 lies in the chunk from 65 536, and the first
		// 4464 bytes are skipped.
		const chunkStart = offset - (offset % this.#chunkSize);
		const reader = new BigEndingArrayByteReader();
		this.#nextOffsets.set(reader, chunkStart);
		await this.#append(reader, chunkStart, offset - chunkStart, requester);
		return reader;
	}

	/** Behind the last chunk the reader only learns that it has everything. */
	async appendNextChunk(reader: BigEndingArrayByteReader, requester?: ChunkRequester): Promise<void> {
		const offset = this.#nextOffsets.get(reader);
		if (offset === undefined) {
			throw new InternalError(
				"Invalid ByteReader instance. It was not created from ResourceByteReaderProvider!",
			);
		}
		await this.#append(reader, offset, 0, requester);
	}

	/** Takes the start of a chunk; null behind the end of the resource. */
	async fetchChunk(offset: number, signal?: AbortSignal): Promise<Uint8Array | null> {
		// Looked up again, as an earlier task may have brought the chunk while this one was
		// queued.
		const cached = this.#chunks.get(offset);
		if (cached) {
			return cached;
		}
		// A transfer that can't deliver this offset is given up; without ranges, `#readSequence`
		// then starts a new one from the beginning.
		if (this.#sequence && !this.#sequence.canRead(offset)) {
			this.#sequence.destroy();
			this.#sequence = null;
		}
		// The size is needed too: it limits the last range and shows which offsets lie behind the
		// end.
		if (this.#acceptsRanges && this.#size !== null) {
			return offset < this.#size ? this.#fetchRange(offset, this.#size) : null;
		}
		return this.#readSequence(offset, signal);
	}

	destroy(): void {
		if (this.#isDestroyed) {
			return;
		}
		// Set first, so that a fetch still under way finds it on its return and aborts its
		// response.
		this.#isDestroyed = true;
		this.#queue.destroy(new EngineError(LumestraErrorType.ABORTED));
		this.#chunks.clear();
		this.#sequence?.destroy();
		this.#rangeResponse?.abort();
	}

	async #append(
		reader: BigEndingArrayByteReader,
		chunkStart: number,
		skippedBytes: number,
		requester?: ChunkRequester,
	): Promise<void> {
		// A cached chunk is taken without queueing, even for a requester that has aborted.
		const chunk = this.#chunks.get(chunkStart) ?? (await this.#requestChunk(chunkStart, requester));
		const chunkEnd = chunkStart + this.#chunkSize;
		// With 100 000 bytes in chunks of 65 536, the second chunk is the last. If the size is
		// unknown, only a null chunk shows the end, which takes one more request.
		const isLast = !chunk || (this.#size !== null && chunkEnd >= this.#size);
		const bytes = chunk?.subarray(skippedBytes);
		// Nothing is left when the offset lies at or behind the end of a short last chunk.
		reader.pushData(bytes?.length ? bytes : null, isLast);
		// Moved on only after success, so a failed request can be repeated for the same chunk.
		this.#nextOffsets.set(reader, chunkEnd);
	}

	#requestChunk(offset: number, requester?: ChunkRequester): Promise<Uint8Array | null> {
		return this.#queue.scheduleTask(() => {
			// Checked when the task's turn comes, since the requester may abort while it is
			// queued.
			if (requester?.signal.aborted) {
				throw new EngineError(LumestraErrorType.ABORTED);
			}
			return this.fetchChunk(offset, requester?.signal);
		}, requester?.priority);
	}

	async #fetchRange(start: number, size: number): Promise<Uint8Array> {
		// `end` is exclusive: the second chunk of 100 000 bytes runs from 65 536 to 100 000.
		const range = { start, end: Math.min(start + this.#chunkSize, size) };
		const response = await this.#fetch({ range });
		this.#rangeResponse = response;
		try {
			const chunk = await response.asUint8Array();
			// `destroy` may have come while the body was loading, and the cache it cleared must
			// not be filled again.
			this.#checkUsable();
			// Counted as a full chunk, even if the last one is shorter.
			this.#chunks.set(start, chunk, this.#chunkSize);
			return chunk;
		} finally {
			this.#rangeResponse = null;
		}
	}

	async #readSequence(offset: number, signal?: AbortSignal): Promise<Uint8Array | null> {
		// Fetches only when no transfer is open, and without a range. The callback caches each
		// chunk it is handed under that chunk's own start.
		this.#sequence ??= new SequentialChunkReader(await this.#fetch(), this.#chunkSize, (start, chunk) => {
			this.#chunks.set(start, chunk, chunk.length);
		});
		return this.#sequence.readChunk(offset, signal);
	}

	async #fetch(options?: { range: { start: number; end: number } }): Promise<IResourceResponse> {
		const response = await this.#provider.fetch(this.#url, options);
		// A response that arrives after `destroy` is not yet in any field, so it has to be aborted
		// here.
		if (this.#isDestroyed) {
			response.abort();
			this.#checkUsable();
		}
		return response;
	}

	#checkUsable(): void {
		if (this.#isDestroyed) {
			throw new EngineError(LumestraErrorType.ABORTED);
		}
	}
}
