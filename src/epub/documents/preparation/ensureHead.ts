import {
	createHtmlElement,
	firstChildOf,
	firstElementChildOf,
	headOf,
	insertNode,
	rootOf,
} from "../../../core/dom/documentMembers.ts";

/** Browsers heed a security policy only in the head, so every document gets one, at its start. */
export function ensureHead(document: Document): void {
	const root = rootOf(document);
	if (!root) {
		return;
	}
	const head = headOf(document) ?? createHtmlElement(document, "head");
	if (firstElementChildOf(root) !== head) {
		insertNode(root, head, firstChildOf(root));
	}
}
