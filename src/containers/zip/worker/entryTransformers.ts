import { InflateError, Inflater } from "./Inflater.ts";
import { ZipWorkerError, ZipWorkerErrorType } from "./ZipWorkerError.ts";

/** Turns the data of an entry, as the archive holds it, into its content. */
export interface EntryTransformer {
	/** The most that one call should be given: it bounds what a call can emit. */
	readonly maxInputLength: number;
	/** Each emitted array has a buffer of its own, which can be moved away. */
	transform(bytes: Uint8Array, isFinal: boolean, emit: (bytes: Uint8Array) => void): void;
	/** The archive holds less data than it said. Fails unless the content is complete all the same. */
	endEarly(emit: (bytes: Uint8Array) => void): void;
}

export class StoredTransformer implements EntryTransformer {
	readonly maxInputLength = Number.POSITIVE_INFINITY;

	transform(bytes: Uint8Array, _isFinal: boolean, emit: (bytes: Uint8Array) => void): void {
		emit(bytes.slice());
	}

	endEarly(): void {
		throw new ZipWorkerError(ZipWorkerErrorType.UNEXPECTED_END_OF_STREAM);
	}
}

export class InflateTransformer implements EntryTransformer {
	/** Data can grow a thousandfold. */
	readonly maxInputLength = 16384;
	readonly #path: string;
	readonly #expectedLength: number;
	#length = 0;
	#inflater: Inflater | null;
	#emit: (bytes: Uint8Array) => void = () => {};
	#error: InflateError | null = null;

	constructor(path: string, expectedLength: number) {
		this.#path = path;
		this.#expectedLength = expectedLength;
		this.#inflater = new Inflater(
			(bytes) => {
				this.#length += bytes.length;
				this.#emit(bytes);
			},
			(error) => {
				this.#error = error;
			},
		);
	}

	transform(bytes: Uint8Array, isFinal: boolean, emit: (bytes: Uint8Array) => void): void {
		const inflater = this.#inflate(bytes, isFinal, emit);
		// Some writers leave a byte behind the data. Behind data that ends too early it is a sign of damage.
		if (isFinal && inflater.hasInputLeft() && this.#length !== this.#expectedLength) {
			throw this.#createCodeError(InflateError.INPUT_LEFT);
		}
	}

	/** What follows the data may then be another part of the archive. */
	endEarly(emit: (bytes: Uint8Array) => void): void {
		this.#inflate(new Uint8Array(0), true, emit);
	}

	#inflate(bytes: Uint8Array, isFinal: boolean, emit: (bytes: Uint8Array) => void): Inflater {
		const inflater = this.#inflater;
		if (!inflater) {
			throw this.#createError(`Inflate error: Final chunk already pushed: ${this.#path}`);
		}
		this.#emit = emit;
		inflater.push(bytes, isFinal);
		if (isFinal) {
			this.#inflater = null;
		}
		if (this.#error !== null) {
			throw this.#createCodeError(this.#error);
		}
		return inflater;
	}

	#createCodeError(code: InflateError): ZipWorkerError {
		return this.#createError(`Inflate error code: ${code}, file: ${this.#path}`);
	}

	#createError(message: string): ZipWorkerError {
		return new ZipWorkerError(ZipWorkerErrorType.INFLATE_ERROR, message);
	}
}
