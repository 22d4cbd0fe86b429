import { Logger } from "../logging/Logger.ts";

/** Those that HTML doesn't end by itself. */
const countedTag =
	/<(\/?)(?!(?:area|base|body|br|col|colgroup|d[dt]|embed|head|hr|html|img|input|li|link|meta|option|p|param|r[pt]|source|t[dhr]|tbody|tfoot|thead|track|wbr)\b)[a-z]/gi;
/** Chapters written with care have fewer open elements at any place. */
const fewOpen = 100;
/** Parsers go through all open elements again and again. */
const mostOpen = 5000;
const pieceLength = 1000;
/** Formats that were never ended are repeated in each paragraph. */
const elementsForCharacter = 0.5;
const fewElements = 10_000;

/**
 * Reads HTML whose elements mostly don't end. A few lines of it can make millions of elements, so it is read piece by
 * piece, and no further than a browser can bear. Null for all other texts, which parsers read in one go.
 */
export function parseTagSoup(text: string): Document | null {
	const { mostAtOnce, end } = countOpen(text);
	if (mostAtOnce <= fewOpen) {
		return null;
	}
	const soup = document.implementation.createHTMLDocument();
	const elements = Document.prototype.getElementsByTagName.call(soup, "*");
	let position = 0;
	// Takes away what a new document holds.
	(Document.prototype.open as () => Document).call(soup);
	do {
		Document.prototype.write.call(soup, text.slice(position, Math.min(position + pieceLength, end)));
		position += pieceLength;
	} while (position < end && elements.length <= fewElements + position * elementsForCharacter);
	Document.prototype.close.call(soup);
	if (Math.min(position, end) < text.length) {
		Logger.logWarning("A chapter has too many elements without an end: it ends before them");
	}
	return soup;
}

/** How many elements are open at once, and where they become too many. */
function countOpen(text: string): { mostAtOnce: number; end: number } {
	let open = 0;
	let mostAtOnce = 0;
	for (const { 1: slash, index } of text.matchAll(countedTag)) {
		open = slash ? Math.max(0, open - 1) : open + 1;
		mostAtOnce = Math.max(mostAtOnce, open);
		if (open > mostOpen) {
			return { mostAtOnce, end: index };
		}
	}
	return { mostAtOnce, end: text.length };
}
