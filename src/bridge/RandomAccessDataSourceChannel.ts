import type { RandomAccessDataSource } from "../containers/zip/RandomAccessDataSource.ts";
import { AsyncTaskQueue } from "../core/tasks/AsyncTaskQueue.ts";
import { BridgeChannel } from "./BridgeChannel.ts";
import { BridgeUrls } from "./BridgeUrls.ts";
import { NativeSdkError } from "./bridgeErrors.ts";
import type { ChannelId } from "./envelopes.ts";
import { sendGetRequest } from "./http.ts";
import { readBytes } from "./payloadFields.ts";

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
	readonly #fetchDataTaskQueue = new AsyncTaskQueue(
		RandomAccessDataSourceChannel.FETCH_CONCURRENCY,
		(request: ChunkRequest) => this.#fetchData(request),
	);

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

	/** `end` is exclusive. */
	async sendFetchChunkRequest(sourceId: number, start: number, end: number): Promise<Uint8Array> {
		if (!this.#enableNativeDataSourceRequests) {
			return this.#fetchDataTaskQueue.scheduleDefaultTask({ end, sourceId, start });
		}
		const url = BridgeUrls.getRandomAccessDataSourceUrl(this.#useCustomProtocols, sourceId, start, end);
		try {
			return await (await sendGetRequest(url)).asUint8Array();
		} catch (failure) {
			throw fetchError(String(failure));
		}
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
		const bytes = await this.#channel.sendFetchChunkRequest(this.#sourceId, start, end);
		if (bytes.length !== end - start) {
			throw fetchError(`Expected ${end - start} bytes from ${start}. Got: ${bytes.length}`);
		}
		return bytes;
	}
}

function fetchError(message: string): NativeSdkError {
	return new NativeSdkError("DATA_SOURCE_FETCH_ERROR", message);
}
