import { urlScheme } from "../../../../../core/url/urlScheme.ts";
import { dataViewOf } from "../../../../../core/util/bytes.ts";
import { readDataUrl } from "../../dataUrls.ts";
import { chapterLimits } from "../chapterLimits.ts";
import { countCffPoints } from "./countCffPoints.ts";
import { countGlyfPoints } from "./countGlyfPoints.ts";
import { type FontTables, fetchFontTables, readFontTables } from "./readFontTables.ts";

/** Letters of plain fonts have fewer. */
const usualPoints = 350;

/**
 * Whether a browser would take seconds to draw a font's letters, which it does while the page waits. A few bytes can
 * describe letters of 50,000 points. Fonts in the format WOFF2 are not looked through.
 */
export function isHeavyFont(font: Uint8Array): boolean {
	try {
		return hasHeavyLetters(font, readFontTables(font));
	} catch {
		// Browsers refuse a font that can't be read, and whatever looks broken to us alone may be made so.
		return true;
	}
}

/** The same for whoever can wait. */
export async function isHeavyFontFile(font: Uint8Array): Promise<boolean> {
	try {
		return hasHeavyLetters(font, await fetchFontTables(font));
	} catch {
		return true;
	}
}

/** The same for a font in a data URL, whatever type it names. */
export function holdsHeavyFont(url: string): boolean {
	return urlScheme(url) === "data" && isHeavyFont(readDataUrl(url));
}

function hasHeavyLetters(font: Uint8Array, tables: FontTables): boolean {
	let surplus = 0;
	for (const countPoints of [countGlyfPoints, countCffPoints]) {
		for (const points of countPoints(tables)) {
			surplus += Math.max(points - usualPoints, 0);
			if (points > chapterLimits.pointsOfLetter) {
				return true;
			}
		}
	}
	const { pointsOfLetter, pointsOfByte } = chapterLimits;
	return surplus > pointsOfLetter && !hasDifferentBytes(font, surplus / pointsOfByte);
}

/** Whether there are so many. Those that repeat others pack into nothing, and make a small book heavy. */
function hasDifferentBytes(font: Uint8Array, count: number): boolean {
	const view = dataViewOf(font);
	const words = new Set<number>();
	for (let position = 0; position + 4 <= font.length && words.size * 4 < count; position += 4) {
		words.add(view.getUint32(position));
	}
	return words.size * 4 >= count;
}
