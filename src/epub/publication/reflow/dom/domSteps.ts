/*
 * Steps from node to node, with isVisible deciding what counts. The sibling steps and both
 * descents go through visibleFrom, which tries siblings in one direction until one is visible or
 * none is left. Only pathFromRoot climbs, and it ignores visibility.
 */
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
			// Collected from the node upwards, so it is turned round; for the root itself the path
			// holds just the root.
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

/**
 * Answers the node itself, without checking that it is visible, when it has no visible child.
 */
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
