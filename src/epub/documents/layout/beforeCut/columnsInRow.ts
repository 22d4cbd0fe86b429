import {
	boxOf,
	childElementCountOf,
	childElementsOf,
	clientWidthOf,
	findAll,
	isHtmlElement,
	localNameOf,
	nextElementSiblingOf,
	offsetHeightOf,
	offsetWidthOf,
	parentOf,
	previousElementSiblingOf,
	styleOf,
	textContentOf,
} from "../../../../core/dom/documentMembers.ts";
import {
	computedStyleOf,
	readPixels,
	type StyleValues,
	setImportant,
	tolerance,
	viewOf,
} from "../elementStyles.ts";
import { findHighFloat } from "./shrinkFloatingPictures.ts";

/** A column higher than this part of the page comes alone, above or below the others. */
const maxColumnHeight = 0.5;
/** The highest caption that may stand beside text, as a part of the page's height: half of the page is left to the picture. */
const maxCaptionHeight = 0.4;
/** The widest column that has text beside it, as a part of the page's width. */
export const maxColumnWidth = 0.6;
/** The widest table of code that is made smaller, as a part of the page's width. Beyond it the code would be too small to read. */
export const maxListingWidth = 1.4;
/** The longest text that counts as a caption, in characters. A high picture with one stays beside others. */
export const longestCaption = 150;
/** The longest number of a step, in characters. It may stand in a circle. */
const longestNumber = 3;
const word = /\p{L}{3}/u;
/** A picture fills its column from this part of the column's width. The rest is padding. */
const fullWidth = 0.8;
export const wholeColumn: StyleValues = { display: "block", float: "none", width: "auto" };
const hidden: StyleValues = { display: "none" };

/** Whether a box of this display puts blocks side by side. */
export function placesItems(display: string): boolean {
	return /flex|grid/.test(display);
}

/** Whether a box is a cell straight in a table: no element stands for its row. */
export function isBareCell(display: string, outerDisplay: string): boolean {
	return display === "table-cell" && outerDisplay === "table";
}

/** Whether a sibling stands beside the element. */
export function isInRow(element: Element): boolean {
	const box = boxOf(element);
	return [previousElementSiblingOf(element), nextElementSiblingOf(element)].some(
		(sibling) => sibling && isBeside(box, sibling),
	);
}

function isBeside({ top, bottom }: DOMRect, sibling: Element): boolean {
	const box = boxOf(sibling);
	return box.width > 0 && box.top + tolerance < bottom && box.bottom - tolerance > top;
}

/**
 * Pages are cut from one column of text. What stands side by side and is too high to stay together comes one below the
 * other: else pages would hold one narrow column each, and a grid would lose its order.
 */
export function stackTallColumns(root: Element): void {
	const limit = viewOf(root).innerHeight * maxColumnHeight;
	const longTexts = findLongTexts(root);
	const knownTexts = new Set<Element>(longTexts);
	const otherBoxes = findAll(root, "aside, div, section").filter((box) => !knownTexts.has(box));
	const tall = [
		...longTexts.filter((element) => offsetHeightOf(element) > limit || isWideListing(element)),
		...otherBoxes.filter(isHighBox),
	];
	const changes = new Map<HTMLElement, StyleValues>();
	for (const element of tall) {
		// Else one beside it has changed them all.
		const columns = changes.has(element) ? [] : findColumns(element, root);
		for (const [changed, values] of columns) {
			changes.set(changed, { ...changes.get(changed), ...values });
		}
	}
	for (const [element, values] of changes) {
		setImportant(element, values);
	}
}

/** In large letters, a few ingredients beside a recipe can take more than a page. */
function isHighBox(box: Element): box is HTMLElement {
	const { innerHeight, innerWidth } = viewOf(box);
	return (
		isHtmlElement(box) &&
		offsetHeightOf(box) > innerHeight &&
		offsetWidthOf(box) < innerWidth * maxColumnWidth &&
		holdsOnlyText(box)
	);
}

/** Line numbers are none: they have to stay beside their code. */
export function holdsOnlyText(element: Element): boolean {
	return word.test(textContentOf(element) ?? "") && findAll(element, "img, svg, video").length === 0;
}

/** With a column of line numbers. */
function isWideListing(row: HTMLElement): boolean {
	return (
		localNameOf(row) === "tr" &&
		offsetWidthOf(row) > viewOf(row).innerWidth * maxListingWidth &&
		Array.from(childElementsOf(row)).some(holdsLineNumbers)
	);
}

/** In document order. What is around a long text isn't read: in deep chapters that would take seconds. */
function findLongTexts(root: Element): HTMLElement[] {
	const around = new Set<Node | null>();
	return [root, ...findAll(root, "*")]
		.filter(isHtmlElement)
		.reverse()
		.filter((element) => {
			const isLong = around.has(element) || lengthOfText(element) > longestCaption;
			if (isLong) {
				around.add(parentOf(element));
			}
			return isLong;
		})
		.reverse();
}

function lengthOfText(element: Element): number {
	return textContentOf(element)?.trim().length ?? 0;
}

