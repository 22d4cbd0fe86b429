import { clientWidthOf, parentOf, scrollWidthOf } from "../../../core/dom/documentMembers.ts";
import { computedStyleOf, readPixels, setImportant } from "./elementStyles.ts";
import type { Rounds } from "./runInRounds.ts";

const tolerance = 1;

/**
 * Browsers don't break the lines of a formula. One that is wider than its column would be cut off, or make all text of its
 * paragraph as small as itself. Answers whether it was made smaller.
 */
export function* shrinkFormula(formula: Element, pageWidth: number): Rounds<boolean> {
	let block = parentOf(formula) as Element;
	while (computedStyleOf(block).display === "inline") {
		block = parentOf(block) as Element;
	}
	const { paddingLeft, paddingRight } = computedStyleOf(block);
	const columnWidth = clientWidthOf(block) - readPixels(paddingLeft) - readPixels(paddingRight);
	// Cells of tables are as wide as what they hold.
	const room = Math.min(columnWidth, pageWidth);
	const width = scrollWidthOf(formula);
	if (width <= room + tolerance) {
		return false;
	}
	const fontSize = readPixels(computedStyleOf(formula).fontSize);
	yield;
	setImportant(formula as HTMLElement, { "font-size": `${(fontSize * room) / width - 0.1}px` });
	return true;
}
