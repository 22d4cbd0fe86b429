import { InternalError } from "../errors/InternalError.ts";
import { toBytes } from "../util/bytes.ts";

const blockSize = 64;
/** The last 8 bytes of the last block hold the message's length. */
const lengthPosition = 56;

/** What SHA-1 and SHA-256 share: cutting the message into blocks, and its padding. */
export abstract class ShaDigest {
	protected readonly state: Uint32Array;
	readonly #initialState: readonly number[];
	readonly #buffer = new Uint8Array(blockSize);
	#bufferedLength = 0;
	#messageLength = 0;
	#isFinalized = false;

	constructor(initialState: readonly number[]) {
		this.#initialState = initialState;
		this.state = Uint32Array.from(initialState);
	}

	/** Mixes the 64 bytes at the position into the state. */
	protected abstract compress(bytes: Uint8Array, position: number): void;

	/** Texts are taken as UTF-8. */
	append(value: string | ArrayBuffer | ArrayBufferView): void {
		if (this.#isFinalized) {
			throw new InternalError("Illegal Sha.append(). Already finalized.");
		}
		const bytes = toBytes(value);
		this.#messageLength += bytes.length;
		let position = 0;
		if (this.#bufferedLength) {
			position = Math.min(blockSize - this.#bufferedLength, bytes.length);
			this.#buffer.set(bytes.subarray(0, position), this.#bufferedLength);
			this.#bufferedLength += position;
			if (this.#bufferedLength < blockSize) {
				return;
			}
			this.compress(this.#buffer, 0);
		}
		for (; position + blockSize <= bytes.length; position += blockSize) {
			this.compress(bytes, position);
		}
		this.#buffer.set(bytes.subarray(position));
		this.#bufferedLength = bytes.length - position;
	}

	digestToHex(): string {
		return Array.from(this.digestToUint32Array(), (word) => word.toString(16).padStart(8, "0")).join("");
	}

	digestToUint8Array(): Uint8Array {
		const words = this.digestToUint32Array();
		const view = new DataView(new ArrayBuffer(words.byteLength));
		words.forEach((word, i) => {
			view.setUint32(i * 4, word);
		});
		return new Uint8Array(view.buffer);
	}

	digestToUint32Array(): Uint32Array {
		if (!this.#isFinalized) {
			this.#finalize();
			this.#isFinalized = true;
		}
		return this.state.slice();
	}

	/** For embedders. */
	reset(): void {
		this.state.set(this.#initialState);
		this.#bufferedLength = 0;
		this.#messageLength = 0;
		this.#isFinalized = false;
	}

	#finalize(): void {
		const buffer = this.#buffer;
		buffer[this.#bufferedLength] = 0x80;
		buffer.fill(0, this.#bufferedLength + 1);
		if (this.#bufferedLength >= lengthPosition) {
			this.compress(buffer, 0);
			buffer.fill(0);
		}
		const view = new DataView(buffer.buffer);
		// The length in bits needs more than the 32 bits that shifts work on.
		view.setUint32(lengthPosition, Math.floor(this.#messageLength / 2 ** 29));
		view.setUint32(lengthPosition + 4, (this.#messageLength * 8) % 2 ** 32);
		this.compress(buffer, 0);
	}
}

/** The block's sixteen big-endian words become the first of the message schedule. */
export function readBlock(schedule: Int32Array, bytes: Uint8Array, position: number): void {
	for (let i = 0, p = position; i < 16; i++, p += 4) {
		schedule[i] =
			((bytes[p] as number) << 24) |
			((bytes[p + 1] as number) << 16) |
			((bytes[p + 2] as number) << 8) |
			(bytes[p + 3] as number);
	}
}
