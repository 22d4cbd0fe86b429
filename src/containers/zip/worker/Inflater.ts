import { HuffmanTable, noSymbol } from "./HuffmanTable.ts";
import {
	codeLengthOrder,
	distanceBases,
	distanceExtraBits,
	getFixedTables,
	lengthBases,
	lengthExtraBits,
} from "./inflateTables.ts";

export const InflateError = {
	INVALID_SYMBOL: 1,
	INPUT_ENDED: 2,
	INVALID_DISTANCE: 3,
	INVALID_BLOCK_TYPE: 4,
	INVALID_CODE_LENGTH: 5,
	INVALID_STORED_LENGTH: 6,
	INVALID_LENGTH: 7,
	/** Left to whoever knows that all the input belongs to the data. */
	INPUT_LEFT: 8,
} as const;
export type InflateError = (typeof InflateError)[keyof typeof InflateError];

type State = "blockStart" | "storedHeader" | "storedBytes" | "codeLengths" | "symbols" | "finished";

const windowSize = 65536;
const windowMask = windowSize - 1;
const endOfBlock = 256;
/** One symbol takes at most 48 bits, with its distance; looking ahead takes in some more. */
const maxSymbolBytes = 8;
/** No header of a block with its own codes is longer. */
const maxCodeLengthsBytes = 300;
/** Zeros behind the last input, so that nothing has to test for its end before it looks ahead. */
const padding = 8;

/** Decodes DEFLATE data that arrives in pieces. Corrupt data ends in an error code, never in an exception. */
export class Inflater {
	readonly #onOutput: (bytes: Uint8Array) => void;
	readonly #onError: (error: InflateError) => void;
	#state: State = "blockStart";
	#isLastBlock = false;
	#storedLength = 0;
	#literals: HuffmanTable = getFixedTables().literals;
	#distances: HuffmanTable = getFixedTables().distances;

	#input: Uint8Array = new Uint8Array(0);
	#inputBits = 0;
	#isFinal = false;
	#isInputLeft = false;
	/** Position in the input, in bits. */
	#position = 0;

	/** The last bytes of the output, as a ring. */
	readonly #window = new Uint8Array(windowSize);
	#fill = 0;
	/** Before, distances that lead behind the start of the window lead to nothing. */
	#isWindowFull = false;

	constructor(onOutput: (bytes: Uint8Array) => void, onError: (error: InflateError) => void) {
		this.#onOutput = onOutput;
		this.#onError = onError;
	}

	/** Decodes as far as the input allows. Input after the end of the data is not decoded. */
	push(bytes: Uint8Array, isFinal: boolean): void {
		if (this.#isFinished()) {
			this.#isInputLeft ||= bytes.length > 0;
			return;
		}
		this.#addInput(bytes, isFinal);
		while (this.#takeStep()) {}
		if (isFinal && !this.#isFinished()) {
			this.#fail(InflateError.INPUT_ENDED);
		}
		this.#isInputLeft = this.#isFinished() && this.#hasBits(8);
	}

	/** Whether something follows the last block. One broken byte can make any block pass for it. */
	hasInputLeft(): boolean {
		return this.#isInputLeft;
	}

	#isFinished(): boolean {
		return this.#state === "finished";
	}

