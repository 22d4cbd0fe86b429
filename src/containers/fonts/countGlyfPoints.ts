/*
 * Yields a point count for each letter of a font with TrueType outlines, in the order of their
 * indices. A list is built first, from the "woff2" table if there is one and otherwise from
 * "head", "loca" and "glyf", where an entry is either a count or the indices of a letter's parts.
 * Sums of composed letters then replace their parts in that list, so shared parts are added up
 * only once.
 */
import { dataViewOf } from "../../core/util/bytes.ts";
import type { FontTables } from "./readFontTables.ts";

/** Its points, or the letters that it is composed of. */
type Letter = number | readonly number[];

const ComponentFlag = { WORDS: 1, SCALE: 8, MORE: 32, TWO_SCALES: 64, FOUR_SCALES: 128 } as const;

/** Of each letter of a TrueType font, with those that it is composed of. */
export function* countGlyfPoints(tables: FontTables): Generator<number> {
	const streams = tables.get("woff2");
	const letters = streams ? readStreams(dataViewOf(streams)) : readLetters(tables);
	const countPoints = (index: number): number => {
		const letter = letters[index] ?? 0;
		if (typeof letter === "number") {
			return letter;
		}
		// Should it hold itself, no browser shows it.
		letters[index] = 0;
		// Each part costs one beside its own points: parts of 10 and 20 points make 32.
		const points = letter.reduce((sum, part) => sum + 1 + countPoints(part), 0);
		letters[index] = points;
		return points;
	};
	for (let index = 0; index < letters.length; index++) {
		yield countPoints(index);
	}
}

function readLetters(tables: FontTables): Letter[] {
	const [head, loca, glyf] = ["head", "loca", "glyf"].map((tag) =>
		dataViewOf(tables.get(tag) ?? new Uint8Array()),
	);
	if (!head?.byteLength || !loca || !glyf) {
		return [];
	}
	const isLong = head.getInt16(50) !== 0;
	// Short offsets are stored halved.
	const offsetOf = (letter: number) => (isLong ? loca.getUint32(letter * 4) : loca.getUint16(letter * 2) * 2);
	// One offset more than there are letters, since the last only marks an end.
	const count = Math.floor(loca.byteLength / (isLong ? 4 : 2)) - 1;
	const letters: Letter[] = [];
	for (let index = 0; index < count; index++) {
		const offset = offsetOf(index);
		const next = offsetOf(index + 1);
		if (next < offset) {
			throw new Error("Letters overlap, and could be read many times over");
		}
		const end = Math.min(next, glyf.byteLength);
		const contours = offset + 10 <= end ? glyf.getInt16(offset) : 0;
		// Ends of contours follow ten bytes of header, two bytes each. With 2 contours at offset
		// 100 the last stands at 112, and a 7 there means 8 points, as they count from zero.
		const lastPoint = offset + 8 + contours * 2;
		if (contours < 0) {
			letters.push(readComponents(glyf, offset + 10, end).letters);
		} else {
			letters.push(contours > 0 && lastPoint + 2 <= end ? glyf.getUint16(lastPoint) + 1 : 0);
		}
	}
	return letters;
}

/** WOFF2 sorts what describes the letters by its kind, and each kind runs through all of them. */
function readStreams(view: DataView): Letter[] {
	const contourStream = 36;
	let pointStream = contourStream + view.getUint32(8);
	let componentStream = pointStream + view.getUint32(12) + view.getUint32(16) + view.getUint32(20);
	const readPoints = () => {
		const code = view.getUint8(pointStream++);
		if (code === 253) {
			pointStream += 2;
			return view.getUint16(pointStream - 2);
		}
		// 254 followed by 4 gives 510, and 255 followed by 4 gives 257.
		return code < 253 ? code : view.getUint8(pointStream++) + (code === 254 ? 506 : 253);
	};
	// Letters must be read in order, as each moves the shared stream positions on for the next.
	return Array.from({ length: view.getUint16(4) }, (_, index) => {
		const contours = view.getInt16(contourStream + index * 2);
		if (contours < 0) {
			const { letters, end } = readComponents(view, componentStream, view.byteLength);
			componentStream = end;
			return letters;
		}
		let points = 0;
		for (let contour = 0; contour < contours; contour++) {
			points += readPoints();
		}
		return points;
	});
}

function readComponents(view: DataView, start: number, end: number): { letters: number[]; end: number } {
	const letters: number[] = [];
	let position = start;
	for (let flags: number = ComponentFlag.MORE; flags & ComponentFlag.MORE && position + 4 <= end; ) {
		flags = view.getUint16(position);
		letters.push(view.getUint16(position + 2));
		// Flags and index take four bytes, the two arguments a byte or a word each.
		position += flags & ComponentFlag.WORDS ? 8 : 6;
		position += flags & ComponentFlag.SCALE ? 2 : 0;
		position += flags & ComponentFlag.TWO_SCALES ? 4 : 0;
		position += flags & ComponentFlag.FOUR_SCALES ? 8 : 0;
	}
	return { letters, end: position };
}
