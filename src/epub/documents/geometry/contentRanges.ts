import {
	firstChildOf,
	isElement,
	isHtmlElement,
	isText,
	nextSiblingOf,
	previousSiblingOf,
} from "../../../core/dom/documentMembers.ts";
import { isNonBlankText } from "../../../core/text/whitespace.ts";
import type { TopOffsets } from "../../../engine/view/renderableTypes.ts";
import type { DomMutationRecord, DomPosition } from "../../contracts.ts";
import {
	compareDomPositions,
	contentRootOf,
	documentStart,
	domPositionFromPoint,
	resolveDomPosition,
} from "../dom/domPositions.ts";
import { toSourcePosition } from "../dom/positionMapping.ts";
import { type Direction, findAtom } from "./contentAtoms.ts";
import { findPointFromBottom, findPointFromTop } from "./contentPositionSearch.ts";
import { nodeAtPoint, pointBefore } from "./nodeOrder.ts";
import { climb, getShallowestEnd, getShallowestStart } from "./shallowestPoint.ts";

/** A point's start and end; no end for a place. */
export type PositionRange = readonly [start: DomPosition, end: DomPosition | null];

export interface PositionRanges {
	previous: PositionRange | null;
	visible: PositionRange | null;
	next: PositionRange | null;
}

const noRanges: PositionRanges = { previous: null, visible: null, next: null };

/** The ends of the three ranges, as far as they were found, in the source document. */
export interface RangeEdges {
	previousStart: DomPosition | null;
	start: DomPosition | null;
	end: DomPosition | null;
	nextEnd: DomPosition | null;
}

/** A shown document, and the one of the publication that it was made from. */
export interface ShownDocument {
	body: Element;
	sourceDocument: Document;
	records: readonly DomMutationRecord[];
}

/**
 * The content above, in and below a scrolled view, as positions in the source document. The ranges touch, and none
 * of them is empty.
 */
export function findRangesByTopOffsets(shown: ShownDocument, offsets: TopOffsets): PositionRanges {
	const { body, sourceDocument, records } = shown;
	if (!isHtmlElement(body)) {
		return noRanges;
	}
	const [previousTop, visibleTop, visibleBottom, nextBottom] = offsets;
	const startAt = (y: number) =>
		toSourcePosition(getShallowestStart(findPointFromTop(body, y), body), records);
	const endAt = (y: number) =>
		toSourcePosition(getShallowestEnd(findPointFromBottom(body, y), body), records);
	return connectRanges(sourceDocument, {
		previousStart: startAt(previousTop),
		start: startAt(visibleTop),
		end: endAt(visibleBottom),
		nextEnd: endAt(nextBottom),
	});
}

/** Moves the edges so that no range is empty or overlaps another. */
export function connectRanges(sourceDocument: Document, edges: RangeEdges): PositionRanges {
	const sourceBody = contentRootOf(sourceDocument);
	if (!sourceBody || !firstChildOf(sourceBody)) {
		return { ...noRanges, visible: [documentStart, null] };
	}
	let { previousStart, end, nextEnd } = edges;
	const { start } = edges;
	if (start && end && compareDomPositions(start, end) === 0) {
		end = findAdjacentPosition(sourceBody, end, "forward");
	}
	if (!start || !end) {
		return noRanges;
	}
	if (previousStart && compareDomPositions(previousStart, start) >= 0) {
		previousStart = findAdjacentPosition(sourceBody, start, "backward");
	}
	if (nextEnd && compareDomPositions(nextEnd, end) <= 0) {
		nextEnd = findAdjacentPosition(sourceBody, end, "forward");
	}
	return {
		previous: previousStart && [previousStart, start],
		visible: [start, end],
		next: nextEnd && [end, nextEnd],
	};
}

/** The nearest other content of a document that isn't laid out. */
function findAdjacentPosition(
	body: Element,
	position: DomPosition,
	direction: Direction,
): DomPosition | null {
	const atom = findAtom(nodeAtPoint(resolveDomPosition(position, body)), body, direction);
	if (!atom) {
		return null;
	}
	const siblingOf = direction === "forward" ? previousSiblingOf : nextSiblingOf;
	const highest = climb(atom, body, siblingOf, isContent);
	const point = highest === body ? { node: body, offset: 0 } : pointBefore(highest);
	return domPositionFromPoint(point.node, point.offset);
}

function isContent(node: Node): boolean {
	return isElement(node) || (isText(node) && isNonBlankText(node.data));
}
