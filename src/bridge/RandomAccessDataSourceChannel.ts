import type { RandomAccessDataSource } from "../containers/zip/RandomAccessDataSource.ts";
import { AsyncTaskQueue } from "../core/tasks/AsyncTaskQueue.ts";
import { BridgeChannel } from "./BridgeChannel.ts";
import { BridgeUrls } from "./BridgeUrls.ts";
import { NativeSdkError } from "./bridgeErrors.ts";
import type { ChannelId } from "./envelopes.ts";
import { sendGetRequest } from "./http.ts";
import { readBytes } from "./payloadFields.ts";
import { unlessAborted } from "./unlessAborted.ts";

interface ChunkRequest {
	sourceId: number;
	start: number;
	end: number;
}

/** Fetches the bytes of books from the host, over the bridge or at intercepted URLs. */
export class RandomAccessDataSourceChannel extends BridgeChannel {
	static readonly FETCH_CONCURRENCY = 2;

	readonly #enableNativeDataSourceRequests: boolean;
	readonly #useCustomProtocols: boolean;
	/** All books share it. */
	readonly #fetchDataTaskQueue = new AsyncTaskQueue(RandomAccessDataSourceChannel.FETCH_CONCURRENCY);

	constructor(enableNativeDataSourceRequests: boolean, useCustomProtocols: boolean) {
		super();
		this.#enableNativeDataSourceRequests = enableNativeDataSourceRequests;
		this.#useCustomProtocols = useCustomProtocols;
	}

	getChannelId(): ChannelId {
		return "RANDOM_ACCESS_DATA_SOURCE";
	}

	create(sourceId: number, size: number): NativeRandomAccessDataSource {
		return new NativeRandomAccessDataSource(sourceId, this, size);
	}

	/** `end` is exclusive. The signal tells that nobody wants the bytes any more. */
	sendFetchChunkRequest(
		sourceId: number,
		start: number,
		end: number,
		signal = new AbortController().signal,
	): Promise<Uint8Array> {
		if (this.#enableNativeDataSourceRequests) {
			const url = BridgeUrls.getRandomAccessDataSourceUrl(this.#useCustomProtocols, sourceId, start, end);
			return unlessAborted(signal, () => fetchUrl(url, signal));
		}
		return this.#fetchDataTaskQueue.scheduleTask(() =>
			unlessAborted(signal, () => this.#fetchData({ end, sourceId, start })),
		);
	}

	async #fetchData(request: ChunkRequest): Promise<Uint8Array> {
		return readBytes(await this.sendRequest({ type: "IRandomAccessDataSourceFetchRequest", ...request }));
	}
}

/** A book that the host keeps, read in pieces. */
export class NativeRandomAccessDataSource implements RandomAccessDataSource {
	readonly #sourceId: number;
	readonly #channel: Pick<RandomAccessDataSourceChannel, "sendFetchChunkRequest">;
	readonly #size: number;
	readonly #closing = new AbortController();

	constructor(
		sourceId: number,
		channel: Pick<RandomAccessDataSourceChannel, "sendFetchChunkRequest">,
		size: number,
	) {
		this.#sourceId = sourceId;
		this.#channel = channel;
		this.#size = size;
	}

	getSize(): number {
		return this.#size;
	}

	/** Fails on a chunk of another length: readers would take it for a damaged book, or wait for the rest. */
	async fetchChunk(start: number, end: number): Promise<Uint8Array> {
		const { signal } = this.#closing;
		const bytes = await this.#channel.sendFetchChunkRequest(this.#sourceId, start, end, signal);
		if (bytes.length !== end - start) {
			throw fetchError(`Expected ${end - start} bytes from ${start}. Got: ${bytes.length}`);
		}
		return bytes;
	}

	/** Its requests fail at once and make room for those of other books, even when the host never answers them. */
	destroy(): void {
		this.#closing.abort();
	}
}

async function fetchUrl(url: string, signal: AbortSignal): Promise<Uint8Array> {
	try {
		return await (await sendGetRequest(url, { signal })).asUint8Array();
	} catch (failure) {
		throw fetchError(String(failure));
	}
}

function fetchError(message: string): NativeSdkError {
	return new NativeSdkError("DATA_SOURCE_FETCH_ERROR", message);
}
