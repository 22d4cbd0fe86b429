/*
 * Walks the nodes between two points and hands the visitor each displayed element and each piece
 * of text. Both points are first moved out of undisplayed elements, and only then compared, since
 * moving may change their order. The text that holds the end is kept out of the loop and comes
 * last, cut at its offset. An element is visited before its content, even if the end lies inside
 * it; those around the start are not visited.
 */
import { isElement, isText, localNameOf, parentOf } from "../../../core/dom/documentMembers.ts";
import type { DomPoint } from "../dom/domPositions.ts";
import { undisplayedElements } from "../dom/undisplayedElements.ts";
import { childAt, nextNode, nodeAfter, pointAfter } from "./nodeOrder.ts";

/** Gets what lies between two points, in document order. */
export interface RangeVisitor {
	visitElement(element: Element): void;
	/** With the part of the text that lies between the points. */
	visitText(text: Text, start: number, end: number): void;
}

export function walkRange(start: DomPoint, end: DomPoint, body: Element, visitor: RangeVisitor): void {
	const from = leaveUndisplayed(start, body);
	const to = leaveUndisplayed(end, body);
	if (isAfter(from, to)) {
		return;
	}
	// One text holding both points needs both offsets at once. Equal points give an empty part
	// here.
	if (isText(from.node) && from.node === to.node) {
		visitor.visitText(from.node, from.offset, to.offset);
		return;
	}
	// The first node that is no longer visited: with an end at offset 2 of the body, its third
	// child. Null lets the walk run to the end of the body.
	const stop = isText(to.node) ? to.node : (childAt(to.node, to.offset) ?? nodeAfter(to.node, body));
	for (let node = firstNode(from, body); node && node !== stop; ) {
		if (isText(node)) {
			visitor.visitText(node, node === from.node ? from.offset : 0, node.data.length);
		} else if (isElement(node) && isDisplayed(node)) {
			visitor.visitElement(node);
		}
		// Going on behind an undisplayed element skips its whole content, texts included.
		node = isElement(node) && !isDisplayed(node) ? nodeAfter(node, body) : nextNode(node, body);
	}
	if (isText(to.node) && to.offset > 0) {
		visitor.visitText(to.node, 0, to.offset);
	}
}

function isDisplayed(element: Element): boolean {
	return !undisplayedElements.has(localNameOf(element));
}

/**
 * A start behind the last letter of a text begins with what follows, so that no empty part is
 * visited.
 */
function firstNode({ node, offset }: DomPoint, body: Element): Node | null {
	if (isText(node) && offset < node.data.length) {
		return node;
	}
	return childAt(node, offset) ?? nodeAfter(node, body);
}

/** The point behind the outermost undisplayed element around it. */
function leaveUndisplayed(point: DomPoint, body: Element): DomPoint {
	let outermost: Node | null = null;
	for (let node: Node | null = point.node; node && node !== body; node = parentOf(node)) {
		if (isElement(node) && !isDisplayed(node)) {
			outermost = node;
		}
	}
	// For a point inside the body's second child, if undisplayed, this is offset 2 of the body.
	return outermost ? pointAfter(outermost) : point;
}

function isAfter(a: DomPoint, b: DomPoint): boolean {
	const range = new Range();
	range.setStart(a.node, a.offset);
	// An end before the start takes the start with it.
	range.setEnd(b.node, b.offset);
	// Equal points leave the start where it was and don't count as after.
	return range.startContainer !== a.node || range.startOffset !== a.offset;
}
