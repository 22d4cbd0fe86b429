import {
	attributesOf,
	findAllInDocument,
	hasAttribute,
	namespaceOf,
} from "../../../core/dom/documentMembers.ts";
import { getParkedName, parkedField, parkFields } from "../../../core/xml/parkFields.ts";
import { renameElement } from "./renameElement.ts";
import { restoreTexts } from "./restoreTexts.ts";

const parked = new Set([parkedField]);
const parkedWithPattern = new Set([parkedField, "pattern"]);

/** Makes elements fields that they were in the book. What one holds already isn't compared with a pattern. */
export function restoreFields(document: Document, markup: string, isHtml: boolean): void {
	if (parkFields(markup) === markup) {
		return;
	}
	const parkedName = getParkedName(isHtml);
	restoreTexts(document, parkedName, "input");
	if (isHtml) {
		restoreValues(document, parkedName);
	}
	// A book may write the attribute too. On its root, it would undo the document and its security policy.
	for (const element of findAllInDocument(document, `wbr[${parkedField}]`)) {
		const dropped = hasAttribute(element, "value") ? parkedWithPattern : parked;
		renameElement(element, document, namespaceOf(element) ?? "", "input", dropped);
	}
}

/** Scripts keep markup in attributes. */
function restoreValues(document: Document, parkedName: string): void {
	for (const element of findAllInDocument(document, "*")) {
		for (const attribute of attributesOf(element)) {
			if (attribute.value.includes(parkedName)) {
				attribute.value = attribute.value.replaceAll(parkedName, "input");
			}
		}
	}
}