/** The styles that give an element and those beside it a column of their own. */
function findColumns(element: HTMLElement, root: Element): (readonly [HTMLElement, StyleValues])[] {
	const parent = parentOf(element);
	if (!isHtmlElement(parent)) {
		return [];
	}
	const { display: outerDisplay } = computedStyleOf(parent);
	if (placesItems(outerDisplay) && isInRow(element)) {
		return findStackedStyles(parent);
	}
	const { innerHeight, innerWidth } = viewOf(element);
	if (localNameOf(element) === "tr") {
		// A table that is too wide gets higher rows when it is narrowed.
		const height = offsetHeightOf(element) * Math.max(1, offsetWidthOf(element) / innerWidth);
		const isTooHigh = childElementCountOf(element) > 1 && (height > innerHeight || isWideListing(element));
		return isTooHigh
			? findTableParts(element).map((part) => [part, holdsLineNumbers(part) ? hidden : wholeColumn])
			: [];
	}
	const { cssFloat, display } = computedStyleOf(element);
	if (isBareCell(display, outerDisplay) && isInRow(element) && offsetHeightOf(element) > innerHeight) {
		const parts = [parent, ...Array.from(childElementsOf(parent)).filter(isHtmlElement)];
		return parts.map((part) => [part, wholeColumn]);
	}
	// A page that began within such a row would show what is left in the column of its first cell.
	if (display === "table-row" && offsetHeightOf(element) > innerHeight) {
		const rows = Array.from(childElementsOf(parent));
		const parts = [parent, ...rows, ...rows.flatMap((row) => Array.from(childElementsOf(row)))];
		return parts.filter(isHtmlElement).map((part) => [part, wholeColumn]);
	}
	const isColumn =
		(display === "inline-block" || (cssFloat !== "none" && !isFigure(element, root))) &&
		offsetWidthOf(element) < innerWidth * maxColumnWidth;
	if (!isColumn) {
		return [];
	}
	const shorter = [previousElementSiblingOf, nextElementSiblingOf].flatMap((step) => findRow(element, step));
	return [
		...[element, ...shorter].map((column) => [column, wholeColumn] as const),
		...findRoomFor(element, cssFloat),
	];
}

/** The floating texts beside an element, on one side: its lines would flow round them. */
function findRow(element: Element, step: (from: Element) => Element | null): HTMLElement[] {
	const next = step(element);
	const isColumn =
		isHtmlElement(next) &&
		computedStyleOf(next).cssFloat !== "none" &&
		isBeside(boxOf(element), next) &&
		holdsOnlyText(next);
	return isColumn ? [next, ...findRow(next, step)] : [];
}

/** Whether a floating picture fits on the page with its text, once `shrinkFloatingPictures` has made it smaller. */
function isFigure(float: HTMLElement, root: Element): boolean {
	const pictures = findAll(float, "img, video") as HTMLElement[];
	const picture = pictures.find((media) => findHighFloat(media, root) === float);
	const limit = viewOf(float).innerHeight * maxCaptionHeight;
	return picture !== undefined && offsetHeightOf(float) - offsetHeightOf(picture) <= limit;
}

/** Those of a listing, which would fill pages of their own. */
export function holdsLineNumbers(cell: Element): boolean {
	const next = nextElementSiblingOf(cell);
	return (
		next !== null && findAll(next, "pre").length > 0 && /^\s*1\s+2\s[\d\s]*$/.test(textContentOf(cell) ?? "")
	);
}

/** The styles that bring what a flexible box or a grid holds one below the other. */
export function findStackedStyles(row: HTMLElement): (readonly [HTMLElement, StyleValues])[] {
	// Pictures keep their sizes.
	const texts = Array.from(childElementsOf(row)).filter(isHtmlElement).filter(lengthOfText);
	const pictures = texts.flatMap((text) => findAll(text, "img") as HTMLElement[]).filter(fillsColumn);
	return [
		[row, { display: "block" }],
		...pictures.map((picture) => [picture, followColumn(picture)] as const),
		// Some are blocks only in their row: outside it, their texts would run together.
		...texts.map((text) => {
			const { display, width } = computedStyleOf(text);
			const holdsPicture = findAll(text, "img").length > 0;
			const length = lengthOfText(text);
			const breaks: StyleValues = holdsPicture && length <= longestCaption ? { "break-inside": "avoid" } : {};
			const isNumber = !holdsPicture && length <= longestNumber;
			return [text, { display, width: isNumber ? width : "auto", ...breaks }] as const;
		}),
	];
}

function fillsColumn(picture: HTMLElement): boolean {
	const column = parentOf(picture);
	const width = isHtmlElement(column) ? clientWidthOf(column) : 0;
	return width > 0 && offsetWidthOf(picture) >= width * fullWidth;
}

/** The height of a picture is written down, and `fixSqueezedPictures` may have given it the width of its cell. */
function followColumn(picture: HTMLElement): StyleValues {
	const hasCellWidth = styleOf(picture).getPropertyPriority("max-width") === "important";
	return { height: "auto", ...(hasCellWidth ? { "max-width": "100%" } : {}) };
}

/** What follows a float may have a margin as wide, and doesn't need it any more. */
function findRoomFor(element: HTMLElement, side: string): (readonly [HTMLElement, StyleValues])[] {
	const next = nextElementSiblingOf(element);
	const margin = `margin-${side}`;
	const hasRoom =
		isHtmlElement(next) &&
		readPixels(computedStyleOf(next).getPropertyValue(margin)) >= offsetWidthOf(element);
	return hasRoom ? [[next, { [margin]: "0" }]] : [];
}

/** Of the table around a row, without those inside its cells. */
function findTableParts(row: HTMLElement): HTMLElement[] {
	let table: Node | null = row;
	while (table && isHtmlElement(table) && localNameOf(table) !== "table") {
		table = parentOf(table);
	}
	const parts = isHtmlElement(table) ? [table] : [];
	for (const part of parts) {
		if (!/^t[dh]$/.test(localNameOf(part))) {
			parts.push(...Array.from(childElementsOf(part)).filter(isHtmlElement));
		}
	}
	return parts;
}
