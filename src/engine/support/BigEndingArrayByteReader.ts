/*
 * Presents byte arrays added over time as one run of bytes with a movable place in it. Reads open
 * queued arrays as the current one runs out, and moving back returns opened arrays to the queue.
 * What is available is the rest of the current array plus the queued bytes, so both must change
 * together with the place.
 */
import { InternalError } from "../../core/errors/InternalError.ts";

/**
 * Reads bytes from arrays that arrive one after the other; numbers have their highest byte first.
 * Arrays already read are kept, so that the reader can move back. Ask `getBytesAvailable` before reading.
 */
export class BigEndingArrayByteReader {
	readonly #arrays: Uint8Array[] = [];
	/**
	 * Index of the array after the current one; 0 while the current one is still the empty
	 * placeholder.
	 */
	#nextArrayIndex = 0;
	#current: Uint8Array = new Uint8Array(0);
	#position = 0;
	#bytesQueued = 0;
	#bytesRead = 0;
	#final: boolean;

	constructor(initialArray: Uint8Array | null = null, final = false) {
		// False at first, so that `pushData` accepts an initial array that is also the last.
		this.#final = false;
		this.pushData(initialArray, final);
	}

	/** Position counted from the first byte ever added. */
	get numBytesRead(): number {
		return this.#bytesRead;
	}

	/**
	 * Keeps the array itself, so its bytes must not change later. Null with `final` ends the input
	 * without adding bytes.
	 */
	pushData(array: Uint8Array | null, final: boolean): void {
		if (array) {
			if (this.#final) {
				throw new InternalError("pushData called after final chunk was added.");
			}
			this.#arrays.push(array);
			this.#bytesQueued += array.length;
		}
		this.#final ||= final;
	}

	getBytesAvailable(): number {
		return this.#current.length - this.#position + this.#bytesQueued;
	}

	/** Whether the last bytes have been added, read or not. */
	isFinal(): boolean {
		return this.#final;
	}

	/** For embedders. */
	isAtEnd(): boolean {
		return this.#final && this.getBytesAvailable() === 0;
	}

	readUint8(): number {
		// A loop, because the next array may be empty.
		while (this.#position >= this.#current.length) {
			this.#openNextArray();
		}
		this.#bytesRead++;
		return this.#current[this.#position++] ?? 0;
	}

	readUint16(): number {
		const position = this.#position;
		const [high, low] = [this.#current[position], this.#current[position + 1]];
		// At the end of an array the two bytes may lie apart; `readUint8` crosses over, high byte
		// first.
		if (high === undefined || low === undefined) {
			return this.readUint8() * 0x100 + this.readUint8();
		}
		this.#position += 2;
		this.#bytesRead += 2;
		return high * 0x100 + low;
	}

	readUint24(): number {
		return this.readUint16() * 0x100 + this.readUint8();
	}

	readUint32(): number {
		// Multiplied, not shifted: a shift yields signed numbers, and FF FF FF FF would become -1
		// instead of 4294967295.
		return this.readUint16() * 0x10000 + this.readUint16();
	}

	/** A copy. */
	readBytes(count: number): Uint8Array {
		const bytes = new Uint8Array(count);
		let filled = 0;
		this.#advance(count, (part) => {
			bytes.set(part, filled);
			filled += part.length;
		});
		return bytes;
	}

	skip(count: number): void {
		this.#advance(count);
	}

	rewind(count: number): void {
		if (count > this.#bytesRead) {
			throw new InternalError("Cannot rewind() ByteReader pass numBytesRead");
		}
		let remaining = count;
		// With arrays of 4 and 3 bytes and 6 bytes read, `rewind(3)` gives back the 2 read from
		// the second array, queues its 3 bytes again and steps 1 back from the first one's end, to
		// position 3.
		while (remaining > this.#position) {
			remaining -= this.#position;
			this.#bytesQueued += this.#current.length;
			this.#nextArrayIndex--;
			this.#current = this.#arrays[this.#nextArrayIndex - 1] ?? this.#current;
			this.#position = this.#current.length;
		}
		this.#position -= remaining;
		this.#bytesRead -= count;
	}

	/** Skips forward or moves back to a position in terms of `numBytesRead`. */
	setPosition(position: number): void {
		if (position < this.#bytesRead) {
			this.rewind(this.#bytesRead - position);
		} else {
			this.skip(position - this.#bytesRead);
		}
	}

	/**
	 * Running out of input throws midway, with the bytes passed so far counted as read.
	 */
	#advance(count: number, visit?: (part: Uint8Array) => void): void {
		let remaining = count;
		while (remaining > 0) {
			if (this.#position >= this.#current.length) {
				this.#openNextArray();
			}
			const end = Math.min(this.#position + remaining, this.#current.length);
			visit?.(this.#current.subarray(this.#position, end));
			remaining -= end - this.#position;
			this.#bytesRead += end - this.#position;
			this.#position = end;
		}
	}

	#openNextArray(): void {
		const next = this.#arrays[this.#nextArrayIndex];
		if (!next) {
			throw new InternalError("BigEndingArrayByteReader: no input arrays available!");
		}
		this.#nextArrayIndex++;
		this.#bytesQueued -= next.length;
		this.#current = next;
		this.#position = 0;
	}
}
