import {
	isElement,
	isText,
	lastChildOf,
	localNameOf,
	previousSiblingOf,
	rootOf,
} from "../dom/documentMembers.ts";
import { Logger } from "../logging/Logger.ts";
import { countTags } from "./countTags.ts";
import { isDeep } from "./limitDepth.ts";

/**
 * Formats that were never ended are repeated in each paragraph, if their tags differ. The group is found in tags that
 * can be compared: others may go on behind a ">" in quotes.
 */
const formatTag =
	/<(?:b|big|code|em|font|i|nobr|s|small|strike|strong|tt|u)(?=[\s/>])((?:\s+[\w:-]+=(?:"[^"]*"|'[^']*'|[^\s"'<>]+))*\s*>)?/gi;
/** Copies of formats that a text can ask for, beside one for each of its characters. */
const fewCopies = 200_000;
/** Parsers go through all open elements again and again. */
const mostInDepth = 10_000;
const pieceLength = 16_000;
const pieceWithFormats = 1000;
const elementsForCharacter = 0.5;
const fewElements = 10_000;
/**
 * Tags that mean nothing, such as ends of what never began, part no text. Browsers copy all of it for each, and take a
 * millisecond where it is longer than a novel.
 */
const longText = 200_000;
const mostCopied = 200_000_000;

/**
 * Reads long HTML, whose elements may never end. A few lines of it can make millions of elements, so it is read piece by
 * piece, and no further than a browser can bear. Null for all other texts, which parsers read in one go.
 */
export function parseTagSoup(markup: string): Document | null {
	const tags = countTags(markup);
	const hasFormats = tags * countFormats(markup) > fewCopies + markup.length;
	const mayCopyText = markup.length > longText && tags * markup.length > mostCopied;
	if (tags <= mostInDepth && !hasFormats && !mayCopyText) {
		return null;
	}
	// No list of elements has those inside a template.
	const text = markup.replace(/(<\/?)template\b/gi, "$1noframes");
	const soup = document.implementation.createHTMLDocument();
	const elements = Document.prototype.getElementsByTagName.call(soup, "*");
	const length = hasFormats ? pieceWithFormats : pieceLength;
	let position = 0;
	let tagsInDepth = 0;
	let copied = 0;
	// Takes away what a new document holds.
	(Document.prototype.open as () => Document).call(soup);
	do {
		const piece = text.slice(position, position + length);
		Document.prototype.write.call(soup, piece);
		position += length;
		tagsInDepth += isDeep(elements) ? countTags(piece) : 0;
		const grownText = measureLastText(soup);
		copied += grownText > length ? countTags(piece) * grownText : 0;
	} while (
		position < text.length &&
		tagsInDepth <= mostInDepth &&
		copied <= mostCopied &&
		elements.length <= fewElements + position * elementsForCharacter
	);
	Document.prototype.close.call(soup);
	if (position < text.length) {
		Logger.logWarning("A chapter has too many elements without an end: it ends before them");
	}
	return soup;
}

/** To which a parser adds what comes next. In a table without cells it is the one before the table. */
function measureLastText(soup: Document): number {
	let length = 0;
	for (let node: Node | null = rootOf(soup); node; node = lastChildOf(node)) {
		const text = isElement(node) && localNameOf(node) === "table" ? previousSiblingOf(node) : node;
		length = Math.max(length, isText(text) ? text.length : 0);
	}
	return length;
}

function countFormats(text: string): number {
	const comparable = new Set<string>();
	let others = 0;
	for (const [tag, isComparable] of text.matchAll(formatTag)) {
		if (isComparable) {
			comparable.add(tag);
		} else {
			others++;
		}
	}
	return comparable.size + others;
}
