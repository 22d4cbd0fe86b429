import {
	childElementsOf,
	childNodesOf,
	parentOf,
	previousElementSiblingOf,
	previousSiblingOf,
} from "./documentMembers.ts";

/** So many siblings are counted sooner than looked up. */
const fewSiblings = 50;

/**
 * How many siblings precede the node. A chapter may have thousands of paragraphs side by side, and places are often
 * looked up in their order, so the last answer spares the counting.
 */
export const childIndexOf = createIndexSearch<Node>(previousSiblingOf, childNodesOf);

/** The same among elements only. */
export const elementIndexOf = createIndexSearch<Element>(previousElementSiblingOf, (parent) =>
	childElementsOf(parent as Element),
);

/** @__NO_SIDE_EFFECTS__ */
function createIndexSearch<Child extends Node>(
	previousOf: (child: Child) => Child | null,
	childrenOf: (parent: Node) => ArrayLike<Node>,
): (child: Child) => number {
	/** By parent. Only a starting point: it is checked before it counts, since the document may have changed. */
	const lastFound = new WeakMap<Node, { readonly child: Node; readonly index: number }>();

	const countFromLastFound = (child: Child, parent: Node): number => {
		const known = lastFound.get(parent);
		const start = known && childrenOf(parent)[known.index] === known.child ? known : null;
		let distance = 0;
		let sibling: Child | null = child;
		while (sibling && sibling !== start?.child) {
			distance++;
			sibling = previousOf(sibling);
		}
		// Counted up to the first child, the node itself is among them.
		const index = sibling && start ? start.index + distance : distance - 1;
		lastFound.set(parent, { child, index });
		return index;
	};

	return (child) => {
		let index = 0;
		let sibling = previousOf(child);
		while (sibling && index < fewSiblings) {
			index++;
			sibling = previousOf(sibling);
		}
		const parent = sibling && parentOf(child);
		return parent ? countFromLastFound(child, parent) : index;
	};
}

/** For many nodes of a document that stays as it is: the children of each are counted once for all. */
export function rememberChildIndexes(): (child: Node, parent: Node) => number {
	const indexes = new Map<Node, number>();
	return (child, parent) => {
		if (!indexes.has(child)) {
			childNodesOf(parent).forEach((node, index) => {
				indexes.set(node, index);
			});
		}
		return indexes.get(child) ?? 0;
	};
}
