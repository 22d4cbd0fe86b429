import { childNodesOf, parentOf, previousSiblingOf } from "./documentMembers.ts";

/** So many siblings are counted sooner than looked up. */
const fewSiblings = 50;

/** By parent. Only a starting point: it is checked before it counts, since the document may have changed. */
const lastFound = new WeakMap<Node, { readonly child: Node; readonly index: number }>();

/**
 * How many siblings precede the node. A chapter may have thousands of paragraphs side by side, and places are often
 * looked up in their order, so the last answer spares the counting.
 */
export function childIndexOf(node: Node): number {
	let index = 0;
	let sibling = previousSiblingOf(node);
	while (sibling && index < fewSiblings) {
		index++;
		sibling = previousSiblingOf(sibling);
	}
	const parent = sibling && parentOf(node);
	return parent ? countFromLastFound(node, parent) : index;
}

function countFromLastFound(node: Node, parent: Node): number {
	const known = lastFound.get(parent);
	const start = known && childNodesOf(parent)[known.index] === known.child ? known : null;
	let distance = 0;
	let sibling: Node | null = node;
	while (sibling && sibling !== start?.child) {
		distance++;
		sibling = previousSiblingOf(sibling);
	}
	// Counted up to the first child, the node itself is among them.
	const index = sibling && start ? start.index + distance : distance - 1;
	lastFound.set(parent, { child: node, index });
	return index;
}
