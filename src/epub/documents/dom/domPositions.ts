import { childIndexOf } from "../../../core/dom/childIndexOf.ts";
import {
	bodyOf,
	childNodesOf,
	firstElementChildOf,
	isElement,
	isText,
	localNameOf,
	nextElementSiblingOf,
	ownerDocumentOf,
	parentOf,
	rootOf,
} from "../../../core/dom/documentMembers.ts";
import { clamp } from "../../../core/util/clamp.ts";
import { type DomMutationRecord, DomMutationType, type DomPosition } from "../../contracts.ts";

export interface DomPoint {
	node: Node;
	offset: number;
}

/** The element that positions are counted from; null in an empty document. */
export function contentRootOf(document: Document): Element | null {
	const root = rootOf(document);
	if (!root) {
		return null;
	}
	const first = firstElementChildOf(root);
	const second = first && nextElementSiblingOf(first);
	return bodyOf(document) ?? (second && localNameOf(second) === "body" ? second : root);
}

/** Before all that a document holds. */
export const documentStart: DomPosition = { path: [], offset: 0 };

/** Behind all that the document holds. */
export function getDocumentEnd(document: Document): DomPosition {
	const contentRoot = contentRootOf(document);
	return { path: [], offset: contentRoot ? childNodesOf(contentRoot).length : 0 };
}

/** In document order: negative, 0 or positive. A point before a node lies before everything inside it. */
export function compareDomPositions(a: DomPosition, b: DomPosition): -1 | 0 | 1 {
	const common = Math.min(a.path.length, b.path.length);
	for (let level = 0; level < common; level++) {
		const order = compareNumbers(a.path[level], b.path[level]);
		if (order !== 0) {
			return order;
		}
	}
	if (a.path.length < b.path.length) {
		return compareNumbers(a.offset, b.path[common]) || -1;
	}
	if (a.path.length > b.path.length) {
		return compareNumbers(a.path[common], b.offset) || 1;
	}
	return compareNumbers(a.offset, b.offset);
}

/** The nearest existing point: a path that leaves the document ends where it does. */
export function resolveDomPosition({ path, offset }: DomPosition, contentRoot: Node): DomPoint {
	let node = contentRoot;
	for (const index of path) {
		const children = childNodesOf(node);
		const child = children[index];
		if (!child) {
			return { node, offset: index < 0 ? 0 : children.length };
		}
		node = child;
	}
	return { node, offset: clamp(offset, 0, lengthOf(node)) };
}

/** Null for nodes outside the content root. Who knows the indexes of children spares the counting. */
export function nodePathFromContentRoot(
	node: Node,
	indexOf: (child: Node, parent: Node) => number = childIndexOf,
): number[] | null {
	const document = ownerDocumentOf(node);
	const contentRoot = document && contentRootOf(document);
	const path: number[] = [];
	for (let current: Node = node; current !== contentRoot; ) {
		const parent = parentOf(current);
		if (!parent) {
			return null;
		}
		path.push(indexOf(current, parent));
		current = parent;
	}
	return path.reverse();
}

export function domPositionFromPoint(node: Node, offset: number): DomPosition | null {
	const path = nodePathFromContentRoot(node);
	return path && { path, offset };
}

/** The start of the content root for nodes outside it. */
export function domPositionBeforeNode(node: Node): DomPosition | null {
	const parent = parentOf(node);
	if (!parent || !isElement(parent)) {
		return null;
	}
	const path = nodePathFromContentRoot(parent);
	return path ? { path, offset: childIndexOf(node) } : documentStart;
}

/** Whether the page whose records these are still shows the position; true for a last page. */
export function isDomPositionBeforePageBreak(
	position: DomPosition,
	records: readonly DomMutationRecord[],
	inclusive: boolean,
): boolean {
	if (position.offset < 0 || position.path.some((index) => index < 0)) {
		return false;
	}
	let index = records.length - 1;
	while (index >= 0 && records[index]?.type !== DomMutationType.PAGE_END) {
		index--;
	}
	const pageEnd = records[index];
	if (!pageEnd) {
		return true;
	}
	const order = compareDomPositions(position, pageEnd);
	return order < 0 || (inclusive && order === 0);
}

function lengthOf(node: Node): number {
	if (isElement(node)) {
		return childNodesOf(node).length;
	}
	return isText(node) ? node.data.length : 0;
}

function compareNumbers(a = 0, b = 0): -1 | 0 | 1 {
	return a === b ? 0 : a < b ? -1 : 1;
}
