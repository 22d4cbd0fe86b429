import { findAllInDocument, removeAttribute } from "../../../../core/dom/documentMembers.ts";
import { Logger } from "../../../../core/logging/Logger.ts";
import { chapterLimits } from "./chapterLimits.ts";

/**
 * Ends a chapter that is longer than any book. A browser parses it in one go, and takes twice as long for what has no end:
 * so half of what is allowed remains. The size is that in the archive, in bytes: embedded pictures make long files, but don't
 * pack well.
 */
export function limitMarkup(markup: string, packedSize = Number.POSITIVE_INFINITY): string {
	const longest = Math.max(chapterLimits.characters, packedSize * chapterLimits.charactersInByte);
	const end = Math.min(findTag(markup, chapterLimits.tags), longest);
	if (end >= markup.length) {
		return markup;
	}
	Logger.logWarning("A chapter is too long: it ends early");
	return markup.slice(0, end / 2);
}

/** Browsers lay out each column that a cell spans, as if it had a tag of its own. */
export function limitSpans(document: Document): void {
	const cells = findAllInDocument(document, "td[colspan], th[colspan]") as HTMLTableCellElement[];
	if (cells.reduce((sum, { colSpan }) => sum + colSpan, 0) > chapterLimits.tags) {
		for (const cell of cells) {
			removeAttribute(cell, "colspan");
		}
	}
}

/** The place of the first one beyond so many, or the end. */
function findTag(markup: string, most: number): number {
	let position = -1;
	for (let count = 0; count <= most; count++) {
		position = markup.indexOf("<", position + 1);
		if (position < 0) {
			return markup.length;
		}
	}
	return position;
}
