import type { IResourceProvider } from "../core/io/resource.ts";
import { Base64 } from "../core/util/Base64.ts";
import { NativeSdkError } from "./bridgeErrors.ts";

type StreamReader = ReadableStreamDefaultReader<Uint8Array>;

interface ResourcePiece {
	base64: string | null;
	done: boolean;
}

/** Hands resources of a book to the host, a piece at each request. */
export class ResourceStreams {
	readonly #readers = new Map<number, StreamReader>();
	#lastStreamId = 0;

	/** The delta makes the reported size wrong, for tests of host apps. */
	async start(
		provider: Pick<IResourceProvider, "fetch">,
		url: string,
		sizeDelta: unknown,
	): Promise<ResourcePiece & { size: number | null; streamId: number }> {
		const streamId = ++this.#lastStreamId;
		const response = await provider.fetch(url);
		const { size } = response.getMetadata();
		const reportedSize = isNumber(size) && isNumber(sizeDelta) ? size + sizeDelta : size;
		const reader = response.getReadableStream().getReader();
		this.#readers.set(streamId, reader);
		return { ...(await this.#read(streamId, reader)), size: reportedSize || null, streamId };
	}

	async next(streamId: number): Promise<ResourcePiece> {
		const reader = this.#readers.get(streamId);
		if (!reader) {
			throw new NativeSdkError("INVALID_RESOURCE_STREAM_ID", String(streamId));
		}
		const piece = await this.#read(streamId, reader);
		if (piece.done) {
			this.#readers.delete(streamId);
		}
		return piece;
	}

	async #read(streamId: number, reader: StreamReader): Promise<ResourcePiece> {
		try {
			const { done, value } = await reader.read();
			return { base64: value ? Base64.encode(value) : null, done };
		} catch (error) {
			this.#readers.delete(streamId);
			throw error;
		}
	}
}

function isNumber(value: unknown): value is number {
	return typeof value === "number" && !Number.isNaN(value);
}
