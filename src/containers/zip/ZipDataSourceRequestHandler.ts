/*
 * Answers the worker's requests for bytes that the page can reach. A FETCH_CHUNK request reads a
 * range of the source and gives back the bytes or, when the source answers with a stream, either
 * that stream or a number under which it is registered. READ requests then take a registered
 * stream piece by piece until `done`, and a CANCEL notification gives it up early.
 */
import { Logger } from "../../core/logging/Logger.ts";
import type { IPostMessageHandler } from "../messaging/PostMessageChannel.ts";
import { kindOf } from "./kindOf.ts";
import type { RandomAccessDataSource } from "./RandomAccessDataSource.ts";
import { StreamReaderRegistry } from "./StreamReaderRegistry.ts";
import { ZipResourceProviderError, ZipResourceProviderErrorType } from "./ZipResourceProviderError.ts";
import {
	type CancelNotification,
	type FetchChunkRequest,
	type PageRequest,
	type StreamOrId,
	ZipWorkerMessageType,
} from "./zipWorkerMessages.ts";

/** Reads the data source for the worker. */
export class ZipDataSourceRequestHandler implements IPostMessageHandler {
	/** Null until an archive is opened, and for archives that the worker holds itself. */
	source: RandomAccessDataSource | null;
	transferBuffers: boolean;
	/** Set once the platform has shown that it can. */
	canMoveStreams = false;
	readonly #readers = new StreamReaderRegistry();

	constructor(source: RandomAccessDataSource | null = null, transferBuffers = false) {
		this.source = source;
		this.transferBuffers = transferBuffers;
	}

	handleRequest(message: PageRequest): Promise<unknown> {
		switch (message.type) {
			case ZipWorkerMessageType.FETCH_CHUNK:
				return this.#fetchChunk(message);
			case ZipWorkerMessageType.READ:
				return this.#read(message.streamId);
			default:
				return Promise.reject("Unknown ZipWorkerMessage");
		}
	}

	handleNotification(message: CancelNotification): void {
		if (message.type === ZipWorkerMessageType.CANCEL) {
			this.#readers.cancel(message.streamId);
		}
	}

	/** Gives up the source's streams that the worker was still reading. */
	destroy(): void {
		this.#readers.cancelAll();
	}

	async #fetchChunk({ start, end }: FetchChunkRequest) {
		if (!this.source) {
			throw "RandomAccessDataSource not available";
		}
		// Kept as `unknown` because the source may break its interface; the kind is told at run
		// time.
		const chunk: unknown = await this.source.fetchChunk(start, end);
		const type = ZipWorkerMessageType.CHUNK;
		if (chunk instanceof ReadableStream) {
			// A moved stream is not registered, so neither CANCEL nor `destroy` reaches it from
			// here.
			const bufferOrStream: StreamOrId = this.canMoveStreams ? chunk : this.#readers.register(chunk);
			return { message: { bufferOrStream, type }, transfer: this.canMoveStreams ? [chunk] : [] };
		}
		if (chunk instanceof Uint8Array || chunk instanceof ArrayBuffer) {
			const { buffer, transfer } = this.#packBytes(chunk);
			return { message: { bufferOrStream: buffer, type }, transfer };
		}
		const error = new ZipResourceProviderError(
			ZipResourceProviderErrorType.INVALID_RANDOM_ACCESS_DATA_SOURCE_RESPONSE,
			`Unsupported data type. Got: ${kindOf(chunk)}`,
		);
		Logger.logError(error);
		throw error;
	}

	async #read(streamId: number) {
		const type = ZipWorkerMessageType.DATA;
		const piece = await this.#readers.read(streamId);
		// Null also stands for a number no longer in use, so a READ that arrives after its CANCEL
		// ends quietly. An empty piece is still an object and counts as data.
		if (!piece) {
			return { data: null, done: true, type };
		}
		const { buffer, transfer } = this.#packBytes(piece);
		return { message: { data: buffer, done: false, type }, transfer };
	}

	/** A view is copied, so that neither the rest of its buffer is sent nor the source loses it. */
	#packBytes(bytes: Uint8Array | ArrayBuffer): { buffer: ArrayBufferLike; transfer: object[] } {
		if (bytes instanceof Uint8Array && bytes.byteLength !== bytes.buffer.byteLength) {
			// The copy has no other owner and is moved whatever `transferBuffers` says: a view of
			// 100 bytes in a buffer of 1000 travels as 100.
			const { buffer } = bytes.slice();
			return { buffer, transfer: [buffer] };
		}
		const buffer = bytes instanceof Uint8Array ? bytes.buffer : bytes;
		// Moving detaches the buffer on this side, so without `transferBuffers` the list stays
		// empty and posting clones the bytes.
		return { buffer, transfer: this.transferBuffers ? [buffer] : [] };
	}
}
