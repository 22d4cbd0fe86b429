import { TextSearchQueryWhitespaceMode } from "../../core/readingsystem/searchEnumerations.ts";
import type { ITextSearchQueryOptions } from "./textSearchOptions.ts";

/** Null for a text without letters, which would match every gap between words. */
export function createTextSearchPattern(
	text: string,
	{ ignoreCase, whitespaceMode }: ITextSearchQueryOptions,
): RegExp | null {
	if (!/\S/.test(text)) {
		return null;
	}
	const pattern =
		whitespaceMode === TextSearchQueryWhitespaceMode.IGNORE
			? Array.from(text.replace(/\s+/g, ""), escapeForPattern).join("\\s*")
			: escapeForPattern(text).replace(/\s+/g, "\\s+");
	return new RegExp(pattern, ignoreCase ? "giu" : "gu");
}

/** Patterns for Unicode allow a backslash before these characters only. */
function escapeForPattern(text: string): string {
	return text.replace(/[.*+?^${}()|[\]\\]/g, "\\$&");
}
