import {
	boxOf,
	findAll,
	firstChildOf,
	isHtmlElement,
	isText,
	nextSiblingOf,
	rootOf,
} from "../../../../core/dom/documentMembers.ts";
import { Logger } from "../../../../core/logging/Logger.ts";
import { isNonBlankText } from "../../../../core/text/whitespace.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../../EpubFormatAdapterError.ts";
import { computedStyleOf, isFarOutside, isPlaced, setImportant, tolerance } from "../elementStyles.ts";

/** What is wider than this part of the column is no ornament beside the text. */
const widestOrnament = 0.5;
/** What is shifted to the middle has a margin that takes it halfway back. */
const inColumn = {
	"margin-left": "0",
	"margin-right": "0",
	"max-width": "100%",
	left: "auto",
	right: "auto",
};

/**
 * Moves a document to the right as far as elements with negative margins stick out on the left. Pictures and coloured boxes
 * that should fill the page up to its edges stay in the column instead: all other text would lose that room to them.
 */
export function fixNegativeMargins(document: Document, selectors: readonly string[]): void {
	const root = rootOf(document) as HTMLElement | null;
	if (!root) {
		return;
	}
	// Hundreds of selectors can find the same elements.
	const elements = new Set<Element>();
	for (const selector of selectors) {
		for (const element of findMatches(root, selector)) {
			elements.add(element);
		}
	}
	const column = root.getBoundingClientRect();
	const fillers: HTMLElement[] = [];
	let largest = 0;
	for (const element of elements) {
		const { height, left, right, width } = boxOf(element);
		const overhang = column.left - left;
		const isFiller =
			overhang > 0 &&
			(right > column.right + tolerance ||
				(width > column.width * widestOrnament && findFirstText(element) === null));
		// Half of their width is a usual margin for placed boxes in the middle.
		if (isFiller && isHtmlElement(element) && !isPlaced(computedStyleOf(element))) {
			fillers.push(element);
		} else if ((width > 0 || height > 0) && !isFarOutside({ left, right }, column.width)) {
			// What isn't shown yet has no box.
			largest = Math.max(
				largest,
				overhang > 0 ? overhang : column.left - firstTextLeft(element, column.left),
			);
		}
	}
	for (const element of fillers) {
		setImportant(element, inColumn);
	}
	if (largest > 0) {
		const padding = Number.parseInt(computedStyleOf(root).paddingLeft, 10) || 0;
		root.style.setProperty("padding-left", `${padding + largest}px`);
	}
}

function findMatches(root: Element, selector: string): Element[] {
	try {
		return findAll(root, selector);
	} catch {
		const type = EpubFormatAdapterErrorType.INVALID_CSS_SELECTOR;
		Logger.logWarning(new EpubFormatAdapterError(type, selector));
		return [];
	}
}

function firstTextLeft(element: Element, defaultLeft: number): number {
	const text = findFirstText(element);
	if (!text) {
		return defaultLeft;
	}
	const range = new Range();
	range.selectNodeContents(text);
	return range.getBoundingClientRect().left;
}

function findFirstText(parent: Node): Text | null {
	for (let child = firstChildOf(parent); child; child = nextSiblingOf(child)) {
		const text = isText(child) ? isNonBlankText(child.data) && child : findFirstText(child);
		if (text) {
			return text;
		}
	}
	return null;
}
