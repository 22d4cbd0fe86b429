/*
 * Keeps an archive in memory for tests and logs each range asked of it, while a response function
 * decides in which form, or with which fault, the bytes come back. The two helpers below serve
 * bytes in pieces and collect a stream's pieces again.
 */
import type { RandomAccessDataSource } from "../../../src/containers/zip/RandomAccessDataSource.ts";

type Respond = (bytes: Uint8Array) => Uint8Array | ArrayBuffer | ReadableStream<Uint8Array>;

/** An archive in memory, as a host app would serve it. It notes every range it is asked for. */
export class RecordingSource implements RandomAccessDataSource {
	readonly ranges: string[] = [];
	readonly #bytes: Uint8Array;
	readonly #respond: Respond;

	constructor(bytes: Uint8Array, respond: Respond = (chunk) => chunk) {
		this.#bytes = bytes;
		this.#respond = respond;
	}

	getSize(): number {
		return this.#bytes.length;
	}

	async fetchChunk(start: number, end: number) {
		// Noted before the answer is made, so that requests with a faulty answer count too.
		this.ranges.push(`${start}-${end}`);
		// A range past the end gives fewer bytes, not an error.
		return this.#respond(this.#bytes.slice(start, end));
	}
}

/** The bytes as a stream of pieces. */
export function streamInPieces(bytes: Uint8Array, pieceLength: number): ReadableStream<Uint8Array> {
	let position = 0;
	return new ReadableStream<Uint8Array>({
		pull(controller) {
			controller.enqueue(bytes.slice(position, position + pieceLength));
			position += pieceLength;
			// Closes together with the last piece, which may be shorter than the others.
			if (position >= bytes.length) {
				controller.close();
			}
		},
	});
}

export async function readAll(stream: ReadableStream<Uint8Array>): Promise<Uint8Array[]> {
	const pieces: Uint8Array[] = [];
	const reader = stream.getReader();
	for (let result = await reader.read(); !result.done; result = await reader.read()) {
		pieces.push(result.value);
	}
	return pieces;
}
