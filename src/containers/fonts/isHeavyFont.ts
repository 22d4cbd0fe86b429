import { dataViewOf } from "../../core/util/bytes.ts";
import { countCffPoints } from "./countCffPoints.ts";
import { countGlyfPoints } from "./countGlyfPoints.ts";
import { fontLimits } from "./fontLimits.ts";
import { type FontTables, readFontTables } from "./readFontTables.ts";

/** Letters of plain fonts have fewer. */
const usualPoints = 350;

/**
 * Whether a browser would take seconds to draw a font's letters, which it does while the page waits. A few bytes can
 * describe letters of 50,000 points. Fonts packed as WOFF2 take a worker, so only `isHeavyFontFile` knows them.
 */
export function isHeavyFont(font: Uint8Array): boolean {
	try {
		return hasHeavyLetters(readFontTables(font));
	} catch {
		// Browsers refuse a font that can't be read, and whatever looks broken to us alone may be made so.
		return true;
	}
}

/** Throws for tables that can't be read. */
export function hasHeavyLetters(tables: FontTables): boolean {
	const { pointsOfLetter, pointsOfByte } = fontLimits;
	const length = Array.from(tables.values()).reduce((sum, table) => sum + table.length, 0);
	const mostSurplus = Math.max(length * pointsOfByte, pointsOfLetter);
	let surplus = 0;
	for (const countPoints of [countGlyfPoints, countCffPoints]) {
		for (const points of countPoints(tables)) {
			surplus += Math.max(points - usualPoints, 0);
			if (points > pointsOfLetter || surplus > mostSurplus) {
				return true;
			}
		}
	}
	return surplus > pointsOfLetter && !hasDifferentBytes(tables, surplus / pointsOfByte);
}

/** Whether there are so many. Those that repeat others pack into nothing, and make a small book heavy. */
function hasDifferentBytes(tables: FontTables, count: number): boolean {
	const words = new Set<number>();
	for (const table of tables.values()) {
		const view = dataViewOf(table);
		for (let position = 0; position + 4 <= table.length && words.size * 4 < count; position += 4) {
			words.add(view.getUint32(position));
		}
	}
	return words.size * 4 >= count;
}
