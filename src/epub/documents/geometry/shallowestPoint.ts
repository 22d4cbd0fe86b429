import { isText, nextSiblingOf, parentOf, previousSiblingOf } from "../../../core/dom/documentMembers.ts";
import type { DomPoint } from "../dom/domPositions.ts";
import { endOf } from "./contentPositionSearch.ts";
import { childAt, nodeAtPoint, pointAfter, pointBefore } from "./nodeOrder.ts";
import { isVisibleNode } from "./visibleNodes.ts";

type Step = (node: Node) => Node | null;

/**
 * The highest point of the tree at which the same content begins: the start of a chapter's first word is the start
 * of its section. Points inside a text stay.
 */
export function getShallowestStart(point: DomPoint, body: Element): DomPoint {
	if (isText(point.node) && point.offset > 0) {
		return point;
	}
	const node = climb(nodeAtPoint(point), body, previousSiblingOf, isVisibleNode);
	return node === body ? { node: body, offset: 0 } : pointBefore(node);
}

/** The same for a point at which content ends; the start of a text stays too. */
export function getShallowestEnd(point: DomPoint, body: Element): DomPoint {
	if (isText(point.node) && point.offset < point.node.data.length) {
		return point;
	}
	if (childAt(point.node, point.offset)) {
		return getShallowestStart(point, body);
	}
	const node = climb(nodeAtPoint(point), body, nextSiblingOf, isVisibleNode);
	return node === body ? endOf(body) : pointAfter(node);
}

/** Goes up for as long as nothing that counts stands beside the node in the direction of `step`. */
export function climb(node: Node, body: Element, step: Step, counts: (sibling: Node) => boolean): Node {
	let current = node;
	while (current !== body) {
		let sibling = step(current);
		while (sibling && !counts(sibling)) {
			sibling = step(sibling);
		}
		const parent = parentOf(current);
		if (sibling || !parent) {
			break;
		}
		current = parent;
	}
	return current;
}
