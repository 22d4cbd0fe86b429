/*
 * Stands in for a huge ZIP without holding its bytes. The constructor builds a small archive and
 * cuts it at its directory; reads then join the two parts around a run of zeros and count what was
 * asked for.
 */
import type { RandomAccessDataSource } from "../src/containers/zip/RandomAccessDataSource.ts";
import { buildZip, type ZipFixtureEntry } from "../test/containers/zip/buildZip.ts";

/** An archive whose last entry, "film.mp4", is as long as one likes: its zeros are only made when asked for. */
export class SparseArchive implements RandomAccessDataSource {
	calls = 0;
	bytesRead = 0;
	readonly #head: Uint8Array;
	readonly #tail: Uint8Array;
	readonly #filmLength: number;

	constructor(files: ZipFixtureEntry[], filmLength: number) {
		const film = { path: "film.mp4", directory: { compressedSize: filmLength, size: filmLength } };
		const archive = buildZip([...files, film]);
		const view = new DataView(archive.buffer);
		// The directory's start is a four-byte field six bytes before the end, as no comment
		// follows. It must move by the film's length, and the sum must stay below 2^32.
		const offsetField = archive.length - 6;
		const directoryStart = view.getUint32(offsetField, true);
		view.setUint32(offsetField, directoryStart + filmLength, true);
		this.#head = archive.subarray(0, directoryStart);
		this.#tail = archive.subarray(directoryStart);
		this.#filmLength = filmLength;
	}

	getSize(): number {
		return this.#head.length + this.#filmLength + this.#tail.length;
	}

	async fetchChunk(start: number, end: number): Promise<Uint8Array> {
		this.calls++;
		this.bytesRead += end - start;
		const chunk = new Uint8Array(end - start);
		chunk.set(this.#head.subarray(start, end));
		const tailStart = this.#head.length + this.#filmLength;
		// With a head of 100, a film of 1000 and a read from 1090 to 1120, the tail starts at
		// 1100, so its first 20 bytes land at index 10.
		if (end > tailStart) {
			const skipped = Math.max(start - tailStart, 0);
			chunk.set(this.#tail.subarray(skipped, end - tailStart), Math.max(tailStart - start, 0));
		}
		return chunk;
	}
}
