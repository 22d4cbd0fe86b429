/*
 * Rebuilds DOM nodes from serialized records. An element gets its attributes and then its
 * children, each made by recursion through `createNode`, so a whole subtree comes back from one
 * call. The result isn't inserted into the document; that is left to the caller.
 */
import {
	createHtmlElement,
	createText,
	insertNode,
	setAttributeNS,
} from "../../../core/dom/documentMembers.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import type { SerializedDomNode } from "../preparation/scripts/serializedDomNodes.ts";

/** Makes the node that a record describes. Fails for kinds that no record carries. */
export function createNode(record: SerializedDomNode): Node {
	const data = record.data ?? "";
	switch (record.nodeType) {
		case 1:
			return createElement(record);
		case 3:
		// CDATA sections become plain text, as an HTML document can't create them.
		case 4:
			return createText(document, data);
		case 8:
			return document.createComment(data);
		default:
			throw new Error("LumestraDom: Unsupported nodeType");
	}
}

export function createElement({
	attributes,
	childNodes,
	namespaceUri,
	nodeName,
}: SerializedDomNode): Element {
	const element = namespaceUri
		? Document.prototype.createElementNS.call(document, namespaceUri, nodeName)
		: createHtmlElement(document, nodeName);
	for (const { name, namespaceUri: namespace, value } of attributes ?? []) {
		// Caught for each attribute, so a refused name costs only that attribute.
		try {
			setAttributeNS(element, namespace ?? null, name, value);
		} catch (error) {
			// The HTML parser reads names that can't be written.
			Logger.logWarning(error);
		}
	}
	for (const child of childNodes) {
		insertNode(element, createNode(child), null);
	}
	return element;
}
