import type { IResourceProvider } from "../core/io/resource.ts";
import { Base64 } from "../core/util/Base64.ts";
import { NativeSdkError } from "./bridgeErrors.ts";

type StreamReader = ReadableStreamDefaultReader<Uint8Array>;

interface ResourcePiece {
	base64: string | null;
	done: boolean;
}

/** Hands resources of books to the host, a piece at each request. */
export class ResourceStreams {
	readonly #streams = new Map<number, { publicationId: number; reader: StreamReader }>();
	#lastStreamId = 0;

	/** The delta makes the reported size wrong, for tests of host apps. */
	async start(
		publicationId: number,
		provider: Pick<IResourceProvider, "fetch">,
		url: string,
		sizeDelta: unknown,
	): Promise<ResourcePiece & { size: number | null; streamId: number }> {
		const streamId = ++this.#lastStreamId;
		const response = await provider.fetch(url);
		const { size } = response.getMetadata();
		const reportedSize = isNumber(size) && isNumber(sizeDelta) ? size + sizeDelta : size;
		const reader = response.getReadableStream().getReader();
		this.#streams.set(streamId, { publicationId, reader });
		return { ...(await this.#read(streamId, reader)), size: reportedSize || null, streamId };
	}

	/** A stream is forgotten when this tells its end. Of an empty resource the start told it, and hosts may still ask. */
	async next(streamId: number): Promise<ResourcePiece> {
		const stream = this.#streams.get(streamId);
		if (!stream) {
			throw new NativeSdkError("INVALID_RESOURCE_STREAM_ID", String(streamId));
		}
		const piece = await this.#read(streamId, stream.reader);
		if (piece.done) {
			this.#streams.delete(streamId);
		}
		return piece;
	}

	/** What is being read fails with the book's bytes. */
	handlePublicationUnloaded(publicationId: number): void {
		for (const [streamId, stream] of this.#streams) {
			if (stream.publicationId === publicationId) {
				this.#streams.delete(streamId);
			}
		}
	}

	async #read(streamId: number, reader: StreamReader): Promise<ResourcePiece> {
		try {
			const { done, value } = await reader.read();
			return { base64: value ? Base64.encode(value) : null, done };
		} catch (error) {
			this.#streams.delete(streamId);
			throw error;
		}
	}
}

function isNumber(value: unknown): value is number {
	return typeof value === "number" && !Number.isNaN(value);
}
