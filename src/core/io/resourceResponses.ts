import { LumestraErrorType } from "../errors/LumestraError.ts";
import { joinBytes, readAllBytes } from "../util/bytes.ts";
import { BomAwareTextDecoder } from "./BomAwareTextDecoder.ts";
import { IoError, IoErrorType } from "./IoError.ts";
import type { IResourceMetadata, IResourceResponse } from "./resource.ts";

/**
 * A body in memory. It can be read as often as one likes, until it is aborted or its stream has ended.
 * The array of a body in one chunk is handed out itself: copy it before transferring it to a worker.
 */
export class Uint8ArrayResourceResponse implements IResourceResponse {
	readonly #metadata: IResourceMetadata;
	#chunks: readonly Uint8Array[] | null;
	#stream: ReadableStream<Uint8Array> | null = null;

	constructor(metadata: IResourceMetadata, chunks: readonly Uint8Array[]) {
		this.#metadata = metadata;
		this.#chunks = chunks;
	}

	abort(): void {
		this.#chunks = null;
	}

	async asText(): Promise<string> {
		return BomAwareTextDecoder.getInstance().decode(await this.asUint8Array());
	}

	async asUint8Array(): Promise<Uint8Array> {
		if (!this.#chunks) {
			throw new IoError(LumestraErrorType.ABORTED);
		}
		return joinBytes(this.#chunks);
	}

	getMetadata(): IResourceMetadata {
		return this.#metadata;
	}

	getReadableStream(): ReadableStream<Uint8Array> {
		this.#stream ??= this.#createStream();
		return this.#stream;
	}

	#createStream(): ReadableStream<Uint8Array> {
		let nextIndex = 0;
		return new ReadableStream<Uint8Array>(
			{
				pull: (controller) => {
					if (!this.#chunks) {
						controller.error(new IoError(LumestraErrorType.ABORTED));
						return;
					}
					const chunk = this.#chunks[nextIndex++];
					if (chunk) {
						controller.enqueue(chunk);
					}
					if (nextIndex >= this.#chunks.length) {
						controller.close();
						this.#chunks = null;
					}
				},
				cancel: () => {
					this.#chunks = null;
				},
			},
			// Without this the stream pulls a chunk before anyone reads, and that may release the body.
			{ highWaterMark: 0 },
		);
	}
}

/** A body that arrives as a stream, and so can be read only once. */
export class ReadableStreamResourceResponse implements IResourceResponse {
	readonly #metadata: IResourceMetadata;
	readonly #stream: ReadableStream<Uint8Array>;
	readonly #abortAction: (() => void) | undefined;
	#isAborted = false;
	#isGivenAway = false;

	/** The abort action stops the transfer that feeds the stream. */
	constructor(metadata: IResourceMetadata, stream: ReadableStream<Uint8Array>, abortAction?: () => void) {
		this.#metadata = metadata;
		this.#stream = stream;
		this.#abortAction = abortAction;
	}

	abort(): void {
		if (!this.#isAborted) {
			this.#isAborted = true;
			this.#abortAction?.();
		}
	}

	async asText(): Promise<string> {
		return BomAwareTextDecoder.getInstance().decode(await this.asUint8Array());
	}

	async asUint8Array(): Promise<Uint8Array> {
		this.#checkReadable();
		this.#isGivenAway = true;
		const bytes = await readAllBytes(this.#stream);
		// A transfer that was stopped may end its stream early: that is no whole body.
		if (this.#isAborted) {
			throw new IoError(LumestraErrorType.ABORTED);
		}
		return bytes;
	}

	getMetadata(): IResourceMetadata {
		return this.#metadata;
	}

	getReadableStream(): ReadableStream<Uint8Array> {
		this.#isGivenAway = true;
		return this.#stream;
	}

	#checkReadable(): void {
		if (this.#isAborted) {
			throw new IoError(LumestraErrorType.ABORTED);
		}
		if (this.#stream.locked) {
			throw new IoError(IoErrorType.READABLE_STREAM_ALREADY_LOCKED, this.#metadata.url);
		}
		if (this.#isGivenAway) {
			throw new IoError(IoErrorType.RESOURCE_BODY_LOCKED, this.#metadata.url);
		}
	}
}

/** Stands for a resource that cannot be read: every attempt fails with its error. */
export class ErrorResourceResponse implements IResourceResponse {
	readonly #metadata: IResourceMetadata;
	readonly #error: unknown;
	#stream: ReadableStream<Uint8Array> | null = null;

	constructor(metadata: IResourceMetadata, error: unknown) {
		this.#metadata = metadata;
		this.#error = error;
	}

	abort(): void {}

	asText(): Promise<string> {
		return Promise.reject(this.#error);
	}

	asUint8Array(): Promise<Uint8Array> {
		return Promise.reject(this.#error);
	}

	getMetadata(): IResourceMetadata {
		return this.#metadata;
	}

	getReadableStream(): ReadableStream<Uint8Array> {
		this.#stream ??= new ReadableStream<Uint8Array>({
			start: (controller) => controller.error(this.#error),
		});
		return this.#stream;
	}
}
