import type { RandomAccessDataSource } from "../../containers/zip/RandomAccessDataSource.ts";
import { Logger } from "../../core/logging/Logger.ts";
import { readAllBytes, toBytes } from "../../core/util/bytes.ts";
import { PdfPublicationError, PdfPublicationErrorType } from "../PdfPublicationError.ts";

const firstPauseMs = 1000;
const longestPauseMs = 30_000;

/**
 * Brings the library the bytes it asks for. It has no way to hear of a failure and never asks twice, so a chunk
 * that fails ends the opening of the file, and is fetched again later once the file is open.
 */
export class PdfRangeReader {
	/** Fails with the first chunk that fails while the file is opened, and never fulfils. */
	readonly failure: Promise<never>;
	readonly #source: RandomAccessDataSource;
	readonly #timers = new Set<ReturnType<typeof setTimeout>>();
	#reportFailure: (error: unknown) => void = () => {};
	#isOpen = false;
	#destroyed = false;

	constructor(source: RandomAccessDataSource) {
		this.#source = source;
		this.failure = new Promise((_, reject) => {
			this.#reportFailure = reject;
		});
		// Nobody waits for it any more once the file is open.
		this.failure.catch(() => {});
	}

	/** From now on failed chunks are fetched again. */
	markOpen(): void {
		this.#isOpen = true;
	}

	destroy(): void {
		this.#destroyed = true;
		this.#timers.forEach(clearTimeout);
		this.#timers.clear();
	}

	async request(
		start: number,
		end: number,
		deliver: (bytes: Uint8Array) => void,
		pauseMs = firstPauseMs,
	): Promise<void> {
		try {
			const bytes = await this.#fetch(start, end);
			if (!this.#destroyed) {
				deliver(bytes);
			}
		} catch (error) {
			if (this.#destroyed) {
				return;
			}
			if (!this.#isOpen) {
				this.#reportFailure(error);
				return;
			}
			Logger.logWarning(`PDF bytes ${start}-${end} failed, trying again:`, error);
			const timer = setTimeout(() => {
				this.#timers.delete(timer);
				void this.request(start, end, deliver, Math.min(pauseMs * 2, longestPauseMs));
			}, pauseMs);
			this.#timers.add(timer);
		}
	}

	async #fetch(start: number, end: number): Promise<Uint8Array> {
		const chunk = await this.#source.fetchChunk(start, end);
		const bytes = chunk instanceof ReadableStream ? await readAllBytes(chunk) : toBytes(chunk);
		if (bytes.length !== end - start) {
			throw new PdfPublicationError(
				PdfPublicationErrorType.DATA_SOURCE_ERROR,
				`Expected ${end - start} bytes at ${start}, got ${bytes.length}`,
			);
		}
		// A copy: the library takes the buffer away, and the source may still need it.
		return bytes.slice();
	}
}
