import { XmlNamespace } from "./XmlNamespace.ts";

/*
 * Fields named "parentNode" or "attributes" take the place of those members of their form, and images named
 * "body" that of an HTML document's body. Whoever walks or cleans a book's document therefore reads and
 * changes it through these functions, which ask the prototypes.
 */

export const parentOf = getter(() => Node, "parentNode");
export const firstChildOf = getter(() => Node, "firstChild");
export const lastChildOf = getter(() => Node, "lastChild");
export const nextSiblingOf = getter(() => Node, "nextSibling");
export const previousSiblingOf = getter(() => Node, "previousSibling");
export const childNodesOf = getter(() => Node, "childNodes");
/** Null for documents only. */
export const ownerDocumentOf = getter(() => Node, "ownerDocument") as <T extends Node>(
	node: T,
) => T["ownerDocument"];
export const textContentOf = getter(() => Node, "textContent");
export const isConnected = getter(() => Node, "isConnected");
export const nodeNameOf = getter(() => Node, "nodeName");
export const nodeTypeOf = getter(() => Node, "nodeType");

export const localNameOf = getter(() => Element, "localName");
export const namespaceOf = getter(() => Element, "namespaceURI");
export const prefixOf = getter(() => Element, "prefix");
export const attributesOf = getter(() => Element, "attributes");
export const tagNameOf = getter(() => Element, "tagName");
export const classListOf = getter(() => Element, "classList");
export const childElementsOf = getter(() => Element, "children");
export const childElementCountOf = getter(() => Element, "childElementCount");
export const firstElementChildOf = getter(() => Element, "firstElementChild");
export const nextElementSiblingOf = getter(() => Element, "nextElementSibling");
export const previousElementSiblingOf = getter(() => Element, "previousElementSibling");

export const clientHeightOf = getter(() => Element, "clientHeight");
export const clientWidthOf = getter(() => Element, "clientWidth");
export const scrollWidthOf = getter(() => Element, "scrollWidth");
export const scrollHeightOf = getter(() => Element, "scrollHeight");
export const offsetWidthOf = getter(() => HTMLElement, "offsetWidth");
export const offsetHeightOf = getter(() => HTMLElement, "offsetHeight");
export const offsetTopOf = getter(() => HTMLElement, "offsetTop");
export const offsetParentOf = getter(() => HTMLElement, "offsetParent");

export const rootOf: (document: Document) => Element | null = getter(() => Document, "documentElement");
export const windowOf = getter(() => Document, "defaultView");
export const styleSheetsOf = getter(() => Document, "styleSheets");
export const fontsOf = getter(() => Document, "fonts");
export const activeElementOf = getter(() => Document, "activeElement");
/** Null in documents that are no HTML. */
export const bodyOf: (document: Document) => HTMLElement | null = getter(() => Document, "body");
export const headOf: (document: Document) => HTMLHeadElement | null = getter(() => Document, "head");

export function isElement(node: Node | null | undefined): node is Element {
	return node ? nodeTypeOf(node) === 1 : false;
}

/** CDATA sections count as text: books in XHTML contain them. */
export function isText(node: Node | null | undefined): node is Text {
	const type = node && nodeTypeOf(node);
	return type === 3 || type === 4;
}

export function isHtmlElement(node: Node | null | undefined): node is HTMLElement {
	return isElement(node) && namespaceOf(node) === XmlNamespace.HTML;
}

const htmlStyleOf = getter(() => HTMLElement, "style");

/** Elements of other namespaces have it from prototypes of their own, and nothing takes its place. */
export function styleOf(element: HTMLElement): CSSStyleDeclaration {
	return isHtmlElement(element) ? htmlStyleOf(element) : (element as HTMLElement).style;
}

export function containsNode(node: Node, other: Node): boolean {
	return Node.prototype.contains.call(node, other);
}

/** The bits of `Node.DOCUMENT_POSITION_FOLLOWING` and its like, for the second node as seen from the first. */
export function comparePositions(node: Node, other: Node): number {
	return Node.prototype.compareDocumentPosition.call(node, other);
}

export function boxOf(element: Element): DOMRect {
	return Element.prototype.getBoundingClientRect.call(element);
}

