import {
	childElementsOf,
	findAll,
	isElement,
	isHtmlElement,
	localNameOf,
	nextElementSiblingOf,
	parentOf,
	previousElementSiblingOf,
	textContentOf,
} from "../../../../core/dom/documentMembers.ts";
import { computedStyleOf, readPixels, setImportant } from "../elementStyles.ts";
import { longestCaption } from "./columnsInRow.ts";

/** Few books have figures as elements, but most name the class of a caption so. */
const captions =
	'p[class*="caption" i], p[class*="legend" i], div[class*="caption" i], div[class*="legend" i]';
/** Manuals have them above or below what they name. */
const formalTitles = ':is(.figure, .table, .example, .procedure) > :is(.title, [class$="-title"])';
/** Of a note whose sign stands beside its head and its text. */
const noteHeads = "tr:first-child > td[rowspan] + th";
const headings = "h1, h2, h3, h4, h5, h6";
const pictures = "img, svg, video";
/** Letters below this part of the size around them are those of a caption. */
const smallLetters = 0.95;
/** A text of so few characters fills no line, so it may be a subtitle. */
const shortText = 30;

/**
 * A caption belongs on the page of its picture, below or above it, and those of a table, like its head, on that of its first
 * rows. A heading with no more than a dedication or one line of a poem is as lonely as without.
 */
export function keepCaptions(root: Element): void {
	// Pictures of a long chapter are there before their captions.
	const parts = [previousElementSiblingOf(root), root].filter((part) => part !== null);
	const heads = [
		...parts.flatMap((part) => findIn(part, pictures)).flatMap(findPictureWithCaption),
		...findIn(root, "caption, thead"),
		...findIn(root, "tr:first-of-type > th:first-child").flatMap(findHeadRow),
		...findIn(root, headings).flatMap(findShortText),
		...findIn(root, formalTitles).map((title) =>
			nextElementSiblingOf(title) ? title : previousElementSiblingOf(title),
		),
		...findIn(root, noteHeads).map(parentOf),
	].filter(isHtmlElement);
	// A title page, say, ends where the book demands it.
	const free = heads.filter((head) => computedStyleOf(head).breakAfter === "auto");
	for (const head of free) {
		setImportant(head, { "break-after": "avoid" });
	}
	for (const caption of findIn(root, captions) as HTMLElement[]) {
		const previous = previousElementSiblingOf(caption);
		const upper = isPicture(previous) ? previous : isPicture(nextElementSiblingOf(caption)) ? caption : null;
		if (upper) {
			setImportant(upper as HTMLElement, { "break-after": "avoid" });
		}
	}
}

/** Of a long chapter, each block is laid out for itself. */
function findIn(root: Element, selector: string): Element[] {
	const found = findAll(root, selector);
	return Element.prototype.matches.call(root, selector) ? [root, ...found] : found;
}

/** Whatever its class is called, a short text in smaller letters below a picture belongs to it. */
function findPictureWithCaption(picture: Element): Element[] {
	let block = picture;
	for (
		let parent = parentOf(block);
		isElement(parent) && holdsOnly(parent, block);
		parent = parentOf(block)
	) {
		block = parent;
	}
	const next = nextElementSiblingOf(block);
	const parent = parentOf(block);
	if (!isHtmlElement(block) || block === picture || !next || !isElement(parent)) {
		return [];
	}
	const length = textContentOf(next)?.trim().length ?? 0;
	const isSmall = () =>
		readPixels(computedStyleOf(next).fontSize) < readPixels(computedStyleOf(parent).fontSize) * smallLetters;
	return length > 0 && length <= longestCaption && isSmall() ? [block] : [];
}

/** Thousands of pictures may stand side by side, and browsers would count the children of their parent for each. */
function holdsOnly(parent: Element, child: Element): boolean {
	return (
		!previousElementSiblingOf(child) &&
		!nextElementSiblingOf(child) &&
		localNameOf(parent) !== "body" &&
		!textContentOf(parent)?.trim()
	);
}

/** Most tables have no element for their head. */
function findHeadRow(cell: Element): Element[] {
	const row = parentOf(cell);
	const isHead =
		isElement(row) && Array.from(childElementsOf(row)).every((other) => localNameOf(other) === "th");
	return isHead && nextElementSiblingOf(row) ? [row] : [];
}

function findShortText(heading: Element): Element[] {
	const next = nextElementSiblingOf(heading);
	const length = next && localNameOf(next) === "p" ? (textContentOf(next)?.trim().length ?? 0) : 0;
	if (!next || length === 0 || length > longestCaption || !nextElementSiblingOf(next)) {
		return [];
	}
	return length <= shortText || /center|right|end/.test(computedStyleOf(next).textAlign) ? [next] : [];
}

function isPicture(element: Element | null): boolean {
	return (
		element !== null &&
		textContentOf(element)?.trim() === "" &&
		(pictures.split(", ").includes(localNameOf(element)) || findAll(element, pictures).length > 0)
	);
}
