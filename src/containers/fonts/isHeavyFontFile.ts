/*
 * Leaves WOFF2 fonts to a worker and measures others here after unpacking; those whose tables
 * can't be read count as heavy.
 */
import { hasHeavyLetters } from "./isHeavyFont.ts";
import { fetchFontTables } from "./readFontTables.ts";
import { isHeavyWoff2, isWoff2 } from "./woff2/isHeavyWoff2.ts";

/** The same as `isHeavyFont`, for whoever can wait. */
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
