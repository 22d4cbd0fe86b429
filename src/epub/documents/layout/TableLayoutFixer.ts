import {
	childNodesOf,
	insertNode,
	isElement,
	isHtmlElement,
	localNameOf,
	nextSiblingOf,
	parentOf,
	removeNode,
} from "../../../core/dom/documentMembers.ts";
import type { IDocumentProcessor } from "../preparation/ContentDocumentTransformer.ts";
import { computedStyleOf, setImportant } from "./elementStyles.ts";

/** Gives the columns of a table the widths they have now, so that a part of it on another page looks alike. */
export class TableLayoutFixer implements IDocumentProcessor {
	leaveElement(element: Element, localName: string): void {
		const parent = parentOf(element);
		if (localName !== "table" || !isHtmlElement(element) || !parent) {
			return;
		}
		const cells = findCells(element).map((cell) => ({ cell, width: computedStyleOf(cell).width || "auto" }));
		const next = nextSiblingOf(element);
		// Outside the document the changes cost no layout.
		removeNode(element);
		setImportant(element, { "table-layout": "fixed" });
		for (const { cell, width } of cells) {
			setImportant(cell, { width });
		}
		insertNode(parent, element, next);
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
