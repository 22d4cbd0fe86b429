import { isElement, localNameOf, parentOf } from "../../../core/dom/documentMembers.ts";
import {
	copyEventTarget,
	type EventTargetXmlElementNodeData,
} from "../../../core/dom/EngineEventTargetNodeUtils.ts";
import { VisibleContentRectType } from "../../../core/readingsystem/viewEnumerations.ts";
import type { StepwiseWork } from "../../../engine/support/BackgroundWork.ts";
import { isOnSameLine } from "../../../engine/view/isOnSameLine.ts";
import type { DomPoint } from "../dom/domPositions.ts";
import { pointAfter, pointBefore } from "./nodeOrder.ts";
import { walkRange } from "./rangeWalk.ts";
import { splitIntoLines } from "./textLines.ts";

/** A line of text or a picture, in the coordinates of the document's own window. */
export interface VisibleContentItem {
	readonly start: DomPoint;
	readonly end: DomPoint;
	readonly rect: DOMRectReadOnly;
	readonly type: VisibleContentRectType;
}

interface ContentPart {
	readonly node: Element | Text;
	readonly from: number;
	readonly to: number;
}

const replacedElements: ReadonlySet<string> = new Set(["video", "img", "picture"]);

/** How far a box may stick out of the line it belongs to, as a part of the less high box's height. */
const lineTolerance = 0.2;

/** Video, pictures and their frames: what highlights and hit areas cover as one box. */
export function isReplacedElement(element: Element): boolean {
	return replacedElements.has(localNameOf(element).toLowerCase());
}

/** Whole chapters are visible where they are scrolled. */
export function* collectVisibleContentItems(
	start: DomPoint,
	end: DomPoint,
	body: Element,
): StepwiseWork<VisibleContentItem[]> {
	const items: VisibleContentItem[] = [];
	for (const { node, from, to } of collectParts(start, end, body)) {
		if (isElement(node)) {
			items.push({
				start: pointBefore(node),
				end: pointAfter(node),
				rect: node.getBoundingClientRect(),
				type: VisibleContentRectType.ELEMENT,
			});
		} else if (isVisible(node)) {
			for (const line of splitIntoLines(node, from, to)) {
				items.push({
					start: { node, offset: line.start },
					end: { node, offset: line.end },
					rect: line.rect,
					type: VisibleContentRectType.LINE_BOX,
				});
				yield;
			}
		}
		yield;
	}
	return joinLines(items.filter(({ rect }) => rect.width > 0 || rect.height > 0));
}

/** Pictures, and the parts of texts that lie between the points. */
function collectParts(start: DomPoint, end: DomPoint, body: Element): ContentPart[] {
	const parts: ContentPart[] = [];
	walkRange(start, end, body, {
		visitElement(node) {
			if (isReplacedElement(node) && parentOf(node)) {
				parts.push({ node, from: 0, to: 0 });
			}
		},
		visitText: (node, from, to) => parts.push({ node, from, to }),
	});
	return parts;
}

function isVisible(text: Text): boolean {
	const parent = parentOf(text);
	return isElement(parent) && getComputedStyle(parent).visibility === "visible";
}

/** Of the innermost element around the item. */
export function getItemNodeData({ start, end }: VisibleContentItem): EventTargetXmlElementNodeData | null {
	const range = new Range();
	range.setStart(start.node, start.offset);
	range.setEnd(end.node, end.offset);
	const container = range.commonAncestorContainer;
	const element = isElement(container) ? container : parentOf(container);
	return copyEventTarget(element);
}

/** Inline elements cut a line of text into pieces, and the reader sees one line. */
function joinLines(items: readonly VisibleContentItem[]): VisibleContentItem[] {
	const joined: VisibleContentItem[] = [];
	for (const item of items) {
		const last = joined[joined.length - 1];
		if (last && isText(last) && isText(item) && isSameLine(last.rect, item.rect)) {
			joined[joined.length - 1] = { ...last, end: item.end, rect: union(last.rect, item.rect) };
		} else {
			joined.push(item);
		}
	}
	return joined;
}

function isText({ type }: VisibleContentItem): boolean {
	return type === VisibleContentRectType.LINE_BOX;
}

function isSameLine(a: DOMRectReadOnly, b: DOMRectReadOnly): boolean {
	return isOnSameLine(a, b, lineTolerance * Math.min(a.height, b.height));
}

function union(a: DOMRectReadOnly, b: DOMRectReadOnly): DOMRectReadOnly {
	const left = Math.min(a.left, b.left);
	const top = Math.min(a.top, b.top);
	return new DOMRectReadOnly(
		left,
		top,
		Math.max(a.right, b.right) - left,
		Math.max(a.bottom, b.bottom) - top,
	);
}
