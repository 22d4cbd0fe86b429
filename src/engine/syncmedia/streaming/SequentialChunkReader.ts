import { LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import type { IResourceResponse } from "../../../core/io/resource.ts";
import { EngineError } from "../../EngineError.ts";
import { cancelReader } from "./cancelReader.ts";

/** Reads a resource from its start to its end, in chunks, for sources that can't begin in the middle. */
export class SequentialChunkReader {
	readonly #response: IResourceResponse;
	readonly #reader: ReadableStreamDefaultReader<Uint8Array>;
	readonly #chunkSize: number;
	readonly #onChunk: (offset: number, chunk: Uint8Array) => void;
	#chunk: Uint8Array;
	#fill = 0;
	/** Start of the chunk being filled; at the end, the size of the resource. */
	#nextOffset = 0;
	#isEnded = false;
	#isDestroyed = false;

	constructor(
		response: IResourceResponse,
		chunkSize: number,
		onChunk: (offset: number, chunk: Uint8Array) => void,
	) {
		this.#response = response;
		this.#reader = response.getReadableStream().getReader();
		this.#chunkSize = chunkSize;
		this.#onChunk = onChunk;
		this.#chunk = new Uint8Array(chunkSize);
	}

	/** False when the offset was passed, or after a failure. */
	canRead(offset: number): boolean {
		return !this.#isDestroyed && this.#nextOffset <= offset;
	}

	/** Null when the resource ends before the offset. An aborted signal leaves the rest for later. */
	async readChunk(offset: number, signal?: AbortSignal): Promise<Uint8Array | null> {
		let found: Uint8Array | null = null;
		while (!this.#isEnded && this.#nextOffset <= offset) {
			if (signal?.aborted) {
				throw new EngineError(LumestraErrorType.ABORTED);
			}
			const bytes = await this.#read();
			const chunks = bytes ? this.#add(bytes) : this.#takeRest();
			for (const [start, chunk] of chunks) {
				this.#onChunk(start, chunk);
				found = start === offset ? chunk : found;
			}
		}
		return found;
	}

	destroy(): void {
		if (!this.#isDestroyed) {
			this.#isDestroyed = true;
			if (!this.#isEnded) {
				cancelReader(this.#reader);
				this.#response.abort();
			}
		}
	}

	/** Null at the end. */
	async #read(): Promise<Uint8Array | null> {
		try {
			const { done, value } = await this.#reader.read();
			// A cancelled stream ends like a complete one.
			if (this.#isDestroyed) {
				throw new EngineError(LumestraErrorType.ABORTED);
			}
			this.#isEnded = done;
			return value ?? null;
		} catch (error) {
			this.#isDestroyed = true;
			throw error;
		}
	}

	/** Answers the chunks that became full. */
	#add(bytes: Uint8Array): [number, Uint8Array][] {
		const full: [number, Uint8Array][] = [];
		for (let position = 0; position < bytes.length; ) {
			const part = bytes.subarray(position, position + this.#chunkSize - this.#fill);
			this.#chunk.set(part, this.#fill);
			this.#fill += part.length;
			position += part.length;
			if (this.#fill === this.#chunkSize) {
				full.push([this.#nextOffset, this.#chunk]);
				this.#nextOffset += this.#chunkSize;
				this.#chunk = new Uint8Array(this.#chunkSize);
				this.#fill = 0;
			}
		}
		return full;
	}

	#takeRest(): [number, Uint8Array][] {
		const start = this.#nextOffset;
		this.#nextOffset += this.#fill;
		return this.#fill > 0 ? [[start, this.#chunk.slice(0, this.#fill)]] : [];
	}
}