	#addInput(bytes: Uint8Array, isFinal: boolean): void {
		const rest = this.#input.subarray(this.#position >>> 3, this.#inputBits >>> 3);
		const length = rest.length + bytes.length;
		this.#position &= 7;
		this.#inputBits = length * 8;
		this.#isFinal = isFinal;
		if (rest.length === 0 && !isFinal) {
			this.#input = bytes;
			return;
		}
		this.#input = new Uint8Array(length + padding);
		this.#input.set(rest);
		this.#input.set(bytes, rest.length);
	}

	/** False when the step lacks input, or nothing is left to do. */
	#takeStep(): boolean {
		switch (this.#state) {
			case "blockStart":
				return this.#hasBits(3) && this.#startBlock();
			case "storedHeader":
				return this.#readStoredHeader();
			case "storedBytes":
				return this.#copyStoredBytes();
			case "codeLengths":
				return (this.#isFinal || this.#hasBits(maxCodeLengthsBytes * 8)) && this.#readCodeLengths();
			case "symbols":
				return this.#decodeSymbols();
			case "finished":
				return false;
		}
	}

	#hasBits(count: number): boolean {
		return this.#position + count <= this.#inputBits;
	}

	/** At most 16 bits. */
	#readBits(count: number): number {
		const byte = this.#position >>> 3;
		const input = this.#input;
		const bits = (input[byte] ?? 0) | ((input[byte + 1] ?? 0) << 8) | ((input[byte + 2] ?? 0) << 16);
		const value = (bits >>> (this.#position & 7)) & ((1 << count) - 1);
		this.#position += count;
		return value;
	}

	#startBlock(): boolean {
		this.#isLastBlock = this.#readBits(1) === 1;
		switch (this.#readBits(2)) {
			case 0:
				this.#state = "storedHeader";
				return true;
			case 1:
				this.#literals = getFixedTables().literals;
				this.#distances = getFixedTables().distances;
				this.#state = "symbols";
				return true;
			case 2:
				this.#state = "codeLengths";
				return true;
			default:
				return this.#fail(InflateError.INVALID_BLOCK_TYPE);
		}
	}

	#endBlock(): boolean {
		if (!this.#isLastBlock) {
			this.#state = "blockStart";
			return true;
		}
		this.#finish();
		return false;
	}

	#readStoredHeader(): boolean {
		this.#position = (this.#position + 7) & ~7;
		if (!this.#hasBits(32)) {
			return false;
		}
		this.#storedLength = this.#readBits(16);
		if (this.#readBits(16) !== (~this.#storedLength & 0xffff)) {
			return this.#fail(InflateError.INVALID_STORED_LENGTH);
		}
		this.#state = "storedBytes";
		return true;
	}

	#copyStoredBytes(): boolean {
		let start = this.#position >>> 3;
		const end = Math.min(start + this.#storedLength, this.#inputBits >>> 3);
		this.#storedLength -= end - start;
		this.#position = end * 8;
		while (start < end) {
			const part = this.#input.subarray(start, Math.min(end, start + windowSize - this.#fill));
			this.#window.set(part, this.#fill);
			start += part.length;
			this.#advance(part.length);
		}
		return this.#storedLength === 0 && this.#endBlock();
	}

	#readCodeLengths(): boolean {
		const literalCount = this.#readBits(5) + 257;
		const distanceCount = this.#readBits(5) + 1;
		const codeLengthCount = this.#readBits(4) + 4;
		const ownLengths = new Uint8Array(codeLengthOrder.length);
		for (const symbol of codeLengthOrder.subarray(0, codeLengthCount)) {
			ownLengths[symbol] = this.#readBits(3);
		}
		const table = new HuffmanTable(ownLengths);
		const lengths = new Uint8Array(literalCount + distanceCount);
		let previous = 0;
		for (let index = 0; index < lengths.length; ) {
			const symbol = this.#readSymbol(table);
			if (symbol === noSymbol) {
				return this.#fail(this.#hasBits(7) ? InflateError.INVALID_CODE_LENGTH : InflateError.INPUT_ENDED);
			}
			if (symbol < 16) {
				previous = symbol;
				lengths[index++] = symbol;
				continue;
			}
			previous = symbol === 16 ? previous : 0;
			const repeats = symbol === 18 ? 11 + this.#readBits(7) : 3 + this.#readBits(symbol === 16 ? 2 : 3);
			// A repeat that runs past the end is cut there.
			lengths.fill(previous, index, index + repeats);
			index += repeats;
		}
		if (!this.#hasBits(0)) {
			return this.#fail(InflateError.INPUT_ENDED);
		}
		this.#literals = new HuffmanTable(lengths.subarray(0, literalCount));
		this.#distances = new HuffmanTable(lengths.subarray(literalCount));
		this.#state = "symbols";
		return true;
	}

	#readSymbol(table: HuffmanTable): number {
		const start = this.#position;
		const bits = this.#readBits(16);
		const code = table.lookup[bits & table.lookupMask] || table.search(bits);
		const isSymbol = code !== noSymbol;
		this.#position = start + (isSymbol ? code & 15 : 0);
		return isSymbol ? code >>> 4 : noSymbol;
	}

	/**
	 * Nearly all time is spent here, so the state stands in local variables and every look at the input takes
	 * 25 bits or more at once.
	 */
	#decodeSymbols(): boolean {
		const input = this.#input;
		const window = this.#window;
		const literals = this.#literals;
		const distances = this.#distances;
		const { lookup, lookupMask } = literals;
		const inputEnd = this.#inputBits;
		const limit = this.#isFinal ? inputEnd : inputEnd - maxSymbolBytes * 8;
		let position = this.#position;
		let fill = this.#fill;
		let error: InflateError | 0 = 0;
		let isBlockEnd = false;

		while (position < limit) {
			let bits = peekBits(input, position);
			const code = lookup[bits & lookupMask] || literals.search(bits);
			if (code === noSymbol) {
				error = position + 15 > inputEnd ? InflateError.INPUT_ENDED : InflateError.INVALID_SYMBOL;
				break;
			}
			const symbol = code >>> 4;
			position += code & 15;
			if (position > inputEnd) {
				break;
			}
			if (symbol < endOfBlock) {
				window[fill++] = symbol;
				if (fill === windowSize) {
					this.#deliverWindow();
					fill = 0;
				}
				continue;
			}
			if (symbol === endOfBlock) {
				isBlockEnd = true;
				break;
			}
			const lengthCode = symbol - endOfBlock - 1;
			if (lengthCode >= lengthBases.length) {
				error = InflateError.INVALID_LENGTH;
				break;
			}
			const lengthExtra = lengthExtraBits[lengthCode] as number;
			const length =
				(lengthBases[lengthCode] as number) + ((bits >>> (code & 15)) & ((1 << lengthExtra) - 1));
			position += lengthExtra;

			bits = peekBits(input, position);
			const distanceCode = distances.lookup[bits & distances.lookupMask] || distances.search(bits);
			const distanceSymbol = distanceCode >>> 4;
			if (distanceCode === noSymbol || distanceSymbol >= distanceBases.length) {
				error = position + 15 > inputEnd ? InflateError.INPUT_ENDED : InflateError.INVALID_DISTANCE;
				break;
			}
			position += distanceCode & 15;
			const distanceExtra = distanceExtraBits[distanceSymbol] as number;
			const distance =
				(distanceBases[distanceSymbol] as number) + (peekBits(input, position) & ((1 << distanceExtra) - 1));
			position += distanceExtra;
			if (position > inputEnd) {
				break;
			}

			// Byte by byte: a distance shorter than the length repeats what was just written.
			let from = fill - distance;
			if (from >= 0 && fill + length < windowSize) {
				for (const end = fill + length; fill < end; ) {
					window[fill++] = window[from++] as number;
				}
				continue;
			}
			if (from < 0 && !this.#isWindowFull) {
				error = InflateError.INVALID_DISTANCE;
				break;
			}
			for (let copied = 0; copied < length; copied++) {
				window[fill++] = window[from++ & windowMask] as number;
				if (fill === windowSize) {
					this.#deliverWindow();
					fill = 0;
				}
			}
		}
		this.#position = position;
		this.#fill = fill;
		// The zeros behind the input can look like symbols, even like the end of the block.
		if (position > inputEnd) {
			return this.#fail(InflateError.INPUT_ENDED);
		}
		if (error) {
			return this.#fail(error);
		}
		return isBlockEnd && this.#endBlock();
	}

	#advance(length: number): void {
		this.#fill += length;
		if (this.#fill === windowSize) {
			this.#deliverWindow();
			this.#fill = 0;
		}
	}

	#deliverWindow(): void {
		this.#isWindowFull = true;
		this.#onOutput(this.#window.slice());
	}

	/** What was decoded before the error is still delivered. */
	#fail(error: InflateError): false {
		this.#finish();
		this.#onError(error);
		return false;
	}

	#finish(): void {
		this.#state = "finished";
		if (this.#fill > 0) {
			this.#onOutput(this.#window.slice(0, this.#fill));
		}
	}
}

/** The next 25 bits at least; what lies above them is not to be relied on. */
function peekBits(input: Uint8Array, position: number): number {
	const byte = position >>> 3;
	return (
		((input[byte] as number) |
			((input[byte + 1] as number) << 8) |
			((input[byte + 2] as number) << 16) |
			((input[byte + 3] as number) << 24)) >>>
		(position & 7)
	);
}
