/*
 * Serves reads inside the worker by asking the page over the channel. The answer holds the bytes,
 * a stream, or a number; a number is wrapped into a stream whose reads go through the same queue
 * as the chunk requests. The size is fixed at construction, so asking for it sends nothing.
 */
import { AsyncTaskQueue } from "../../../core/tasks/AsyncTaskQueue.ts";
import type { PostMessageChannel } from "../../messaging/PostMessageChannel.ts";
import type { RandomAccessDataSource } from "../RandomAccessDataSource.ts";
import { RemoteStream } from "../RemoteStream.ts";
import { readByNumber } from "../readByNumber.ts";
import { type ChunkResponse, type PageRequest, ZipWorkerMessageType } from "../zipWorkerMessages.ts";

const maxConcurrentRequests = 4;

/** The archive as the page reads it for the worker. */
export class ChannelRandomAccessDataSource implements RandomAccessDataSource {
	readonly #channel: PostMessageChannel;
	readonly #size: number;
	readonly #queue: AsyncTaskQueue<PageRequest>;

	constructor(channel: PostMessageChannel, size: number) {
		this.#channel = channel;
		this.#size = size;
		this.#queue = new AsyncTaskQueue(maxConcurrentRequests, (message) => channel.sendRequest(message));
	}

	getSize(): number {
		return this.#size;
	}

	async fetchChunk(start: number, end: number): Promise<ArrayBuffer | ReadableStream<Uint8Array>> {
		const request = { end, start, type: ZipWorkerMessageType.FETCH_CHUNK };
		const { bufferOrStream } = (await this.#queue.scheduleDefaultTask(request)) as ChunkResponse;
		if (typeof bufferOrStream !== "number") {
			return bufferOrStream;
		}
		return new RemoteStream(
			readByNumber(
				bufferOrStream,
				(message) => this.#queue.scheduleDefaultTask(message),
				(message) => this.#channel.sendNotification(message),
			),
		).stream;
	}
}
