/** Bytes that can be read in any order, such as a file that the host app keeps. */
export interface RandomAccessDataSource {
	getSize(): number;
	/** The bytes from `start` up to `end`, exclusive. A byte array may view part of a larger buffer. */
	fetchChunk(start: number, end: number): Promise<Uint8Array | ArrayBuffer | ReadableStream<Uint8Array>>;
}
