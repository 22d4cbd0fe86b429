import { rootOf } from "../../../core/dom/documentMembers.ts";
import { contentRootOf } from "../dom/domPositions.ts";
import { computedStyleOf, readPixels, tryImportant, viewOf } from "./elementStyles.ts";

/** Of the page's width, on each side. */
const maxShare = 0.1;

/** Margins made for wide screens leave the text no room on a phone. */
export function capSideSpace(document: Document): void {
	const elements = new Set([rootOf(document), contentRootOf(document)]);
	for (const element of elements) {
		if (element) {
			capSides(element as HTMLElement);
		}
	}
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
	const width = readContentWidth(element);
	const restore = tryImportant(element, values);
	if (readContentWidth(element) <= width) {
		// A column of a fixed width stands in the middle.
		restore();
	}
}

function readContentWidth(element: HTMLElement): number {
	const { paddingLeft, paddingRight } = computedStyleOf(element);
	return element.getBoundingClientRect().width - readPixels(paddingLeft) - readPixels(paddingRight);
}
