import { dataViewOf } from "../../../../../core/util/bytes.ts";
import { chapterLimits } from "../chapterLimits.ts";
import { countCffPoints } from "./countCffPoints.ts";
import { countGlyfPoints } from "./countGlyfPoints.ts";
import type { FontTables } from "./readFontTables.ts";

/** Letters of plain fonts have fewer. */
const usualPoints = 350;

/** Throws for tables that can't be read. */
export function hasHeavyLetters(tables: FontTables): boolean {
	const { pointsOfLetter, pointsOfByte } = chapterLimits;
	let surplus = 0;
	for (const countPoints of [countGlyfPoints, countCffPoints]) {
		for (const points of countPoints(tables)) {
			surplus += Math.max(points - usualPoints, 0);
			if (points > pointsOfLetter) {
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
