import { findAllInDocument, isHtmlElement, removeNode } from "../../../core/dom/documentMembers.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import { chapterLimits } from "./chapterLimits.ts";

/** Nothing cuts such a page into smaller ones, so a browser lays it out in one go. Drawings have limits of their own. */
export function limitFixedPage(document: Document): void {
	const surplus = findAllInDocument(document, "*")
		.filter(isHtmlElement)
		.slice(chapterLimits.elementsOnFixedPage);
	if (surplus.length > 0) {
		Logger.logWarning("A fixed page has too many elements: it ends before them");
		surplus.forEach(removeNode);
	}
}
