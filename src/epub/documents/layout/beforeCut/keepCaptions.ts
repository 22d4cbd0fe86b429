import {
	childElementCountOf,
	childElementsOf,
	findAll,
	firstElementChildOf,
	getAttribute,
	isElement,
	isHtmlElement,
	localNameOf,
	nextElementSiblingOf,
	parentOf,
	previousElementSiblingOf,
	textContentOf,
	walkTexts,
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
/** In characters. Captions of scholarly books and encyclopedias tell a whole story. */
const longestText = 400;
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
		...findIn(root, "table").flatMap(findTitleAbove),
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

/** Whatever its class is called, a text unlike others below a picture belongs to it, and so does one that shares its box. */
function findPictureWithCaption(picture: Element): Element[] {
	const block = findOutermost(picture, holdsOnly);
	const next = nextElementSiblingOf(block);
	const parent = parentOf(block);
	if (
		!next ||
		!isElement(parent) ||
		/^h\d$/.test(localNameOf(next)) ||
		!isShort(next) ||
		isAbovePicture(next, previousElementSiblingOf(block), parent)
	) {
		return [];
	}
	const isInBox =
		localNameOf(parent) !== "body" && isShort(parent) && computedStyleOf(next).display !== "inline";
	return isInBox || (block !== picture && isUnlike(next, parent)) ? [block] : [];
}

/** Whether a text belongs to the picture below it, as in books for children: the texts are alike, and a picture ends them. */
function isAbovePicture(text: Element, previousText: Element | null, parent: Element): boolean {
	const last = childElementsOf(parent)[childElementCountOf(parent) - 1] ?? null;
	return (
		previousText !== null &&
		localNameOf(previousText) === localNameOf(text) &&
		getAttribute(previousText, "class") === getAttribute(text, "class") &&
		isPicture(nextElementSiblingOf(text)) &&
		isPicture(last)
	);
}

function findTitleAbove(table: Element): Element[] {
	const block = findOutermost(table, (_, child) => !previousElementSiblingOf(child));
	const title = previousElementSiblingOf(block);
	const parent = parentOf(block);
	if (!title || !isElement(parent) || !/^(?:p|div)$/.test(localNameOf(title)) || !isShort(title)) {
		return [];
	}
	const isTitle = Element.prototype.matches.call(title, captions) || isUnlike(title, parent);
	return isTitle && !isPicture(previousElementSiblingOf(title)) ? [title] : [];
}

/** The highest box within the body that the element leads to, over parents that count as its own. */
function findOutermost(element: Element, isOwn: (parent: Element, child: Element) => boolean): Element {
	const parent = parentOf(element);
	return isElement(parent) && localNameOf(parent) !== "body" && isOwn(parent, element)
		? findOutermost(parent, isOwn)
		: element;
}

/** Reads no more than it takes: a parent may hold the whole chapter, with a thousand pictures. */
function isShort(element: Element): boolean {
	let length = 0;
	for (const { data } of walkTexts(element)) {
		length += data.trim().length;
		if (length > longestText) {
			return false;
		}
	}
	return length > 0;
}

/** Whether a text is small, italic, bold or centred, and what stands around it isn't. Large ones are titles, as behind a cover. */
function isUnlike(element: Element, parent: Element): boolean {
	const text = textContentOf(element)?.trim();
	let inner = element;
	for (
		let child = firstElementChildOf(inner);
		child && textContentOf(child)?.trim() === text;
		child = firstElementChildOf(inner)
	) {
		inner = child;
	}
	const style = computedStyleOf(inner);
	const around = computedStyleOf(parent);
	const scale = readPixels(style.fontSize) / readPixels(around.fontSize);
	return (
		scale < smallLetters ||
		(scale <= 1 &&
			(style.fontStyle !== around.fontStyle ||
				style.fontWeight !== around.fontWeight ||
				(/center/.test(style.textAlign) && !/center/.test(around.textAlign))))
	);
}

/** Thousands of pictures may stand side by side, and browsers would count the children of their parent for each. */
function holdsOnly(parent: Element, child: Element): boolean {
	return !previousElementSiblingOf(child) && !nextElementSiblingOf(child) && !textContentOf(parent)?.trim();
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
