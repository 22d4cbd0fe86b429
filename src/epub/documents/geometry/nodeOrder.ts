import { childIndexOf } from "../../../core/dom/childIndexOf.ts";
import {
	childNodesOf,
	firstChildOf,
	isElement,
	lastChildOf,
	nextSiblingOf,
	parentOf,
	previousSiblingOf,
} from "../../../core/dom/documentMembers.ts";
import type { DomPoint } from "../dom/domPositions.ts";

/** The next node in document order under `root`, leaving out what is inside `node`. */
export function nodeAfter(node: Node, root: Node): Node | null {
	return nearestSibling(node, root, nextSiblingOf);
}

/** The mirror of `nodeAfter`: the previous sibling, or that of the nearest ancestor that has one. */
export function nodeBefore(node: Node, root: Node): Node | null {
	return nearestSibling(node, root, previousSiblingOf);
}

/** The next node in document order under `root`: the first child, if there is one. */
export function nextNode(node: Node, root: Node): Node | null {
	return firstChildOf(node) ?? nodeAfter(node, root);
}

/** The node before in document order under `root`, which may be an ancestor. */
export function previousNode(node: Node, root: Node): Node | null {
	if (node === root) {
		return null;
	}
	let previous = previousSiblingOf(node);
	if (!previous) {
		const parent = parentOf(node);
		return parent === root ? null : parent;
	}
	for (let child = lastChildOf(previous); child; child = lastChildOf(child)) {
		previous = child;
	}
	return previous;
}

export function pointBefore(node: Node): DomPoint {
	const parent = parentOf(node);
	return parent ? { node: parent, offset: childIndexOf(node) } : { node, offset: 0 };
}

export function pointAfter(node: Node): DomPoint {
	const { node: parent, offset } = pointBefore(node);
	return parent === node ? { node, offset: 0 } : { node: parent, offset: offset + 1 };
}

/** The child at a point in an element, or its last one when the point lies behind; else the node itself. */
export function nodeAtPoint({ node, offset }: DomPoint): Node {
	return (isElement(node) && (childAt(node, offset) ?? lastChildOf(node))) || node;
}

export function childAt(node: Node, index: number): Node | null {
	return childNodesOf(node)[index] ?? null;
}

function nearestSibling(node: Node, root: Node, siblingOf: (node: Node) => Node | null): Node | null {
	for (let current: Node | null = node; current && current !== root; current = parentOf(current)) {
		const sibling = siblingOf(current);
		if (sibling) {
			return sibling;
		}
	}
	return null;
}