/** None for what isn't displayed. */
export function clientRectsOf(element: Element): DOMRectList {
	return Element.prototype.getClientRects.call(element);
}

/** With null as reference the node becomes the last child. */
export function insertNode(parent: Node, node: Node, reference: Node | null): void {
	Node.prototype.insertBefore.call(parent, node, reference);
}

export function removeNode(node: Node): void {
	const parent = parentOf(node);
	if (parent) {
		Node.prototype.removeChild.call(parent, node);
	}
}

export function clearChildren(node: Node): void {
	for (let child = firstChildOf(node); child; child = firstChildOf(node)) {
		removeNode(child);
	}
}

export function getAttribute(element: Element, name: string): string | null {
	return Element.prototype.getAttribute.call(element, name);
}

export function hasAttribute(element: Element, name: string): boolean {
	return Element.prototype.hasAttribute.call(element, name);
}

export function setAttribute(element: Element, name: string, value: string): void {
	Element.prototype.setAttribute.call(element, name, value);
}

export function removeAttribute(element: Element, name: string): void {
	Element.prototype.removeAttribute.call(element, name);
}

/** By the attribute itself: a name alone can mean another one. */
export function dropAttribute(element: Element, attribute: Attr): void {
	Element.prototype.removeAttributeNode.call(element, attribute);
}

export function getAttributeNS(element: Element, namespace: string | null, name: string): string | null {
	return Element.prototype.getAttributeNS.call(element, namespace, name);
}

export function setAttributeNS(
	element: Element,
	namespace: string | null,
	qualifiedName: string,
	value: string,
): void {
	Element.prototype.setAttributeNS.call(element, namespace, qualifiedName, value);
}

export function removeAttributeNS(element: Element, namespace: string | null, name: string): void {
	Element.prototype.removeAttributeNS.call(element, namespace, name);
}

export function findAll(root: Element, selector: string): Element[] {
	return Array.from(Element.prototype.querySelectorAll.call(root, selector));
}

/** Makes no list of them, which takes longer than to find them. */
export function countAll(root: Element, selector: string): number {
	return Element.prototype.querySelectorAll.call(root, selector).length;
}

/** Those in CDATA sections as well. */
export function* walkTexts(root: Node): Generator<Text> {
	const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_CDATA_SECTION);
	while (walker.nextNode()) {
		yield walker.currentNode as Text;
	}
}

/** The root included. */
export function findAllInDocument(document: Document, selector: string): Element[] {
	return Array.from(Document.prototype.querySelectorAll.call(document, selector));
}

/** Chromium never lets go of a parsed document with a player in it. This is for those that nobody reads any more. */
export function dropPlayers(document: Document): void {
	for (const player of findAllInDocument(document, "audio, video")) {
		removeNode(player);
	}
}

/** Independent of the original, which may be shared. */
export function cloneDocument(document: Document): Document {
	return cloneNode(document, true);
}

export function cloneNode<T extends Node>(node: T, deep: boolean): T {
	return Node.prototype.cloneNode.call(node, deep) as T;
}

/** In plain XML documents, too, the element is one of HTML. */
export function createHtmlElement(document: Document, name: string): HTMLElement {
	return Document.prototype.createElementNS.call(document, XmlNamespace.HTML, name) as HTMLElement;
}

export function createText(document: Document, text: string): Text {
	return Document.prototype.createTextNode.call(document, text);
}

export function createFragment(document: Document): DocumentFragment {
	return Document.prototype.createDocumentFragment.call(document);
}

export function createRange(document: Document): Range {
	return Document.prototype.createRange.call(document);
}

export function elementById(document: Document, id: string): HTMLElement | null {
	return Document.prototype.getElementById.call(document, id);
}

export function selectionOf(document: Document): Selection | null {
	return Document.prototype.getSelection.call(document);
}

/**
 * Looked up at the first use, since scripts without a DOM import this file too. Bundlers leave out those that a script
 * doesn't use.
 * @__NO_SIDE_EFFECTS__
 */
function getter<T, Name extends keyof T>(type: () => { prototype: T }, name: Name): (target: T) => T[Name] {
	let read: ((this: T) => T[Name]) | undefined;
	return (target) => {
		read ??= Object.getOwnPropertyDescriptor(type().prototype, name)?.get;
		return read ? read.call(target) : target[name];
	};
}
