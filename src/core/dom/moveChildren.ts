import { firstChildOf, insertNode } from "./documentMembers.ts";

/** Moves the first children of an element, or all of them, to the end of another node. */
export function moveChildren(from: Element, to: Node, count = Number.POSITIVE_INFINITY): void {
	let child = firstChildOf(from);
	for (let moved = 0; moved < count && child; moved++) {
		insertNode(to, child, null);
		child = firstChildOf(from);
	}
}
