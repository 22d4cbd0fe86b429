import { findAllInDocument } from "../../../../core/dom/documentMembers.ts";

/** What a selector of the book finds; nothing where the browser can't read it. */
export function findBySelector(document: Document, selector: string): Element[] {
	try {
		return findAllInDocument(document, selector.replace(/\/\*.*?\*\//gs, ""));
	} catch {
		return [];
	}
}
