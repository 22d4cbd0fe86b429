import {
	childElementsOf,
	cloneNode,
	insertNode,
	isHtmlElement,
	localNameOf,
	setAttribute,
} from "../../../core/dom/documentMembers.ts";

interface PlacedCell {
	readonly cell: HTMLTableCellElement;
	readonly column: number;
	readonly columns: number;
	/** That the cell still covers. */
	readonly rows: number;
}

/** What a page took off a group of rows. */
export interface RowsCutOff {
	readonly rows: readonly Element[];
	/** The piece of a row that was itself cut: the last of the rows, with all its cells up to the break. */
	readonly cutRow: Element | null;
	/** The last cell of that piece, if the break goes through it. */
	readonly cutCell: Element | null;
}

export function rowsOf(group: Element): Element[] {
	return Array.from(childElementsOf(group)).filter((child) => localNameOf(child) === "tr");
}

/**
 * Cells that reach into what is left go on there, empty, or those beside them would change columns. Answers the new ones,
 * which stand in the first row.
 */
export function continueCells(cutOff: RowsCutOff, row: Element): Element[] {
	let own = cellsOf(row);
	let column = 0;
	return findCellsAcross(cutOff).map((across) => {
		while (own[0] && column < across.column) {
			column += own[0].colSpan;
			own = own.slice(1);
		}
		const cell = cloneNode(across.cell, false);
		setAttribute(cell, "rowspan", String(Number.isFinite(across.rows) ? across.rows : 0));
		insertNode(row, cell, own[0] ?? null);
		column = across.column + across.columns;
		return cell;
	});
}

/** The cells that cover a part of the row behind the break, from left to right. */
function findCellsAcross({ rows, cutRow, cutCell }: RowsCutOff): PlacedCell[] {
	let across: PlacedCell[] = [];
	for (const row of rows) {
		const placed = [...across, ...placeCells(row, across)].sort((a, b) => a.column - b.column);
		across =
			row === cutRow
				? placed.filter(({ cell }) => cell !== cutCell)
				: placed.map((cell) => ({ ...cell, rows: cell.rows - 1 })).filter((cell) => cell.rows > 0);
	}
	return across;
}

function placeCells(row: Element, above: readonly PlacedCell[]): PlacedCell[] {
	let column = 0;
	return cellsOf(row).map((cell) => {
		for (const other of above) {
			if (other.column <= column && column < other.column + other.columns) {
				column = other.column + other.columns;
			}
		}
		const placed = { cell, column, columns: cell.colSpan, rows: cell.rowSpan || Number.POSITIVE_INFINITY };
		column += placed.columns;
		return placed;
	});
}

function cellsOf(row: Element): HTMLTableCellElement[] {
	return Array.from(childElementsOf(row)).filter(
		(child): child is HTMLTableCellElement => isHtmlElement(child) && /^t[dh]$/.test(localNameOf(child)),
	);
}
