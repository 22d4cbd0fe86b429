import { hasHeavyLetters } from "./hasHeavyLetters.ts";
import { fetchFontTables, readFontTables } from "./readFontTables.ts";
import { isHeavyWoff2, isWoff2 } from "./woff2/isHeavyWoff2.ts";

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

/** The same for whoever can wait. */
export async function isHeavyFontFile(font: Uint8Array): Promise<boolean> {
	if (isWoff2(font)) {
		return isHeavyWoff2(font);
	}
	try {
		return hasHeavyLetters(await fetchFontTables(font));
	} catch {
		return true;
	}
}
