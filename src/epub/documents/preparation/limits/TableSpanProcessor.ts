/*
 * Limits the spans of table cells, columns and formula cells while a document is walked. Formula
 * cells and columns are settled as they are entered. Table cells have to wait for `finish`, since
 * their limit depends on how many rows follow, so `enterElement` only collects the parents of
 * their rows. Formula cells and table cells draw on one count of covered places, which runs
 * through the whole document.
 */
import {
	childElementsOf,
	getAttribute,
	hasAttribute,
	isHtmlElement,
	localNameOf,
	parentOf,
	removeAttribute,
	setAttribute,
} from "../../../../core/dom/documentMembers.ts";
import type { IDocumentProcessor } from "../ContentDocumentTransformer.ts";
import { chapterLimits } from "./chapterLimits.ts";

/** Cuts cells to the rows that there are, and rows to as many columns as browsers can lay out. */
export class TableSpanProcessor implements IDocumentProcessor {
	/** What holds rows with cells that span others. */
	readonly #groups = new Set<Element>();
	#coveredPlaces = 0;
	/**
	 * Counted apart from the covered places, though measured against the same limit.
	 */
	#columnsInGroups = 0;

	enterElement(element: Element, localName: string): void {
		if (localName === "mtd") {
			this.#limitFormulaCell(element);
		}
		if ((localName === "col" || localName === "colgroup") && isHtmlElement(element)) {
			this.#limitColumnGroup(element as HTMLTableColElement);
		}
		if (isCellName(localName) && (hasAttribute(element, "rowspan") || hasAttribute(element, "colspan"))) {
			const row = parentOf(element);
			const group = row && parentOf(row);
			if (group) {
				this.#groups.add(group as Element);
			}
		}
	}

	async finish(): Promise<void> {
		for (const group of this.#groups) {
			const rows = Array.from(childElementsOf(group)).filter((child) => localNameOf(child) === "tr");
			for (const [index, row] of rows.entries()) {
				const cells = Array.from(childElementsOf(row)).filter(isCell);
				// Has to come before the rows: `#limitRows` multiplies by `colSpan`, which this
				// may lower.
				limitColumns(cells);
				for (const cell of cells) {
					// The row itself counts: in a group of five rows, the one at index 3 has two
					// left.
					this.#limitRows(cell, rows.length - index);
				}
			}
		}
	}

	/** Browsers make all columns that they name, with or without cells. */
	#limitColumnGroup(group: HTMLTableColElement): void {
		const { span } = group;
		// A span of 1 always passes, as removing the attribute would gain nothing.
		if (span > 1 && this.#columnsInGroups + span > chapterLimits.coveredPlaces) {
			removeAttribute(group, "span");
		} else {
			this.#columnsInGroups += span;
		}
	}

	#limitFormulaCell(cell: Element): void {
		// Missing, unreadable and zero values count as 1.
		const [rows = 1, columns = 1] = ["rowspan", "columnspan"].map(
			(name) => Number.parseInt(getAttribute(cell, name) ?? "", 10) || 1,
		);
		// A cell of 2 rows and 3 columns covers 5 places besides its own. Negative numbers survive
		// the parsing, and without `abs` they could lower the count.
		const covered = Math.abs(rows * columns) - 1;
		if (this.#coveredPlaces + covered > chapterLimits.coveredPlaces) {
			removeAttribute(cell, "rowspan");
			removeAttribute(cell, "columnspan");
		} else {
			this.#coveredPlaces += covered;
		}
	}

	#limitRows(cell: HTMLTableCellElement, rowsLeft: number): void {
		const { colSpan, rowSpan } = cell;
		// 0 means all that are left.
		const rows = Math.min(rowSpan || rowsLeft, rowsLeft);
		// With `rowspan` 10, four rows left and `colspan` 3, the cell is cut to 4 rows and covers
		// 3 × 3 = 9 places below its own row.
		const covered = (rows - 1) * colSpan;
		if (this.#coveredPlaces + covered > chapterLimits.coveredPlaces) {
			setAttribute(cell, "rowspan", "1");
			return;
		}
		this.#coveredPlaces += covered;
		if (rowSpan > rows) {
			setAttribute(cell, "rowspan", String(rows));
		}
	}
}

function limitColumns(cells: readonly HTMLTableCellElement[]): void {
	if (cells.reduce((sum, { colSpan }) => sum + colSpan, 0) <= chapterLimits.columns) {
		return;
	}
	// Each cell keeps one column, and the first ones take what is spare. If the limit were 10,
	// three cells that span 6 each would leave 7 spare and get 6, 3 and 1. With more cells than
	// the limit, each gets 1.
	let spare = Math.max(chapterLimits.columns - cells.length, 0);
	for (const cell of cells) {
		const columns = Math.min(cell.colSpan, 1 + spare);
		spare -= columns - 1;
		setAttribute(cell, "colspan", String(columns));
	}
}

function isCell(element: Element): element is HTMLTableCellElement {
	return isHtmlElement(element) && isCellName(localNameOf(element));
}

function isCellName(localName: string): boolean {
	return localName === "td" || localName === "th";
}
