import type { IReaderDocument } from "../../../engine/contracts/publication.ts";
import type { DomPosition } from "../../contracts.ts";
import { compareDomPositions } from "../../documents/dom/domPositions.ts";

/** What the order of locations depends on. `end` is exclusive, and null for a point. */
export interface LocationSpan {
	readonly firstDocument: IReaderDocument;
	readonly lastDocument: IReaderDocument;
	readonly start: DomPosition;
	readonly end: DomPosition | null;
}

export function isSpanBefore(span: LocationSpan, other: LocationSpan): boolean {
	return canCompare(span, other) && liesBefore(span, other);
}

export function isSpanAfter(span: LocationSpan, other: LocationSpan): boolean {
	return canCompare(span, other) && liesBefore(other, span);
}

/** Spans that only touch don't intersect, and a point at the end of a span lies outside. */
export function doSpansIntersect(span: LocationSpan, other: LocationSpan): boolean {
	return canCompare(span, other) && !liesBefore(span, other) && !liesBefore(other, span);
}

export function areSpansEqual(span: LocationSpan, other: LocationSpan): boolean {
	const isSameEnd = span.end && other.end ? comparePlaces(span.end, other.end) === 0 : span.end === other.end;
	return (
		span.firstDocument === other.firstDocument &&
		span.lastDocument === other.lastDocument &&
		comparePlaces(span.start, other.start) === 0 &&
		isSameEnd
	);
}

export function doesSpanContain(span: LocationSpan, other: LocationSpan): boolean {
	if (!span.end) {
		return areSpansEqual(span, other);
	}
	const endOrder = compareEnds(span, other);
	return (
		canCompare(span, other) && compareStarts(span, other) <= 0 && (other.end ? endOrder >= 0 : endOrder > 0)
	);
}

/** Documents outside the spine have no order among each other. */
function canCompare(span: LocationSpan, other: LocationSpan): boolean {
	return (
		span.firstDocument === other.firstDocument ||
		span.firstDocument.getIndexInSpine() !== -1 ||
		other.firstDocument.getIndexInSpine() !== -1
	);
}

function liesBefore(span: LocationSpan, other: LocationSpan): boolean {
	const order = comparePoints(span.lastDocument, span.end ?? span.start, other.firstDocument, other.start);
	return span.end ? order <= 0 : order < 0;
}

function compareStarts(span: LocationSpan, other: LocationSpan): number {
	return comparePoints(span.firstDocument, span.start, other.firstDocument, other.start);
}

function compareEnds(span: LocationSpan, other: LocationSpan): number {
	return comparePoints(
		span.lastDocument,
		span.end ?? span.start,
		other.lastDocument,
		other.end ?? other.start,
	);
}

function comparePoints(
	document: IReaderDocument,
	position: DomPosition,
	otherDocument: IReaderDocument,
	otherPosition: DomPosition,
): number {
	return (
		document.getIndexInSpine() - otherDocument.getIndexInSpine() || comparePlaces(position, otherPosition)
	);
}

/** Before a document's content and before its first text are one place: locators name now this, now that. */
function comparePlaces(position: DomPosition, other: DomPosition): number {
	return isDocumentStart(position) && isDocumentStart(other) ? 0 : compareDomPositions(position, other);
}

function isDocumentStart({ path, offset }: DomPosition): boolean {
	return offset === 0 && path.every((step) => step === 0);
}
