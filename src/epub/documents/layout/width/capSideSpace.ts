import { boxOf, findAll, rootOf, styleOf } from "../../../../core/dom/documentMembers.ts";
import { contentRootOf } from "../../dom/domPositions.ts";
import {
	computedStyleOf,
	isPlaced,
	isSeen,
	readPixels,
	setImportant,
	tryImportant,
	viewOf,
} from "../elementStyles.ts";
import { isNumber } from "../overlaps/isNumber.ts";

/** The widest margin on each side, as a part of the page's width, and above and below as one of its height. */
const maxShare = 0.1;

/** Of the page's height, above the first text of a chapter: a title may stand further down than a text. */
const maxShareAboveStart = 0.2;

/** In letter heights. The numbers of lines and verses stand nearer to each other than those of printed pages. */
const nearestPages = 15;

/** Margins made for wide screens leave the text no room on a phone. */
export function capSideSpace(document: Document): void {
	const elements = new Set([rootOf(document), contentRootOf(document)]);
	for (const element of elements) {
		if (element) {
			capSides(element as HTMLElement);
		}
	}
}

/**
 * For documents that are cut into pages. Space above the body is for the chapter's first page, but that of the root
 * element is on all of them. Below a text the page ends anyway.
 */
export function capEndSpace(document: Document): void {
	const root = rootOf(document) as HTMLElement | null;
	const contentRoot = contentRootOf(document) as HTMLElement | null;
	if (contentRoot) {
		capEnds(contentRoot, contentRoot === root ? maxShare : maxShareAboveStart);
	}
	if (root && root !== contentRoot) {
		capEnds(root, maxShare);
	}
}

function capEnds(element: HTMLElement, topShare: number): void {
	const limit = viewOf(element).innerHeight * topShare;
	const computed = computedStyleOf(element);
	const margin = readPixels(computed.marginTop);
	const padding = readPixels(computed.paddingTop);
	const spaceBelow =
		readPixels(computed.borderBottomWidth) > 0 ? ["margin-bottom"] : ["margin-bottom", "padding-bottom"];
	const values = spaceBelow
		.filter((name) => readPixels(computed.getPropertyValue(name)) > 0)
		.map((name) => [name, "0"]);
	if (margin + padding > limit) {
		// Not as important: later pages take it away.
		const style = styleOf(element);
		const newMargin = Math.min(margin, limit);
		style.setProperty("margin-top", `${newMargin}px`);
		style.setProperty("padding-top", `${Math.min(padding, limit - newMargin)}px`);
	}
	setImportant(element, Object.fromEntries(values));
}

function capSides(element: HTMLElement): void {
	const limit = viewOf(element).innerWidth * maxShare;
	const style = computedStyleOf(element);
	const values: Record<string, string> = {};
	for (const side of ["left", "right"]) {
		const margin = readPixels(style.getPropertyValue(`margin-${side}`));
		const padding = readPixels(style.getPropertyValue(`padding-${side}`));
		if (margin + padding > limit) {
			const newMargin = Math.min(margin, limit);
			values[`margin-${side}`] = `${newMargin}px`;
			values[`padding-${side}`] = `${Math.min(padding, limit - newMargin)}px`;
		}
	}
	if (Object.keys(values).length === 0) {
		return;
	}
	const column = readColumn(element);
	const parts = findAll(element, "*").filter((part) => isBeside(part, column) && isNote(part));
	const numbers = parts.filter((part) => isPlaced(computedStyleOf(part)) && isNumber(part));
	const notes = areOfPages(numbers) ? parts.filter((part) => !numbers.includes(part)) : parts;
	const restore = tryImportant(element, values);
	const newColumn = readColumn(element);
	// A column of a fixed width stands in the middle, and notes may need the margin: they would lie on the text.
	if (newColumn.width <= column.width || !notes.every((note) => isBeside(note, newColumn))) {
		restore();
	}
}

/** Where the text stands. */
export function readColumn(element: HTMLElement): DOMRect {
	const { paddingLeft, paddingRight } = computedStyleOf(element);
	const { left, width } = boxOf(element);
	const start = readPixels(paddingLeft);
	return new DOMRect(left + start, 0, width - start - readPixels(paddingRight));
}

/** The numbers of printed pages find a place in any margin. Those of lines would push each fifth line of a poem aside. */
function areOfPages(numbers: readonly Element[]): boolean {
	const [first, last] = [numbers[0], numbers[numbers.length - 1]];
	if (!first || !last || first === last) {
		return true;
	}
	const distance = (boxOf(last).top - boxOf(first).top) / (numbers.length - 1);
	return distance > readPixels(computedStyleOf(first).fontSize) * nearestPages;
}

/** Words that are too long for their column stand beside it, too, and so do floats in a wide box. */
function isNote(element: Element): boolean {
	const style = computedStyleOf(element);
	if (isPlaced(style)) {
		return isSeen(element, style);
	}
	const shifts = [style.marginLeft, style.marginRight, style.left, style.right];
	return style.cssFloat !== "none" && shifts.some((shift) => readPixels(shift) < 0);
}

/** Whether an element stands in the margin, and on the page. */
function isBeside(element: Element, column: DOMRect): boolean {
	const { left, right, width } = boxOf(element);
	const isOnPage = width > 0 && left >= 0 && right <= viewOf(element).innerWidth;
	return isOnPage && (right <= column.left || left >= column.right);
}
