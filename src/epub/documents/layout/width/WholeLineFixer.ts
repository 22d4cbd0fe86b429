import {
	childNodesOf,
	clientWidthOf,
	createRange,
	findAll,
	isHtmlElement,
	isText,
	localNameOf,
	offsetWidthOf,
	parentOf,
	scrollWidthOf,
} from "../../../../core/dom/documentMembers.ts";
import { nextNode } from "../../geometry/nodeOrder.ts";
import { maxListingWidth } from "../beforeCut/columnsInRow.ts";
import { computedStyleOf, readPixels, type StyleValues, setImportant, viewOf } from "../elementStyles.ts";
import type { ILayoutFixer, Rounds } from "../runInRounds.ts";

const textBlock = /^(?:dd|dt|figcaption|h[1-6]|li|p)$/;
/** They mostly hold other blocks, which are asked themselves. */
const container = /^(?:article|aside|blockquote|body|div|section)$/;
const phrases = ":is(a, code, kbd, samp, span, tt)";
const keepsLines = /^(?:pre|nowrap)$/;
/** Lines that begin with their number may stand left of the listing, where what goes on below them would be cut off. */
const openLine = { display: "inline", left: "0" };
const noBreakSpace = /[\u00a0\u202f]/g;
/** Of a word and the space that keeps the next one in its line. Signs stay with their words. */
const gluedWord = /[\p{L}\p{N}][\u00a0\u202f]+(?=[\p{L}\p{N}])/gu;

/** Lets lines end within what a book keeps whole, code above all, where it is wider than the page. All would get tiny else. */
export class WholeLineFixer implements ILayoutFixer {
	*enterElement(element: Element): Rounds {
		if (!isHtmlElement(element)) {
			return;
		}
		const name = localNameOf(element);
		if (name === "table" && offsetWidthOf(element) > viewOf(element).innerWidth * maxListingWidth) {
			const lines = findAll(element, "td").filter((cell) => computedStyleOf(cell).whiteSpace === "pre");
			yield;
			for (const line of lines) {
				setImportant(line as HTMLElement, { "white-space": "pre-wrap" });
			}
			return;
		}
		const isListing = name === "pre";
		const isAsked = isListing || textBlock.test(name) || container.test(name);
		if (!isAsked || scrollWidthOf(element) <= clientWidthOf(element)) {
			return;
		}
		const changes = isListing ? findBoxedLines(element) : findLongPhrases(element);
		const texts = isListing ? [] : findGluedWords(element);
		yield;
		for (const [part, values] of changes) {
			setImportant(part, values);
		}
		for (const [text, looseText] of texts) {
			text.data = looseText;
		}
	}
}

type Changes = (readonly [HTMLElement, StyleValues])[];

/** Coloured code may have a box for each line, or say once more that its lines stay whole. */
function findBoxedLines(listing: Element): Changes {
	const width = clientWidthOf(listing);
	const parts = findAll(listing, ":scope > *, :scope > code > *").filter(isHtmlElement);
	const isLong = (part: HTMLElement) =>
		offsetWidthOf(part) > width && computedStyleOf(part).display === "inline-block";
	const isOneLong = parts.some(isLong);
	return parts.flatMap((part) => {
		const { display, left, whiteSpace } = computedStyleOf(part);
		// With their numbers, all begin at the same place.
		const isBox = isLong(part) || (isOneLong && display === "inline-block" && readPixels(left) < 0);
		const isWhole = parentOf(part) === listing && keepsLines.test(whiteSpace);
		return isBox || isWhole
			? [[part, { "white-space": "inherit", ...(isBox ? openLine : {}) }] as const]
			: [];
	});
}

function findLongPhrases(block: Element): Changes {
	const width = clientWidthOf(block);
	return findAll(block, container.test(localNameOf(block)) ? `:scope > ${phrases}` : phrases)
		.filter(isHtmlElement)
		.filter((part) => offsetWidthOf(part) > width && computedStyleOf(part).whiteSpace === "nowrap")
		.map((part) => [part, { "white-space": "normal" }]);
}

/** Texts with words that stand in one line and don't fit into it, and how they read with plain spaces between these. */
function findGluedWords(block: Element): (readonly [Text, string])[] {
	const width = clientWidthOf(block);
	const texts = textsOf(block).filter(({ data }) => data.search(gluedWord) >= 0);
	return texts.flatMap((text) => {
		const range = createRange(text.ownerDocument);
		const looseText = text.data.replace(/[^ \t\r\n]+/g, (line, start: number) => {
			const looseLine = line.replace(gluedWord, (word) => word.replace(noBreakSpace, " "));
			if (looseLine === line) {
				return line;
			}
			range.setStart(text, start);
			range.setEnd(text, start + line.length);
			return range.getBoundingClientRect().width > width ? looseLine : line;
		});
		return looseText === text.data ? [] : [[text, looseText] as const];
	});
}

function textsOf(block: Element): Text[] {
	if (container.test(localNameOf(block))) {
		return Array.from(childNodesOf(block)).filter(isText);
	}
	const texts: Text[] = [];
	for (let node = nextNode(block, block); node; node = nextNode(node, block)) {
		if (isText(node)) {
			texts.push(node);
		}
	}
	return texts;
}
