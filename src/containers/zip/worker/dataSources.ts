/*
 * Two data sources for archives that are already at hand: one gives views into a buffer in memory,
 * the other reads slices of a blob when they are asked for.
 */
import type { RandomAccessDataSource } from "../RandomAccessDataSource.ts";

export class MemoryDataSource implements RandomAccessDataSource {
	readonly #buffer: ArrayBuffer;

	constructor(buffer: ArrayBuffer) {
		this.#buffer = buffer;
	}

	getSize(): number {
		return this.#buffer.byteLength;
	}

	/** A view would do: everything that leaves the worker is copied on the way. */
	async fetchChunk(start: number, end: number): Promise<Uint8Array> {
		return new Uint8Array(this.#buffer, start, end - start);
	}
}

export class BlobDataSource implements RandomAccessDataSource {
	readonly #blob: Blob;

	constructor(blob: Blob) {
		this.#blob = blob;
	}

	getSize(): number {
		return this.#blob.size;
	}

	/**
	 * Only the slice is loaded, not the whole blob.
	 */
	fetchChunk(start: number, end: number): Promise<ArrayBuffer> {
		return this.#blob.slice(start, end).arrayBuffer();
	}
}
