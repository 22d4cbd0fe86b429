import { boxOf, firstChildOf, isElement, isText } from "../../../core/dom/documentMembers.ts";
import { isNonBlankText } from "../../../core/text/whitespace.ts";
import type { DomPoint } from "../dom/domPositions.ts";
import { childAt, nextNode, nodeAfter } from "./nodeOrder.ts";
import { walkRange } from "./rangeWalk.ts";
import { isReplacedElement } from "./visibleContentItems.ts";
import { hasArea, isVisibleNode } from "./visibleNodes.ts";

/** What a mark over the text between two points must cover, in the coordinates of the document's own window. */
export function getRangeRects(start: DomPoint, end: DomPoint, body: Element): DOMRectReadOnly[] {
	const rects: DOMRectReadOnly[] = [];
	walkRange(start, end, body, {
		visitElement(element) {
			if (isReplacedElement(element) || !firstChildOf(element)) {
				rects.push(boxOf(element));
			}
		},
		visitText(text, from, to) {
			rects.push(...getTextRects(text, from, to));
		},
	});
	return rects.filter(hasArea);
}

/** Safari on iOS may add a box in the corner of the window that belongs to nothing. */
export function dropStrayRect(rects: readonly DOMRectReadOnly[]): readonly DOMRectReadOnly[] {
	const last = rects[rects.length - 1];
	return rects.length > 1 && last?.left === 0 && last.top === 0 ? rects.slice(0, -1) : rects;
}

/** A rectangle without size, where the mark for a point belongs. */
export function getCaretRect(point: DomPoint, body: Element): DOMRectReadOnly {
	const rect = getRectAtPoint(point) ?? getRectBehindPoint(point, body);
	if (rect) {
		return new DOMRectReadOnly(rect.left, rect.top);
	}
	const { left, bottom } = body.getBoundingClientRect();
	return new DOMRectReadOnly(left, bottom);
}

function getRectAtPoint({ node, offset }: DomPoint): DOMRectReadOnly | null {
	if (isText(node)) {
		return isNonBlankText(node.data) ? getCharacterRect(node, offset) : null;
	}
	const child = childAt(node, offset);
	return child && isVisibleNode(child) ? getStartRect(child) : null;
}

/** Of the first visible thing that follows. */
function getRectBehindPoint({ node, offset }: DomPoint, body: Element): DOMRectReadOnly | null {
	let current = childAt(node, offset) ?? nodeAfter(node, body);
	while (current && !isVisibleNode(current)) {
		current = nextNode(current, body);
	}
	if (current && isText(current)) {
		return getCharacterRect(current, current.data.search(/\S|$/) + 1);
	}
	return current && getStartRect(current);
}

function getStartRect(node: Node): DOMRectReadOnly | null {
	if (isText(node)) {
		// The first line's box: the one around all lines begins further left when the text begins within a line.
		return getTextRects(node, 0, node.data.length)[0] ?? null;
	}
	return isElement(node) ? boxOf(node) : null;
}

/** Of the last character when the offset lies behind it. */
function getCharacterRect(text: Text, offset: number): DOMRectReadOnly | null {
	const { data } = text;
	const start = Math.min(offset, data.length - 1);
	// WebKit has no boxes for the white space that isn't shown, so the letter behind it counts.
	const end = start + data.slice(start).search(/\S|.$/s) + 1;
	return getTextRects(text, start, end)[0] ?? null;
}

function getTextRects(text: Text, start: number, end: number): DOMRect[] {
	const range = new Range();
	range.setStart(text, start);
	range.setEnd(text, end);
	return Array.from(range.getClientRects());
}
