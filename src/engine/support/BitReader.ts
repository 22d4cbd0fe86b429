/** Enough for the longest read, and few enough that another byte fits into the buffer's 31 bits. */
const filledBits = 24;

/**
 * Reads bits, the highest first, from bytes that arrive in pieces. Ask `getBitsAvailable` before reading.
 * For embedders of the engine: the reader page doesn't use it.
 */
export class BitReader {
	#arrays: Uint8Array[] = [];
	#position = 0;
	#bytesPending = 0;
	#buffer = 0;
	#bufferedBits = 0;

	push(bytes: Uint8Array): void {
		if (bytes.length > 0) {
			this.#arrays.push(bytes);
			this.#bytesPending += bytes.length;
		}
	}

	getBitsAvailable(): number {
		return this.#bytesPending * 8 + this.#bufferedBits;
	}

	/** At most 24. */
	readBits(count: number): number {
		while (this.#bufferedBits < filledBits && this.#bytesPending > 0) {
			this.#bufferByte();
		}
		return this.#take(count);
	}

	/** At most 8; touches no more bytes than it needs. */
	readFewBits(count: number): number {
		if (this.#bufferedBits < 8 && this.#bytesPending > 0) {
			this.#bufferByte();
		}
		return this.#take(count);
	}

	#take(count: number): number {
		this.#bufferedBits -= count;
		const bits = this.#buffer >>> this.#bufferedBits;
		this.#buffer &= (1 << this.#bufferedBits) - 1;
		return bits;
	}

	#bufferByte(): void {
		const byte = this.#arrays[0]?.[this.#position++] ?? 0;
		this.#buffer = (this.#buffer << 8) | byte;
		this.#bufferedBits += 8;
		this.#bytesPending--;
		if (this.#position === this.#arrays[0]?.length) {
			this.#arrays.shift();
			this.#position = 0;
		}
	}
}
