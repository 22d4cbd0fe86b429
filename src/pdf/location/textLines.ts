import type { ISelector } from "../../core/locators/ISelector.ts";
import { edgesOf, PdfFragmentSelector, type PdfRect, unite } from "../PdfFragmentSelector.ts";
import type { PdfPoint } from "./PdfPagePosition.ts";

/** Of a text on several lines, in their order; empty for other places. */
export function getTextLines(selectors: readonly ISelector[]): PdfRect[] {
	const fragments = selectors.filter((selector) => selector instanceof PdfFragmentSelector);
	const pageNumber = fragments[0]?.getPageNumber();
	const lines = fragments
		.filter((fragment) => pageNumber && fragment.getPageNumber() === pageNumber)
		.flatMap((fragment) => fragment.getHighlight() ?? []);
	// Where only their starts or ends are left, the first of them is meant.
	return lines.length > 1 && lines.some(hasSize) ? lines : [];
}

/** The last line may stand in another column, above the first: a text ends below and behind all of its lines. */
export function getLinesEnd(first: PdfRect, others: readonly PdfRect[]): PdfPoint | null {
	const box = others.reduce(unite, first);
	const { right, bottom } = edgesOf(box);
	return hasSize(box) ? { x: right, y: bottom } : null;
}

function hasSize({ width, height }: PdfRect): boolean {
	return width > 0 || height > 0;
}
