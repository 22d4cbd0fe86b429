import { attributesOf, cloneNode, parentOf } from "../../../../core/dom/documentMembers.ts";
import { moveChildren } from "../../../../core/dom/moveChildren.ts";

/** Puts a new element into an element's place. All children keep theirs, so no position in the document moves. */
export function renameElement(
	element: Element,
	document: Document,
	namespace: string,
	name: string,
	droppedAttributes: ReadonlySet<string> = new Set(),
): Element {
	if (!parentOf(element)) {
		return element;
	}
	const renamed: Element = Document.prototype.createElementNS.call(document, namespace, name);
	for (const attribute of attributesOf(element)) {
		if (!droppedAttributes.has(attribute.name)) {
			// Parsers read names that can't be written.
			Element.prototype.setAttributeNode.call(renamed, cloneNode(attribute, false));
		}
	}
	moveChildren(element, renamed);
	Element.prototype.replaceWith.call(element, renamed);
	return renamed;
}
