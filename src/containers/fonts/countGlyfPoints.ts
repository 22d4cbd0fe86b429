import { dataViewOf } from "../../core/util/bytes.ts";
import type { FontTables } from "./readFontTables.ts";

const ComponentFlag = { WORDS: 1, SCALE: 8, MORE: 32, TWO_SCALES: 64, FOUR_SCALES: 128 } as const;

/** Of each letter of a TrueType font, with those that it is composed of. */
export function* countGlyfPoints(tables: FontTables): Generator<number> {
	const [head, loca, glyf] = ["head", "loca", "glyf"].map((tag) =>
		dataViewOf(tables.get(tag) ?? new Uint8Array()),
	);
	if (!head?.byteLength || !loca || !glyf) {
		return;
	}
	const isLong = head.getInt16(50) !== 0;
	const offsetOf = (letter: number) => (isLong ? loca.getUint32(letter * 4) : loca.getUint16(letter * 2) * 2);
	const letterCount = Math.floor(loca.byteLength / (isLong ? 4 : 2)) - 1;
	const known: number[] = [];
	const countPoints = (letter: number): number => {
		const points = known[letter];
		if (points !== undefined || letter >= letterCount) {
			return points ?? 0;
		}
		// Should it hold itself, no browser shows it.
		known[letter] = 0;
		const offset = offsetOf(letter);
		const next = offsetOf(letter + 1);
		if (next < offset) {
			throw new Error("Letters overlap, and could be read many times over");
		}
		const end = Math.min(next, glyf.byteLength);
		const contours = offset + 10 <= end ? glyf.getInt16(offset) : 0;
		const lastPoint = offset + 8 + contours * 2;
		if (contours < 0) {
			known[letter] = readComponents(glyf, offset + 10, end).reduce(
				(sum, part) => sum + 1 + countPoints(part),
				0,
			);
		} else if (contours > 0 && lastPoint + 2 <= end) {
			known[letter] = glyf.getUint16(lastPoint) + 1;
		}
		return known[letter] ?? 0;
	};
	for (let letter = 0; letter < letterCount; letter++) {
		yield countPoints(letter);
	}
}

function readComponents(glyf: DataView, start: number, end: number): number[] {
	const letters: number[] = [];
	let flags: number = ComponentFlag.MORE;
	for (let position = start; flags & ComponentFlag.MORE && position + 4 <= end; ) {
		flags = glyf.getUint16(position);
		letters.push(glyf.getUint16(position + 2));
		position += flags & ComponentFlag.WORDS ? 8 : 6;
		position += flags & ComponentFlag.SCALE ? 2 : 0;
		position += flags & ComponentFlag.TWO_SCALES ? 4 : 0;
		position += flags & ComponentFlag.FOUR_SCALES ? 8 : 0;
	}
	return letters;
}
