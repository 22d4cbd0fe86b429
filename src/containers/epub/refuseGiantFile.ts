import { CoreXmlError, CoreXmlErrorType } from "../../core/xml/CoreXmlError.ts";

/**
 * In tags and attributes. Browsers parse a file in one go, and these take half a second. A package that lists 50,000
 * files has as many.
 */
const mostMarks = 300_000;
/** Some have a clip for each word of a book. */
export const mostMarksInNarration = 1_000_000;
/** Of a file that has more of them than bytes in the archive: to repeat one costs none. Honest files have up to one in a byte. */
const marksWithoutBytes = 150_000;
const marksInByte = 3;
const mostCharacters = 20_000_000;
const shortestMark = 4;
/** Browsers search all attributes of an element for each that is read. */
const endlessTag = /<(?:[^<"']*(?:"[^"<]*"|'[^'<]*')){1000}/;

/** Of the files that describe a book. It throws for one that was made to keep the browser busy. */
export function refuseGiantFile(
	text: string,
	path: string,
	packedSize = Number.POSITIVE_INFINITY,
	mostEver = mostMarks,
): void {
	const most = Math.min(mostEver, Math.max(marksWithoutBytes, packedSize * marksInByte));
	const isGiant =
		text.length > most * shortestMark && (text.length > mostCharacters || countMarks(text) > most);
	if (isGiant || endlessTag.test(text)) {
		throw new CoreXmlError(CoreXmlErrorType.DOM_PARSE_ERROR, null, `"${path}": Too long`);
	}
}

function countMarks(text: string): number {
	return text.split("<").length + text.split("=").length;
}
