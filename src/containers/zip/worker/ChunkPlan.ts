import type { IDataChunkDescriptor, ZipChunkOptions } from "../zipArchiveTypes.ts";

export interface ZipDataChunk {
	index: number;
	start: number;
	length: number;
}

/** Which chunks hold an entry, and where in the first one its local header begins. */
export interface ChunkPlacement {
	startChunkIndex: number;
	startOffsetInChunk: number;
	numChunks: number;
}

/**
 * Cuts an archive into the chunks in which its entries are read. Host apps prepare exactly these ranges, so
 * every reader of an archive has to plan with this function and the same options.
 */
export class ChunkPlan {
	readonly chunks: ZipDataChunk[] = [];
	readonly #options: ZipChunkOptions;
	readonly #requested: readonly IDataChunkDescriptor[];
	/** The single chunk that opening the archive took: what lies in it is at hand already. */
	readonly #opening: IDataChunkDescriptor | null;
	#isOpeningPlaced = false;
	/** Where the next entry may join in. */
	#current: ZipDataChunk | null = null;

	constructor(requested: readonly IDataChunkDescriptor[], options: ZipChunkOptions) {
		this.#options = options;
		this.#requested = requested;
		this.#opening = requested.length === 1 ? (requested[0] ?? null) : null;
	}

	/** To be called for the entries in the order of their offsets. */
	place(offset: number, size: number): ChunkPlacement {
		const opening = this.#opening;
		if (opening && offset >= opening.start) {
			if (!this.#isOpeningPlaced) {
				this.#isOpeningPlaced = true;
				this.#current = this.#append(opening.start, opening.end - opening.start);
			}
			return {
				startChunkIndex: this.chunks.length - 1,
				startOffsetInChunk: offset - opening.start,
				numChunks: 1,
			};
		}
		const { preferredChunkSize } = this.#options;
		const current = this.#current;
		if (current && current.length + size < preferredChunkSize) {
			const startOffsetInChunk = current.length;
			current.length += size;
			return { startChunkIndex: current.index, startOffsetInChunk, numChunks: 1 };
		}
		return this.#placeInNewChunks(offset, size);
	}

	/** Adds what opening the archive took, so that the list names every range that is ever read. */
	finish(): void {
		if (!this.#isOpeningPlaced) {
			for (const { start, end } of [...this.#requested].sort((a, b) => a.start - b.start)) {
				this.#append(start, end - start);
			}
		}
	}

	#placeInNewChunks(offset: number, size: number): ChunkPlacement {
		const { maxChunkSize, preferredChunkSize } = this.#options;
		const startChunkIndex = this.chunks.length;
		let last: ZipDataChunk | null = null;
		for (let placed = 0; placed < size; placed += maxChunkSize) {
			last = this.#append(offset + placed, Math.min(size - placed, maxChunkSize));
		}
		this.#current = last && last.length < preferredChunkSize ? last : null;
		return { startChunkIndex, startOffsetInChunk: 0, numChunks: this.chunks.length - startChunkIndex };
	}

	#append(start: number, length: number): ZipDataChunk {
		const chunk = { index: this.chunks.length, start, length };
		this.chunks.push(chunk);
		return chunk;
	}
}
