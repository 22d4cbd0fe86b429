import { logFailureAsWarning } from "../../core/logging/logFailure.ts";

/** The streams of this side that the other side reads by number. */
export class StreamReaderRegistry {
	readonly #readers = new Map<number, ReadableStreamDefaultReader<Uint8Array>>();
	#lastId = 0;

	register(stream: ReadableStream<Uint8Array>): number {
		this.#lastId++;
		this.#readers.set(this.#lastId, stream.getReader());
		return this.#lastId;
	}

	/** Null at the end of the stream, and for numbers that are not or no longer in use. */
	async read(streamId: number): Promise<Uint8Array | null> {
		try {
			const result = await this.#readers.get(streamId)?.read();
			if (result && !result.done) {
				return result.value;
			}
		} catch (error) {
			this.#readers.delete(streamId);
			throw error;
		}
		this.#readers.delete(streamId);
		return null;
	}

	cancel(streamId: number): void {
		const reader = this.#readers.get(streamId);
		this.#readers.delete(streamId);
		reader?.cancel().catch((error) => logFailureAsWarning(error, "Failed to cancel a stream"));
	}

	cancelAll(): void {
		for (const streamId of this.#readers.keys()) {
			this.cancel(streamId);
		}
	}
}
