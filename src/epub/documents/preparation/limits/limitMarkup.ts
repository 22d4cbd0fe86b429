import { Logger } from "../../../../core/logging/Logger.ts";
import { chapterLimits } from "./chapterLimits.ts";

/**
 * Ends a chapter that is longer than any book. A browser parses it in one go, and takes twice as long for what has no end:
 * so half of what is allowed remains.
 */
export function limitMarkup(markup: string, packedSize = Number.POSITIVE_INFINITY): string {
	const tags = Math.min(chapterLimits.tags, Math.max(chapterLimits.tagsWithoutBytes, packedSize));
	// Elements that end themselves are as much work as others, which have two tags.
	const end = Math.min(findEnd(markup, tags, packedSize), findSign(markup, "/>", tags / 2));
	if (end >= markup.length) {
		return markup;
	}
	Logger.logWarning("A chapter is too long: it ends early");
	return markup.slice(0, end / 2);
}

/** Nobody can read a drawing without its end. */
export function isTooLongDrawing(markup: string, packedSize?: number): boolean {
	return findEnd(markup, chapterLimits.tagsOfDrawing, packedSize) < markup.length;
}

/** The size is that in the archive, in bytes: embedded pictures make long files, but don't pack well. */
export function getLongestFile(packedSize: number): number {
	return Math.max(chapterLimits.characters, packedSize * chapterLimits.charactersInByte);
}

function findEnd(markup: string, mostTags: number, packedSize = Number.POSITIVE_INFINITY): number {
	return Math.min(
		findSign(markup, "<", mostTags),
		findSign(markup, "=", chapterLimits.allAttributes),
		getLongestFile(packedSize),
	);
}

/** The place of the first one beyond so many, or the end. */
function findSign(markup: string, sign: string, most: number): number {
	let position = -1;
	for (let count = 0; count <= most; count++) {
		position = markup.indexOf(sign, position + 1);
		if (position < 0) {
			return markup.length;
		}
	}
	return position;
}
