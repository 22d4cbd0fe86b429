import { firstChildOf, insertNode } from "../../../../core/dom/documentMembers.ts";
/** Moves the first children of one element to the end of another. */
export function moveChildren(from: Element, to: Element, count: number): void {
	let child = firstChildOf(from);
	for (let moved = 0; moved < count && child; moved++) {
		insertNode(to, child, null);
		child = firstChildOf(from);
	}
}
