import { childNodesOf, isElement, isHtmlElement, localNameOf } from "../../../core/dom/documentMembers.ts";
import { computedStyleOf, setImportant } from "./elementStyles.ts";
import type { ILayoutFixer, Rounds } from "./runInRounds.ts";

/** Gives the columns of a table the widths they have now, so that a part of it on another page looks alike. */
export class TableLayoutFixer implements ILayoutFixer {
	*leaveElement(element: Element): Rounds {
		if (localNameOf(element) !== "table" || !isHtmlElement(element)) {
			return;
		}
		const cells = findCells(element).map((cell) => ({ cell, width: computedStyleOf(cell).width || "auto" }));
		const { width: tableWidth } = computedStyleOf(element);
		yield;
		// In a table that is wider than its column the widths of the cells are mere wishes.
		setImportant(element, { "table-layout": "fixed", "min-width": tableWidth });
		for (const { cell, width } of cells) {
			setImportant(cell, { width });
		}
	}
}

/** Without those of tables inside cells. */
function findCells(container: Element): HTMLElement[] {
	return Array.from(childNodesOf(container)).flatMap((child) => {
		if (!isElement(child) || !isHtmlElement(child)) {
			return [];
		}
		const name = localNameOf(child);
		return name === "td" || name === "th" ? [child] : findCells(child);
	});
}
