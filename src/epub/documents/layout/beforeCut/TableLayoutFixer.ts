import {
	boxOf,
	childElementCountOf,
	childElementsOf,
	childNodesOf,
	countAll,
	findAll,
	getAttribute,
	isElement,
	isHtmlElement,
	localNameOf,
} from "../../../../core/dom/documentMembers.ts";
import { computedStyleOf, readPixels, setImportant } from "../elementStyles.ts";
import type { ILayoutFixer, Rounds } from "../runInRounds.ts";

/** Gives the columns of a table the widths they have now, so that a part of it on another page looks alike. */
export class TableLayoutFixer implements ILayoutFixer {
	*leaveElement(element: Element): Rounds {
		if (localNameOf(element) !== "table" || !isHtmlElement(element)) {
			return;
		}
		const cells = findCells(element);
		const cellWidths = cells.map((cell) => computedStyleOf(cell).width || "auto");
		const { width: tableWidth } = computedStyleOf(element);
		const columns = findAll(element, ":scope > col, :scope > colgroup > col").filter(isHtmlElement);
		const columnWidths = columns.length > 0 ? measureColumns(element, columns) : [];
		yield;
		// In a table that is wider than its column the widths of the cells are mere wishes.
		setImportant(element, { "table-layout": "fixed", "min-width": tableWidth });
		for (const [index, cell] of cells.entries()) {
			setImportant(cell, { width: cellWidths[index] ?? "auto" });
		}
		for (const [index, width] of columnWidths.entries()) {
			setImportant(columns[index] as HTMLElement, { width: `${width}px` });
		}
	}
}

/**
 * What the book says of its columns would count more than the widths of the cells, though a long word may have made one
 * wider. Empty where no row has a cell for each of them.
 */
function measureColumns(table: HTMLElement, columns: readonly HTMLElement[]): number[] {
	const areSingle = columns.every((column) => (getAttribute(column, "span") ?? "1") === "1");
	const row = findAll(table, ":scope > tr, :scope > * > tr").find(
		(row) =>
			childElementCountOf(row) === columns.length &&
			countAll(row, ":scope > [colspan]:not([colspan='1'])") === 0,
	);
	const scale = boxOf(table).width / readPixels(computedStyleOf(table).width) || 1;
	return row && areSingle ? Array.from(childElementsOf(row), (cell) => boxOf(cell).width / scale) : [];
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
