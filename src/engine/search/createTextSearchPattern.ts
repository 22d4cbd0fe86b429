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
			: // One blank is enough to begin with: a run of them would be read to its end from each of its blanks.
				escapeForPattern(text)
					.replace(/\s+/g, "\\s+")
					.replace(/^\\s\+/, "\\s");
	return new RegExp(pattern, ignoreCase ? "giu" : "gu");
}

/** Patterns for Unicode allow a backslash before these characters only. */
function escapeForPattern(text: string): string {
	return text.replace(/[.*+?^${}()|[\]\\]/g, "\\$&");
}
