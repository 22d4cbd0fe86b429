import {
	boxOf,
	childElementsOf,
	clientWidthOf,
	isHtmlElement,
	rootOf,
	scrollWidthOf,
} from "../../../../core/dom/documentMembers.ts";
import { findStackedStyles, isInRow, placesItems, wholeColumn } from "../beforeCut/columnsInRow.ts";
import { computedStyleOf, setImportant, tolerance } from "../elementStyles.ts";
import type { ILayoutFixer, Rounds } from "../runInRounds.ts";

/**
 * Boxes side by side that find no room on the page come one below the other. Brought back into the page each for itself,
 * they would lie upon each other.
 */
export class WideRowFixer implements ILayoutFixer {
	#isPageTooWide = false;

	init(document: Document): void {
		const root = rootOf(document);
		this.#isPageTooWide = root !== null && isTooWide(root);
	}

	*enterElement(element: Element): Rounds {
		if (!this.#isPageTooWide || !isHtmlElement(element) || !isTooWide(element)) {
			return;
		}
		const { display, overflowX } = computedStyleOf(element);
		const items = Array.from(childElementsOf(element));
		// Those without a table around them.
		const cells = display === "block" ? items.filter(isCell) : [];
		if (!(placesItems(display) || cells.length > 0) || overflowX !== "visible") {
			return;
		}
		const { left, right } = boxOf(element);
		const sticksOut = (item: Element) => {
			const box = boxOf(item);
			return box.left < left - tolerance || box.right > right + tolerance;
		};
		if (items.some((item) => sticksOut(item) && isInRow(item))) {
			const styles =
				cells.length > 0 ? cells.map((cell) => [cell, wholeColumn] as const) : findStackedStyles(element);
			yield;
			for (const [changed, values] of styles) {
				setImportant(changed, values);
			}
		}
	}
}

function isCell(element: Element): element is HTMLElement {
	return isHtmlElement(element) && computedStyleOf(element).display === "table-cell";
}

function isTooWide(element: Element): boolean {
	return scrollWidthOf(element) - clientWidthOf(element) > tolerance;
}
