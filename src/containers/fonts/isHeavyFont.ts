import { countCffPoints } from "./countCffPoints.ts";
import { countGlyfPoints } from "./countGlyfPoints.ts";
import { fontLimits } from "./fontLimits.ts";
import { type FontTables, fetchFontTables, readFontTables } from "./readFontTables.ts";

/**
 * Whether a browser would take seconds to draw a font's letters, which it does while the page waits. A few bytes can
 * describe letters of 50,000 points. Fonts in the format WOFF2 are not looked through.
 */
export function isHeavyFont(font: Uint8Array): boolean {
	try {
		return hasHeavyLetters(readFontTables(font));
	} catch {
		// Browsers refuse a font that can't be read, and whatever looks broken to us alone may be made so.
		return true;
	}
}

/** The same for whoever can wait. */
export async function isHeavyFontFile(font: Uint8Array): Promise<boolean> {
	try {
		return hasHeavyLetters(await fetchFontTables(font));
	} catch {
		return true;
	}
}

function hasHeavyLetters(tables: FontTables): boolean {
	let heavyLetters = 0;
	for (const countPoints of [countGlyfPoints, countCffPoints]) {
		for (const points of countPoints(tables)) {
			heavyLetters += points > fontLimits.pointsOfHeavyLetter ? 1 : 0;
			if (points > fontLimits.pointsOfLetter || heavyLetters > fontLimits.heavyLetters) {
				return true;
			}
		}
	}
	return false;
}
