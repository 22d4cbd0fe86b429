import type { IDataChunkDescriptor, IZipEntry, ZipChunkOptions } from "./zipArchiveTypes.ts";

/** What page and ZIP worker say to each other. Both sides can ask for chunks of streams. */
export const ZipWorkerMessageType = {
	OPEN: 1,
	OPENED: 2,
	OPEN_STREAM: 3,
	STREAM: 4,
	READ: 5,
	DATA: 6,
	CANCEL: 7,
	FETCH_CHUNK: 8,
	CHUNK: 9,
	PROBE: 10,
} as const;

/** The archive comes as one of its bytes, a blob, or the size of a data source that the page reads. */
export interface OpenRequest extends ZipChunkOptions {
	type: 1;
	arrayBuffer?: ArrayBuffer;
	blob?: Blob;
	/** Reads the blob into memory first. */
	convertBlob?: boolean;
	dataSourceSize?: number;
}

export interface OpenedResponse {
	type: 2;
	sha1Signature: string;
	zipEntries: IZipEntry[];
	chunkDescriptors: IDataChunkDescriptor[];
}

export interface OpenStreamRequest {
	type: 3;
	path: string;
	range: { end: number; start: number } | null;
	/** So many bytes from the beginning are enough. */
	longestStart?: number | undefined;
}

/** A stream is moved to the other side, or read by its number where the platform cannot move streams. */
export type StreamOrId = ReadableStream<Uint8Array> | number;

export interface StreamResponse {
	type: 4;
	streamOrId: StreamOrId;
}

export interface ReadRequest {
	type: 5;
	streamId: number;
}

export interface DataResponse {
	type: 6;
	data: ArrayBuffer | null;
	done: boolean;
}

export interface CancelNotification {
	type: 7;
	streamId: number;
}

export interface FetchChunkRequest {
	type: 8;
	start: number;
	end: number;
}

export interface ChunkResponse {
	type: 9;
	bufferOrStream: ArrayBuffer | StreamOrId;
}

/** Finds out whether streams can be moved. */
export interface ProbeRequest {
	type: 10;
	stream: ReadableStream<Uint8Array>;
}

export interface ProbeResponse {
	type: 10;
	ok: boolean;
}

export type WorkerRequest = OpenRequest | OpenStreamRequest | ReadRequest | ProbeRequest;
export type PageRequest = FetchChunkRequest | ReadRequest;

/** The byte that a probe's stream delivers. */
export const probeByte = 3;
