import { chapterLimits } from "../chapterLimits.ts";
import { countCffPoints } from "./countCffPoints.ts";
import { countGlyfPoints } from "./countGlyfPoints.ts";
import type { FontTables } from "./readFontTables.ts";

/** More than nearly all letters have, even those of fonts that look worn. */
const pointsOfHeavyLetter = 1000;

/** Throws for tables that can't be read. */
export function hasHeavyLetters(tables: FontTables): boolean {
	let heavyLetters = 0;
	for (const countPoints of [countGlyfPoints, countCffPoints]) {
		for (const points of countPoints(tables)) {
			heavyLetters += points > pointsOfHeavyLetter ? 1 : 0;
			if (points > chapterLimits.pointsOfLetter || heavyLetters > chapterLimits.heavyLetters) {
				return true;
			}
		}
	}
	return false;
}
