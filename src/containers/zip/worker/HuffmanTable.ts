const maxCodeLength = 15;
const maxLookupBits = 10;
/** Room for the length of a code below its symbol in one number. */
const lengthBits = 4;

/** Stands for a bit pattern without a symbol. */
export const noSymbol = -1;

/**
 * The canonical Huffman codes of one alphabet. Short codes are found with one look at the next bits of the
 * input; the few longer ones are searched length by length.
 */
export class HuffmanTable {
	/** The bits of the input that index `lookup`. */
	readonly lookupMask: number;
	/** Symbol and length of the code that the bits begin with; 0 for longer codes and for none. */
	readonly lookup: Uint16Array;
	readonly #countOfLength = new Uint16Array(maxCodeLength + 1);
	readonly #symbols: Uint16Array;

	/** Takes the length of each symbol's code, 0 for a symbol without one. */
	constructor(lengths: Uint8Array) {
		const counts = this.#countOfLength;
		let longest = 1;
		for (const length of lengths) {
			counts[length] = (counts[length] as number) + 1;
			longest = Math.max(longest, length);
		}
		counts[0] = 0;
		const lookupBits = Math.min(longest, maxLookupBits);
		this.lookup = new Uint16Array(1 << lookupBits);
		this.lookupMask = this.lookup.length - 1;

		const nextCode = new Uint16Array(maxCodeLength + 1);
		const nextIndex = new Uint16Array(maxCodeLength + 1);
		for (let length = 1; length <= maxCodeLength; length++) {
			const count = counts[length - 1] as number;
			nextCode[length] = ((nextCode[length - 1] as number) + count) << 1;
			nextIndex[length] = (nextIndex[length - 1] as number) + count;
		}
		this.#symbols = new Uint16Array(lengths.length);
		for (let symbol = 0; symbol < lengths.length; symbol++) {
			const length = lengths[symbol] as number;
			if (length > 0) {
				const index = nextIndex[length] as number;
				this.#symbols[index] = symbol;
				nextIndex[length] = index + 1;
				const code = nextCode[length] as number;
				nextCode[length] = code + 1;
				if (length <= lookupBits) {
					this.#fillLookup(code, length, symbol);
				}
			}
		}
	}

	/** For bits that `lookup` has no answer for. Gives the symbol and its length as `lookup` does. */
	search(bits: number): number {
		let code = 0;
		let first = 0;
		let index = 0;
		for (let length = 1; length <= maxCodeLength; length++) {
			code |= (bits >>> (length - 1)) & 1;
			const count = this.#countOfLength[length] as number;
			if (code - first < count) {
				return ((this.#symbols[index + code - first] as number) << lengthBits) | length;
			}
			index += count;
			first = (first + count) << 1;
			code <<= 1;
		}
		return noSymbol;
	}

	#fillLookup(code: number, length: number, symbol: number): void {
		// The input gives the first bit of a code lowest.
		let reversed = 0;
		for (let bit = 0; bit < length; bit++) {
			reversed = (reversed << 1) | ((code >>> bit) & 1);
		}
		const value = (symbol << lengthBits) | length;
		for (let index = reversed; index < this.lookup.length; index += 1 << length) {
			this.lookup[index] = value;
		}
	}
}
