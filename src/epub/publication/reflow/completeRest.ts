import { childIndexOf } from "../../../core/dom/childIndexOf.ts";
import {
	childElementsOf,
	createHtmlElement,
	firstChildOf,
	hasAttribute,
	insertNode,
	localNameOf,
	ownerDocumentOf,
	setAttribute,
} from "../../../core/dom/documentMembers.ts";
import { setImportant } from "../../documents/layout/elementStyles.ts";
import { pathFromRoot } from "./dom/domSteps.ts";
import { insertedAttribute } from "./dom/visibility.ts";
import { continueItemNumbers } from "./plugins/listNumbers.ts";
import type { InsertedNode } from "./reflowTypes.ts";
import { continueCells, rowsOf } from "./spanningCells.ts";

/** An element that was cut: its copy on the page, and itself with what is left. */
export interface Seam {
	readonly piece: Element;
	readonly rest: Element;
}

/**
 * Gives the rest of cut elements what it can't do without, and answers the nodes that were put in: positions in the book
 * depend on them. The seams lead from the content root inwards.
 */
export function completeRest(seams: readonly Seam[]): InsertedNode[] {
	const root = seams[0]?.rest;
	return seams.flatMap((seam, index) => {
		const parent = completeElement(seam, seams.slice(index + 1));
		if (!root || !parent) {
			return [];
		}
		const path = (pathFromRoot(root, parent) ?? []).slice(1).map(childIndexOf);
		// A row that is cut again still has some from the last time.
		return Array.from(childElementsOf(parent))
			.filter((child) => hasAttribute(child, insertedAttribute))
			.map((child) => ({ path, offset: childIndexOf(child) }));
	});
}

/** Answers the element whose children it added to. */
function completeElement({ piece, rest }: Seam, innerSeams: readonly Seam[]): Element | null {
	const [child, grandchild] = innerSeams;
	switch (localNameOf(rest)) {
		case "ul":
		case "menu":
			continueItemNumbers(piece, rest, child !== undefined);
			return null;
		case "details":
			addSummary(rest);
			return rest;
		case "table":
		case "tbody":
		case "thead":
		case "tfoot": {
			const [row] = rowsOf(rest);
			if (row) {
				const cutRow = child?.rest === row ? child.piece : null;
				markInserted(continueCells({ rows: rowsOf(piece), cutRow, cutCell: grandchild?.piece ?? null }, row));
			}
			return row ?? null;
		}
		default:
			return null;
	}
}

function markInserted(nodes: readonly Element[]): void {
	for (const node of nodes) {
		setAttribute(node, insertedAttribute, "");
	}
}

/** Where there is none, a browser writes one of its own. */
function addSummary(details: Element): void {
	const document = ownerDocumentOf(details);
	if (!document || Array.from(childElementsOf(details)).some((child) => localNameOf(child) === "summary")) {
		return;
	}
	const summary = createHtmlElement(document, "summary");
	setImportant(summary, { display: "none" });
	insertNode(details, summary, firstChildOf(details));
	markInserted([summary]);
}
