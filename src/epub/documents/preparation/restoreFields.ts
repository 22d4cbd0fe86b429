import { findAllInDocument, hasAttribute, namespaceOf } from "../../../core/dom/documentMembers.ts";
import { parkedField, parkedName, parkFields } from "../../../core/xml/parkFields.ts";
import { renameElement } from "./renameElement.ts";
import { restoreTexts } from "./restoreTexts.ts";

const parked = new Set([parkedField]);
const parkedWithPattern = new Set([parkedField, "pattern"]);

/** Makes elements fields that they were in the book. What one holds already isn't compared with a pattern. */
export function restoreFields(document: Document, markup: string): void {
	if (parkFields(markup) === markup) {
		return;
	}
	restoreTexts(document, parkedName, "input");
	// A book may write the attribute too. On its root, it would undo the document and its security policy.
	for (const element of findAllInDocument(document, `wbr[${parkedField}]`)) {
		const dropped = hasAttribute(element, "value") ? parkedWithPattern : parked;
		renameElement(element, document, namespaceOf(element) ?? "", "input", dropped);
	}
}
