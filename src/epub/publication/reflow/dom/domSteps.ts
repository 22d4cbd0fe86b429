import { isVisible } from "./nodes.ts";

/** Counts back from the node: breaks lie near the front of what is left in the frame. */
export function childIndex(node: Node): number {
	let index = 0;
	for (let sibling = node.previousSibling; sibling; sibling = sibling.previousSibling) {
		index++;
	}
	return index;
}

/** The nodes from the root down to the node, both included; null when the node is not under the root. */
export function pathFromRoot(root: Node, node: Node): Node[] | null {
	const path: Node[] = [];
	for (let step: Node | null = node; step; step = step.parentNode) {
		path.push(step);
		if (step === root) {
			return path.reverse();
		}
	}
	return null;
}

/** The next node in document order that is not inside the given one, within the boundary. */
export function nodeAfter(node: Node, boundary: Node): Node | null {
	for (let step: Node | null = node; step && step !== boundary; step = step.parentNode) {
		if (step.nextSibling) {
			return step.nextSibling;
		}
	}
	return null;
}

/** The mirror of `nodeAfter`: the previous sibling, or that of the nearest ancestor that has one. */
export function nodeBefore(node: Node, boundary: Node): Node | null {
	for (let step: Node | null = node; step && step !== boundary; step = step.parentNode) {
		if (step.previousSibling) {
			return step.previousSibling;
		}
	}
	return null;
}

export function firstVisibleChild(node: Node): Node | null {
	return visibleFrom(node.firstChild, "nextSibling");
}

export function nextVisibleSibling(node: Node): Node | null {
	return visibleFrom(node.nextSibling, "nextSibling");
}

export function previousVisibleSibling(node: Node): Node | null {
	return visibleFrom(node.previousSibling, "previousSibling");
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
	for (let child: Node | null = node; child; child = visibleFrom(child.lastChild, "previousSibling")) {
		deepest = child;
	}
	return deepest;
}

function visibleFrom(first: Node | null, direction: "nextSibling" | "previousSibling"): Node | null {
	let node = first;
	while (node && !isVisible(node)) {
		node = node[direction];
	}
	return node;
}
