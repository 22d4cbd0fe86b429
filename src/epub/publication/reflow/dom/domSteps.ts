import {
	firstChildOf,
	lastChildOf,
	nextSiblingOf,
	parentOf,
	previousSiblingOf,
} from "../../../../core/dom/documentMembers.ts";
import { isVisible } from "./visibility.ts";

/** The nodes from the root down to the node, both included; null when the node is not under the root. */
export function pathFromRoot(root: Node, node: Node): Node[] | null {
	const path: Node[] = [];
	for (let step: Node | null = node; step; step = parentOf(step)) {
		path.push(step);
		if (step === root) {
			return path.reverse();
		}
	}
	return null;
}

export function firstVisibleChild(node: Node): Node | null {
	return visibleFrom(firstChildOf(node), nextSiblingOf);
}

export function nextVisibleSibling(node: Node): Node | null {
	return visibleFrom(nextSiblingOf(node), nextSiblingOf);
}

export function previousVisibleSibling(node: Node): Node | null {
	return visibleFrom(previousSiblingOf(node), previousSiblingOf);
}

export function deepestFirstVisible(node: Node): Node {
	let deepest = node;
	for (let child: Node | null = node; child; child = firstVisibleChild(child)) {
		deepest = child;
	}
	return deepest;
}

export function deepestLastVisible(node: Node): Node {
	let deepest = node;
	for (let child: Node | null = node; child; child = visibleFrom(lastChildOf(child), previousSiblingOf)) {
		deepest = child;
	}
	return deepest;
}

function visibleFrom(first: Node | null, siblingOf: (node: Node) => Node | null): Node | null {
	let node = first;
	while (node && !isVisible(node)) {
		node = siblingOf(node);
	}
	return node;
}

/** Remembers the visible siblings of each node: without that, each of a thousand invisible ones is measured for all others. */
export class VisibleSiblings {
	readonly #previous = new Map<Node, Node | null>();
	readonly #next = new Map<Node, Node | null>();

	readonly findPrevious = (node: Node) => findRemembered(node, previousSiblingOf, this.#previous);
	readonly findNext = (node: Node) => findRemembered(node, nextSiblingOf, this.#next);
}

function findRemembered(
	node: Node,
	siblingOf: (node: Node) => Node | null,
	known: Map<Node, Node | null>,
): Node | null {
	const passed: Node[] = [];
	let step = node;
	let found = known.get(step);
	while (found === undefined) {
		passed.push(step);
		const sibling = siblingOf(step);
		if (!sibling || isVisible(sibling)) {
			found = sibling;
		} else {
			step = sibling;
			found = known.get(step);
		}
	}
	for (const each of passed) {
		known.set(each, found);
	}
	return found;
}
