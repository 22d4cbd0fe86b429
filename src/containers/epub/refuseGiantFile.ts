import { CoreXmlError, CoreXmlErrorType } from "../../core/xml/CoreXmlError.ts";

/**
 * In tags and attributes. Browsers parse a file in one go, and these take half a second. A package that lists 50,000
 * files has as many.
 */
const mostMarks = 300_000;
/** Some have a clip for each word of a book. */
export const mostMarksInNarration = 1_000_000;
const mostCharacters = 20_000_000;
const shortestMark = 4;
/** Browsers search all attributes of an element for each that is read. */
const endlessTag = /<(?:[^<"']*(?:"[^"<]*"|'[^'<]*')){1000}/;

/** Of the files that describe a book. It throws for one that was made to keep the browser busy. */
export function refuseGiantFile(text: string, path: string, most = mostMarks): void {
	const isGiant =
		text.length > most * shortestMark && (text.length > mostCharacters || countMarks(text) > most);
	if (isGiant || endlessTag.test(text)) {
		throw new CoreXmlError(CoreXmlErrorType.DOM_PARSE_ERROR, null, `"${path}": Too long`);
	}
}

function countMarks(text: string): number {
	return text.split("<").length + text.split("=").length;
}
