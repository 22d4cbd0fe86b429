import {
	attributesOf,
	firstChildOf,
	insertNode,
	parentOf,
	removeNode,
	setAttributeNS,
} from "../../../core/dom/documentMembers.ts";

/** Puts a new element into an element's place. All children keep theirs, so no position in the document moves. */
export function renameElement(
	element: Element,
	document: Document,
	namespace: string,
	name: string,
	droppedAttributes: ReadonlySet<string> = new Set(),
): void {
	const parent = parentOf(element);
	if (!parent) {
		return;
	}
	const renamed: Element = Document.prototype.createElementNS.call(document, namespace, name);
	for (const attribute of Array.from(attributesOf(element))) {
		if (!droppedAttributes.has(attribute.name)) {
			setAttributeNS(renamed, attribute.namespaceURI, attribute.name, attribute.value);
		}
	}
	for (let child = firstChildOf(element); child; child = firstChildOf(element)) {
		insertNode(renamed, child, null);
	}
	insertNode(parent, renamed, element);
	removeNode(element);
}
