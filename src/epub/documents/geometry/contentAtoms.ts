import {
	firstChildOf,
	isElement,
	isHtmlElement,
	isText,
	lastChildOf,
	localNameOf,
	namespaceOf,
	nextSiblingOf,
	parentOf,
	previousSiblingOf,
} from "../../../core/dom/documentMembers.ts";
import { XmlNamespace } from "../../../core/dom/XmlNamespace.ts";
import { isNonBlankText } from "../../../core/text/whitespace.ts";
import { isIosZoomPreventer } from "../../../engine/input/iosZoomPreventer.ts";
import type { DomPoint } from "../dom/domPositions.ts";
import { pointBefore } from "./nodeOrder.ts";

export type ContentAtom = Element | Text;
export type Direction = "forward" | "backward";

const steps = {
	forward: { childOf: firstChildOf, siblingOf: nextSiblingOf },
	backward: { childOf: lastChildOf, siblingOf: previousSiblingOf },
};

const wholeHtmlElements: ReadonlySet<string> = new Set(["img", "video", "audio"]);
const unreadHtmlElements: ReadonlySet<string> = new Set(["script", "style"]);

/**
 * Whether a reading position can lie at the node: a text, or an element that is read as one thing. Atoms never
 * contain others.
 */
function isContentAtom(node: Node): boolean {
	if (isText(node)) {
		return isNonBlankText(node.data);
	}
	if (!isElement(node) || isIosZoomPreventer(node) || isUnread(node)) {
		return false;
	}
	const name = localNameOf(node);
	return (
		!firstChildOf(node) ||
		(isHtmlElement(node)
			? wholeHtmlElements.has(name)
			: namespaceOf(node) === XmlNamespace.SVG || name === "math")
	);
}

/** The nearest atom under `body` in that direction, not looking into the node itself unless told to. */
export function findAtom(
	node: Node,
	body: Element,
	direction: Direction,
	mayEnter: (element: Element) => boolean = () => true,
	entersNode = false,
): Element | Text | null {
	const { childOf, siblingOf } = steps[direction];
	let current: Node | null = node;
	let next = entersNode ? childOf(node) : null;
	while (current) {
		if (!next) {
			next = current === body ? null : siblingOf(current);
			if (!next) {
				current = current === body ? null : parentOf(current);
				continue;
			}
		}
		current = next;
		next = null;
		if (isElement(current) && (isUnread(current) || !mayEnter(current))) {
			continue;
		}
		if (isContentAtom(current)) {
			return current as Element | Text;
		}
		next = childOf(current);
	}
	return null;
}

/** All in their order. */
export function collectContentAtoms(body: Element): ContentAtom[] {
	const atoms: ContentAtom[] = [];
	let atom = findAtom(body, body, "forward", undefined, true);
	while (atom) {
		atoms.push(atom);
		atom = findAtom(atom, body, "forward");
	}
	return atoms;
}

/** A text's start, or the place before an element. */
export function pointAtAtom(atom: Node): DomPoint {
	return isText(atom) ? { node: atom, offset: 0 } : pointBefore(atom);
}

/** What stays in place while the document scrolls says nothing about a height in it. */
export function isScrolled(element: Element): boolean {
	return !isHtmlElement(element) || !/^(sticky|fixed)$/.test(getComputedStyle(element).position);
}

function isUnread(element: Element): boolean {
	return isHtmlElement(element) && unreadHtmlElements.has(localNameOf(element));
}
