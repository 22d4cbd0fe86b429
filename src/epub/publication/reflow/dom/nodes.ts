import type { NodeAttribute, NodeDescription } from "../reflowTypes.ts";

// Nodes belong to the frame's window, whose classes are not ours: instanceof would answer false.

const htmlNamespace = "http://www.w3.org/1999/xhtml";
const cdataSectionType = 4;

export function isElement(node: Node | null): node is Element {
	return node !== null && node.nodeType === Node.ELEMENT_NODE;
}

export function isHtmlElement(node: Node | null): node is HTMLElement {
	return isElement(node) && node.namespaceURI === htmlNamespace;
}

/** CDATA sections of XHTML documents are shown as text. */
export function isText(node: Node | null): node is Text {
	return node !== null && (node.nodeType === Node.TEXT_NODE || node.nodeType === cdataSectionType);
}

export function hasInk(text: Text): boolean {
	return /\S/.test(text.data);
}

/** Whether a reader sees something of the node. */
export function isVisible(node: Node): boolean {
	if (isElement(node)) {
		if (node.localName.toLowerCase() === "br") {
			return false;
		}
		return isBoxVisible(node, node.getBoundingClientRect());
	}
	return isText(node) && hasInk(node);
}

/** A block of no width or height still shows floats and text that stick out of it. */
export function isBoxVisible(element: Element, box: { width: number; height: number }): boolean {
	if (box.width > 0 && box.height > 0) {
		return true;
	}
	const view = element.ownerDocument.defaultView;
	return (
		element.scrollWidth > 0 &&
		element.scrollHeight > 0 &&
		view?.getComputedStyle(element).overflowY === "visible"
	);
}

export function attributesOf(element: Element): NodeAttribute[] {
	return Array.from(element.attributes, ({ name, value }) => ({ name, value }));
}

export function describeNode(node: Node): NodeDescription {
	return { nodeName: node.nodeName, attributes: isElement(node) ? attributesOf(node) : null };
}
