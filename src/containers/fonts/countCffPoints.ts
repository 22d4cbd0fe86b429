import { type CffList, CffTable } from "./CffTable.ts";
import { numberLengths, readNumber } from "./cffNumbers.ts";
import { fontLimits } from "./fontLimits.ts";
import type { FontTables } from "./readFontTables.ts";

/** What the code of a letter has come to. */
interface LetterState {
	readonly bytes: Uint8Array;
	readonly table: CffTable;
	readonly subroutines: CffList;
	variation: number;
	/** That wait for their operator. */
	numbers: number;
	stems: number;
	points: number;
}

const deepestCall = 10;
const tooManyPoints = 1_000_000;

/** About as many as each letter of the font has. */
export function* countCffPoints(tables: FontTables): Generator<number> {
	for (const bytes of [tables.get("CFF "), tables.get("CFF2")]) {
		if (bytes) {
			const table = new CffTable(bytes);
			for (let letter = 0; letter < table.letters.length - 1; letter++) {
				const { subroutines, variation } = table.getSharedCode(letter);
				const state = { bytes, table, subroutines, variation, numbers: 0, stems: 0, points: 0 };
				run(state, table.letters, letter, 0);
				yield state.points + (state.numbers >> 1);
			}
		}
	}
}

/**
 * Follows the code that draws a letter, without drawing. False when the letter is finished, or has a mistake: browsers show
 * none with one. What is called must stand right before the call, as it does in all fonts, so the numbers needn't be kept.
 */
function run(state: LetterState, list: CffList, index: number, depth: number): boolean {
	const { bytes, table } = state;
	const end = Math.min(list[index + 1] ?? 0, bytes.length);
	let position = list[index] ?? end;
	let lastNumber = -1;
	let numbers = state.numbers;
	while (position < end) {
		const byte = bytes[position] ?? 0;
		const length = numberLengths[byte] ?? 0;
		if (length > 0) {
			lastNumber = position;
			position += length;
			numbers++;
			continue;
		}
		position++;
		switch (byte) {
			case 10: // Calls.
			case 29: {
				const subroutines = byte === 29 ? table.subroutines : state.subroutines;
				const count = subroutines.length - 1;
				const called = readNumber(bytes, lastNumber) + (count < 1240 ? 107 : count < 33_900 ? 1131 : 32_768);
				state.numbers = numbers - 1;
				state.points += lastNumber < 0 ? tooManyPoints : 1;
				const isRun =
					called >= 0 &&
					called < count &&
					depth < deepestCall &&
					state.points + (numbers >> 1) <= fontLimits.pointsOfLetter &&
					run(state, subroutines, called, depth + 1);
				if (!isRun) {
					return false;
				}
				numbers = state.numbers;
				lastNumber = -1;
				continue;
			}
			case 11: // Returns, or ends the letter.
			case 14:
				state.numbers = numbers;
				return byte === 11;
			case 12: {
				const escaped = bytes[position++] ?? 0;
				if (escaped > 0 && escaped < 34) {
					// It computes, as no font in use does, perhaps what it calls.
					state.points = tooManyPoints;
					return false;
				}
				break;
			}
			case 15: // The next one takes several numbers for one: as many as this says.
				state.variation = readNumber(bytes, lastNumber);
				break;
			case 16:
				numbers -= 1 + readNumber(bytes, lastNumber) * table.countRegions(state.variation);
				lastNumber = -1;
				state.points++;
				continue;
			case 1: // Stems.
			case 3:
			case 18:
			case 23:
				state.stems += numbers >> 1;
				break;
			case 19: // A bit for each stem follows.
			case 20:
				state.stems += numbers >> 1;
				position += (state.stems + 7) >> 3;
				break;
		}
		state.points += 1 + (numbers >> 1);
		numbers = 0;
		lastNumber = -1;
	}
	state.numbers = numbers;
	return true;
}
