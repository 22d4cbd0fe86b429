import {
	childNodesOf,
	firstChildOf,
	nextSiblingOf,
	parentOf,
	rootOf,
} from "../../../core/dom/documentMembers.ts";

/** Indexes among all child nodes, from the document element down to a node. */
export type NodePath = readonly number[];

/** In document order: negative, 0 or positive. A node lies before all that is inside it. */
export function compareNodePaths(a: NodePath, b: NodePath): number {
	const common = Math.min(a.length, b.length);
	for (let level = 0; level < common; level++) {
		const order = (a[level] ?? 0) - (b[level] ?? 0);
		if (order !== 0) {
			return order;
		}
	}
	return a.length - b.length;
}

/** Null when the path leaves the document. */
export function findNode(document: Document, path: NodePath): Node | null {
	let node: Node | null = rootOf(document);
	for (const index of path) {
		node = node && (childNodesOf(node)[index] ?? null);
	}
	return node;
}

/** Goes through all nodes from the first to the last, in document order. The path changes on the way. */
export function walkNodes(
	first: Node,
	firstPath: NodePath,
	last: Node,
	visit: (node: Node, path: NodePath) => void,
): void {
	const path = [...firstPath];
	let node: Node | null = first;
	while (node) {
		visit(node, path);
		if (node === last) {
			return;
		}
		let next = firstChildOf(node);
		if (next) {
			path.push(0);
		} else {
			while (node && !nextSiblingOf(node)) {
				node = parentOf(node);
				path.pop();
			}
			next = node && nextSiblingOf(node);
			path.push((path.pop() ?? 0) + 1);
		}
		node = next;
	}
}
