import {
	childNodesOf,
	createHtmlElement,
	firstChildOf,
	firstElementChildOf,
	headOf,
	insertNode,
	removeNode,
	rootOf,
} from "../dom/documentMembers.ts";

const processingInstruction = 7;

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

/** They can name a style sheet that turns the document into another one, without its security policy. */
export function removeProcessingInstructions(document: Document): void {
	for (const node of Array.from(childNodesOf(document))) {
		if (node.nodeType === processingInstruction) {
			removeNode(node);
		}
	}
}
