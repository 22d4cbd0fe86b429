/*
 * Moves the focus to the body, to an element near a point of the content, or to both in turn. The
 * point is first turned into a node, and the search starts there: forward in document order to the
 * next text or media, then backward, and at last to the body itself. Both elements are made
 * focusable even when the options ask for no focus.
 */
import {
	childNodesOf,
	getAttribute,
	isElement,
	isHtmlElement,
	isText,
	lastChildOf,
	localNameOf,
	namespaceOf,
	parentOf,
	previousSiblingOf,
	setAttribute,
} from "../../../core/dom/documentMembers.ts";
import { XmlNamespace } from "../../../core/dom/XmlNamespace.ts";
import { isNonBlankText } from "../../../core/text/whitespace.ts";
import type { FocusOptions } from "../../../engine/view/renderableTypes.ts";
import type { DomPoint } from "../dom/domPositions.ts";
import { childAt, nextNode, nodeAfter, previousNode } from "./nodeOrder.ts";

/** Gives the focus to what the options name inside the document. */
export function focusNearPoint(
	point: DomPoint,
	body: Element,
	{ focusOnPageBodyElement, focusNearContentLocation }: FocusOptions,
): void {
	const element = findFocusElement(point, body);
	for (const focusable of [body, element]) {
		if (getAttribute(focusable, "tabindex") === null) {
			// With -1 a script can focus the element, but the Tab key gets no new stop. A tabindex
			// that is already there stays.
			setAttribute(focusable, "tabindex", "-1");
		}
	}
	if (focusOnPageBodyElement) {
		focusWithoutScrolling(body);
	}
	if (focusNearContentLocation) {
		// Comes second, so that the element and not the body keeps the focus when both options are
		// set.
		focusWithoutScrolling(element);
	}
}

export function focusWithoutScrolling(element: Element): void {
	// A control named "focus" inside a form would hide the form's own method, so HTML elements
	// take it from the prototype.
	const { focus } = isHtmlElement(element) ? HTMLElement.prototype : (element as SVGElement);
	// Elements that the browser knows nothing of have none.
	focus?.call(element as HTMLElement, { preventScroll: true });
}

/**
 * The element to focus so that a screen reader goes on reading at the point: the one that holds the text there, or
 * the nearest after it, or else before it.
 */
export function findFocusElement(point: DomPoint, body: Element): Element {
	const target = getTargetNode(point, body);
	const parent = parentOf(target);
	if (isText(target) && isNonBlankText(target.data) && parent && isReadable(parent)) {
		// In a paragraph made of "One", a bold "two" and "three", a point in "three" gives the
		// bold element: it is closer than the paragraph, which begins at "One".
		return (previousSiblingOf(target) && findHolderBefore(target, parent)) || parent;
	}
	return findHolderFrom(target, body) ?? findHolderBefore(target, body) ?? body;
}

function getTargetNode({ node, offset }: DomPoint, body: Element): Node {
	if (!isReadable(node)) {
		return node;
	}
	const last = lastChildOf(node);
	if (!last) {
		return node;
	}
	const child = childAt(node, offset);
	if (child) {
		return child;
	}
	// The point lies behind the last child, so what follows counts first. The last child serves
	// only when no text or media comes after it.
	const next = nodeAfter(last, body);
	return (next && findHolderFrom(next, body)) ?? last;
}

/** The node itself included. */
function findHolderFrom(start: Node, body: Element): Element | null {
	for (let node: Node | null = start; node; node = nextNode(node, body)) {
		if (isWholeMedia(node)) {
			return node;
		}
		const parent = isText(node) && isNonBlankText(node.data) ? parentOf(node) : null;
		if (parent && isElement(parent)) {
			return parent;
		}
	}
	return null;
}

/**
 * Neither the start nor the root is ever returned, so callers bring their own fallback.
 */
function findHolderBefore(start: Node, root: Element): Element | null {
	for (let node = previousNode(start, root); node; node = previousNode(node, root)) {
		if (isWholeMedia(node) || (isReadable(node) && holdsText(node))) {
			return node;
		}
	}
	return null;
}

function isReadable(node: Node): node is Element {
	return isElement(node) && (isHtmlElement(node) || namespaceOf(node) === XmlNamespace.SVG);
}

function isWholeMedia(node: Node): node is Element {
	if (!isReadable(node)) {
		return false;
	}
	const name = localNameOf(node);
	return isHtmlElement(node) ? name === "img" || name === "video" || name === "audio" : name === "image";
}

function holdsText(element: Element): boolean {
	return Array.from(childNodesOf(element)).some((child) => isText(child) && isNonBlankText(child.data));
}
