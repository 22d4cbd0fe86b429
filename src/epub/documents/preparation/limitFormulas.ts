import {
	childElementCountOf,
	childElementsOf,
	cloneNode,
	findAll,
	findAllInDocument,
	insertNode,
	localNameOf,
	namespaceOf,
	parentOf,
	removeNode,
} from "../../../core/dom/documentMembers.ts";
import { XmlNamespace } from "../../../core/dom/XmlNamespace.ts";
import { chapterLimits } from "./chapterLimits.ts";

/** Cuts endless rows of formulas short, and empties giant formulas. */
export function limitFormulas(document: Document): void {
	const elements = findAllInDocument(document, "math, math *");
	if (elements.length <= chapterLimits.elementsInFormula) {
		return;
	}
	// Those inside others come first, which are copied.
	for (const element of elements.reverse()) {
		if (localNameOf(element) === "math" && findAll(element, "*").length > chapterLimits.elementsInFormula) {
			shorten(element, 0);
		} else if (
			childElementCountOf(element) > chapterLimits.siblingsInFormulas &&
			namespaceOf(element) === XmlNamespace.MATHML
		) {
			shorten(element, chapterLimits.siblingsInFormulas);
		}
	}
}

/** To remove its children one by one would take as long as to add them. */
function shorten(row: Element, length: number): void {
	const parent = parentOf(row);
	if (parent) {
		const shorter = cloneNode(row, false);
		for (const child of Array.from(childElementsOf(row)).slice(0, length)) {
			insertNode(shorter, cloneNode(child, true), null);
		}
		insertNode(parent, shorter, row);
		removeNode(row);
	}
}
