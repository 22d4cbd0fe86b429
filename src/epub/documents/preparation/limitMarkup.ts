import { Logger } from "../../../core/logging/Logger.ts";
import { chapterLimits } from "./chapterLimits.ts";

/**
 * Ends a chapter that is longer than any book. A browser parses it in one go. The size is that in the archive, in bytes:
 * embedded pictures make long chapters, but don't pack well.
 */
export function limitMarkup(markup: string, packedSize = 0): string {
	const { characters, charactersInByte } = chapterLimits;
	const end = Math.min(findMarkBeyond(markup), Math.max(characters, packedSize * charactersInByte));
	if (end >= markup.length) {
		return markup;
	}
	Logger.logWarning("A chapter is too long: it ends early");
	return markup.slice(0, end);
}

/** Nobody can read a drawing without its end. */
export function isTooLongDrawing(markup: string): boolean {
	return markup.split("<").length > chapterLimits.tagsOfDrawing || findMarkBeyond(markup) < markup.length;
}

/** The place of the first mark beyond the limit, or the end. */
function findMarkBeyond(markup: string): number {
	if (markup.length <= chapterLimits.marks) {
		return markup.length;
	}
	const mark = /[<=]/g;
	for (let count = 0; count <= chapterLimits.marks; count++) {
		if (!mark.test(markup)) {
			return markup.length;
		}
	}
	return mark.lastIndex - 1;
}
