import { findTexts } from "../../../core/dom/documentMembers.ts";

/** Puts markup back that was replaced before the chapter was parsed. Scripts and CDATA sections can hold tags, too. */
export function restoreTexts(chapter: Document, replacement: string, original: string): void {
	for (const text of findTexts(chapter)) {
		if (text.data.includes(replacement)) {
			text.data = text.data.replaceAll(replacement, original);
		}
	}
}
