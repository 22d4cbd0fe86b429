import { getOrCreate } from "../../core/collections/getOrCreate.ts";
import { dataViewOf } from "../../core/util/bytes.ts";
import { numberLengths, readNumber } from "./cffNumbers.ts";

/** Operators of its dictionaries. Those that begin with 12 count from 1200. */
const Entry = {
	LETTERS: 17,
	PRIVATE: 18,
	SUBROUTINES: 19,
	VARIATION: 22,
	VARIATIONS: 24,
	FONTS: 1236,
	FONTS_OF_LETTERS: 1237,
} as const;

type Dictionary = ReadonlyMap<number, readonly number[]>;

/** Where each entry begins. The last one ends where another would begin. */
export type CffList = Uint32Array;

/** What some letters have in common. */
export interface SharedCode {
	subroutines: CffList;
	/** Which of the table's variations they use. */
	variation: number;
}

/** Of one list, and in bytes of a dictionary. Honest ones stay far below both. */
const longestList = 65_535;
const longestDictionary = 10_000;
/** Letters name theirs in a byte. */
const mostFonts = 256;

/** A "CFF " table, or the "CFF2" of variable fonts. Throws for what no browser would read, or only after a long time. */
export class CffTable {
	readonly letters: CffList;
	readonly subroutines: CffList;
	readonly #bytes: Uint8Array;
	readonly #view: DataView;
	readonly #isVariable: boolean;
	readonly #top: Dictionary;
	readonly #lists = new Map<number, CffList>();
	readonly #sharedCode: readonly SharedCode[];
	readonly #fontsOfLetters: Uint16Array;

	constructor(bytes: Uint8Array) {
		this.#bytes = bytes;
		this.#view = dataViewOf(bytes);
		this.#isVariable = bytes[0] === 2;
		const headerEnd = this.#view.getUint8(2);
		if (this.#isVariable) {
			const topEnd = headerEnd + this.#view.getUint16(3);
			this.#top = readDictionary(bytes.subarray(headerEnd, topEnd));
			this.subroutines = this.#readList(topEnd);
		} else {
			const tops = this.#readList(endOf(this.#readList(headerEnd)));
			const texts = this.#readList(endOf(tops));
			this.#top = this.#readDictionaryIn(tops, 0);
			this.subroutines = this.#readList(endOf(texts));
		}
		this.letters = this.#readList(numberOf(this.#top, Entry.LETTERS));
		this.#sharedCode = this.#readFonts().map((font) => this.#readSharedCode(font));
		this.#fontsOfLetters = this.#readFontsOfLetters();
	}

	getSharedCode(letter: number): SharedCode {
		const shared = this.#sharedCode[this.#fontsOfLetters[letter] ?? 0];
		if (!shared) {
			throw new Error(`The letter ${letter} belongs to no font`);
		}
		return shared;
	}

	/** How many values a variable one brings beside its own. */
	countRegions(variation: number): number {
		const start = numberOf(this.#top, Entry.VARIATIONS) + 2;
		return this.#view.getUint16(start + this.#view.getUint32(start + 8 + variation * 4) + 4);
	}

	/** Large fonts are put together from several. */
	#readFonts(): Dictionary[] {
		const position = numberOf(this.#top, Entry.FONTS);
		if (position === 0) {
			return [this.#top];
		}
		const list = this.#readList(position).subarray(0, mostFonts + 1);
		return Array.from(list.subarray(1), (_, index) => this.#readDictionaryIn(list, index));
	}

	#readSharedCode(font: Dictionary): SharedCode {
		const [length = 0, start = 0] = font.get(Entry.PRIVATE) ?? [];
		const dictionary = readDictionary(this.#bytes.subarray(start, start + length));
		const offset = numberOf(dictionary, Entry.SUBROUTINES);
		return {
			subroutines: offset > 0 ? this.#readList(start + offset) : new Uint32Array(1),
			variation: numberOf(dictionary, Entry.VARIATION),
		};
	}

	/** The table names one for each letter, or for ranges of them. */
	#readFontsOfLetters(): Uint16Array {
		const view = this.#view;
		const fonts = new Uint16Array(this.letters.length - 1);
		const start = numberOf(this.#top, Entry.FONTS_OF_LETTERS);
		const format = start > 0 ? view.getUint8(start) : null;
		if (format === 0) {
			fonts.set(this.#bytes.subarray(start + 1, start + 1 + fonts.length));
		} else if (format === 3) {
			for (let range = 0; range < view.getUint16(start + 1); range++) {
				const position = start + 3 + range * 3;
				const [first, next] = [view.getUint16(position), view.getUint16(position + 3)];
				assertOrder(first, next);
				fonts.fill(view.getUint8(position + 2), first, next);
			}
		} else if (format !== null) {
			throw new Error(`Unknown format ${format}`);
		}
		return fonts;
	}

	/** All fonts of a table may share one. */
	#readList(start: number): CffList {
		return getOrCreate(this.#lists, start, () => this.#readNewList(start));
	}

	#readNewList(start: number): CffList {
		const bytes = this.#bytes;
		const count = this.#isVariable ? this.#view.getUint32(start) : this.#view.getUint16(start);
		let position = start + (this.#isVariable ? 4 : 2);
		if (count === 0) {
			return new Uint32Array([position]);
		}
		const size = this.#view.getUint8(position++);
		const base = position + (count + 1) * size - 1;
		if (base >= bytes.length || count > longestList) {
			throw new Error("A list runs past the end of its table, or is too long");
		}
		const list = new Uint32Array(count + 1);
		for (let index = 0; index <= count; index++) {
			let offset = 0;
			for (const end = position + size; position < end; position++) {
				offset = (offset << 8) | (bytes[position] ?? 0);
			}
			list[index] = base + offset;
			assertOrder(list[index - 1] ?? 0, base + offset);
		}
		return list;
	}

	#readDictionaryIn(list: CffList, index: number): Dictionary {
		return readDictionary(this.#bytes.subarray(list[index], list[index + 1]));
	}
}

function endOf(list: CffList): number {
	return list[list.length - 1] ?? 0;
}

function numberOf(dictionary: Dictionary, entry: number): number {
	return dictionary.get(entry)?.[0] ?? 0;
}

/** What overlaps could be read many times over. */
function assertOrder(start: number, end: number): void {
	if (end < start) {
		throw new Error("Entries of a list overlap");
	}
}

function readDictionary(bytes: Uint8Array): Dictionary {
	if (bytes.length > longestDictionary) {
		throw new Error("A dictionary is too long");
	}
	const view = dataViewOf(bytes);
	const entries = new Map<number, number[]>();
	let values: number[] = [];
	for (let position = 0; position < bytes.length; ) {
		const byte = view.getUint8(position);
		const length = numberLengths[byte] ?? 0;
		if (length > 0) {
			values.push(readNumber(bytes, position));
			position += length;
		} else if (byte === 29) {
			values.push(view.getInt32(position + 1));
			position += 5;
		} else if (byte === 30) {
			// A fraction, which ends with a half byte of 15. None stands where others are looked for.
			let pair: number;
			do {
				pair = view.getUint8(++position);
			} while (pair >> 4 !== 15 && (pair & 15) !== 15);
			values.push(Number.NaN);
			position++;
		} else {
			entries.set(byte === 12 ? 1200 + view.getUint8(++position) : byte, values);
			values = [];
			position++;
		}
	}
	return entries;
}
