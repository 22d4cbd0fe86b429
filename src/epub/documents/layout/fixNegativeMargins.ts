/*
 * Gathers what the selectors match, measures how far boxes or their first texts start to the left
 * of the root, and widens the root's left padding by the largest distance. The work pauses after
 * each selector and each element, and the padding is written only once everything is measured.
 */
import {
	boxOf,
	findAll,
	firstChildOf,
	isText,
	nextSiblingOf,
	rootOf,
} from "../../../core/dom/documentMembers.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import { isNonBlankText } from "../../../core/text/whitespace.ts";
import type { StepwiseWork } from "../../../engine/support/BackgroundWork.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../EpubFormatAdapterError.ts";
import { computedStyleOf } from "./elementStyles.ts";

/** Moves a document to the right as far as elements with negative margins stick out on the left. */
export function* fixNegativeMargins(document: Document, selectors: readonly string[]): StepwiseWork<void> {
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
		yield;
	}
	const rootLeft = root.getBoundingClientRect().left;
	let largest = 0;
	for (const element of elements) {
		const { height, left, width } = boxOf(element);
		// What isn't shown yet has no box.
		if (width > 0 || height > 0) {
			const overhang = rootLeft - left;
			// A box within the root can hold text that sticks out: with the root at 0 and the box
			// at 10, text at -15 counts as 15. Without text, the result is 0.
			largest = Math.max(largest, overhang > 0 ? overhang : rootLeft - firstTextLeft(element, rootLeft));
		}
		yield;
	}
	if (largest > 0) {
		// The book's own padding stays: 20 pixels and an overhang of 15 make 35.
		const padding = Number.parseInt(computedStyleOf(root).paddingLeft, 10) || 0;
		root.style.setProperty("padding-left", `${padding + largest}px`);
	}
}

function findMatches(root: Element, selector: string): Element[] {
	try {
		return findAll(root, selector);
	} catch {
		// One selector that the browser rejects must not stop the others.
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
		// Blank text gives false, so the search goes on with the next sibling, in reading order.
		const text = isText(child) ? isNonBlankText(child.data) && child : findFirstText(child);
		if (text) {
			return text;
		}
	}
	return null;
}
