import { logFailureAsWarning } from "../../../core/logging/logFailure.ts";
import { ZipWorkerError, ZipWorkerErrorType } from "./ZipWorkerError.ts";

/**
 * The bytes of one chunk, for any number of readers. A chunk that arrives as a stream is read once: the pieces
 * stay here, and each reader walks over them by itself. (Splitting the stream for each reader would chain
 * the splits, and the last of many readers would wait for all of them.)
 */
export class ZipChunk {
	readonly #length: number;
	readonly #pieces: Uint8Array[] = [];
	#numberOfBytes = 0;
	#source: ReadableStreamDefaultReader<Uint8Array> | null = null;
	#nextPiece: Promise<void> | null = null;
	#numberOfReaders = 0;
	#onBroken: (() => void) | null = null;

	/** `length` is what was asked for; surplus bytes are ignored. */
	constructor(data: Uint8Array | ReadableStream<Uint8Array>, length: number) {
		this.#length = length;
		if (data instanceof Uint8Array) {
			this.#add(data);
		} else {
			this.#source = data.getReader();
		}
	}

	/** Keeps the chunk for later readers, until it is released. The action runs when its bytes fail to come. */
	keep(onBroken: () => void): void {
		this.#onBroken = onBroken;
	}

	/** Nobody else will ask for the chunk: what is being read is read to its end, and no further. */
	release(): void {
		this.#onBroken = null;
		this.#cancelUnlessUsed();
	}

	/** The length must be above 0. */
	createStream(offset: number, length: number): ReadableStream<Uint8Array> {
		let index = 0;
		let bytesToSkip = offset;
		let bytesWanted = length;
		let isReading = true;
		const stopReading = () => {
			if (isReading) {
				isReading = false;
				this.#numberOfReaders--;
				this.#cancelUnlessUsed();
			}
		};
		this.#numberOfReaders++;
		return new ReadableStream<Uint8Array>(
			{
				pull: async (controller) => {
					try {
						let piece = await this.#getPiece(index++);
						while (bytesToSkip >= piece.length) {
							bytesToSkip -= piece.length;
							piece = await this.#getPiece(index++);
						}
						const wanted = piece.subarray(bytesToSkip, bytesToSkip + bytesWanted);
						bytesToSkip = 0;
						bytesWanted -= wanted.length;
						if (isReading) {
							controller.enqueue(wanted);
						}
					} catch (error) {
						this.#onBroken?.();
						stopReading();
						throw error;
					}
					if (isReading && bytesWanted === 0) {
						controller.close();
						stopReading();
					}
				},
				cancel: stopReading,
			},
			{ highWaterMark: 0 },
		);
	}

	async #getPiece(index: number): Promise<Uint8Array> {
		while (index >= this.#pieces.length) {
			this.#nextPiece ??= this.#readPiece().finally(() => {
				this.#nextPiece = null;
			});
			await this.#nextPiece;
		}
		return this.#pieces[index] as Uint8Array;
	}

	async #readPiece(): Promise<void> {
		const result = await this.#source?.read();
		if (!result || result.done) {
			throw new ZipWorkerError(
				ZipWorkerErrorType.UNEXPECTED_END_OF_STREAM,
				"Stream returned by fetchChunk() ended too early.",
			);
		}
		this.#add(result.value);
		if (this.#numberOfBytes >= this.#length) {
			this.#cancel();
		}
	}

	#add(piece: Uint8Array): void {
		this.#pieces.push(piece);
		this.#numberOfBytes += piece.length;
	}

	#cancelUnlessUsed(): void {
		if (!this.#onBroken && this.#numberOfReaders === 0) {
			this.#cancel();
		}
	}

	#cancel(): void {
		const source = this.#source;
		this.#source = null;
		source?.cancel().catch((error) => logFailureAsWarning(error, "Failed to cancel the stream of a chunk"));
	}
}
