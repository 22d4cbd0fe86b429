/*
 * Turns the document's answers about positions and rectangles into the engine's own objects.
 * Answers come in as unknown, and each field goes through a reader that puts 0, null or an empty
 * list in place of a wrong value, so a malformed answer gives less geometry rather than an
 * exception.
 */
import { VisibleContentRectType } from "../../../core/readingsystem/viewEnumerations.ts";
import type { IContentLocation } from "../../../engine/contracts/content.ts";
import { VisibleContentRect } from "../../../engine/view/VisibleContentRects.ts";
import type { DomPosition } from "../../contracts.ts";
import { maxContentRects } from "./iframeMessages.ts";
import { type MessageFields, readFields, readNodeData, readNumber, readPosition } from "./messageFields.ts";

/** Null when the document found none. */
export function readContentPosition(answer: unknown): DomPosition | null {
	// Path [0, 2] with offset -1 gives offset 0 in that container; a path with a negative index
	// gives null.
	const { containerPath, offset } = readFields(answer);
	return readPosition(containerPath, offset);
}

/**
 * A malformed item isn't dropped but becomes a rectangle of zeros.
 */
export function readOverlayRects(answer: unknown): DOMRectReadOnly[] {
	return readList(readFields(answer).data).map(
		({ left, top, width, height }) =>
			new DOMRectReadOnly(readNumber(left), readNumber(top), readNumber(width), readNumber(height)),
	);
}

/** The positions are those in the prepared document. */
export function readContentRects(
	answer: unknown,
	createLocation: (start: DomPosition, end: DomPosition) => IContentLocation,
): VisibleContentRect[] {
	return readList(readFields(answer).rects).flatMap((item) => {
		const start = readPosition(item.startContainerPath, item.startOffset);
		const end = readPosition(item.endContainerPath, item.endOffset);
		const { x, y, width, height } = readFields(item.rect);
		const rect = { x: readNumber(x), y: readNumber(y), width: readNumber(width), height: readNumber(height) };
		const nodeData = readNodeData(item.nodeData) ?? undefined;
		const type =
			item.type === VisibleContentRectType.ELEMENT
				? VisibleContentRectType.ELEMENT
				: VisibleContentRectType.LINE_BOX;
		// An entry that lacks either end is left out. The location is handed over as a function,
		// so none is created while the list is read.
		return start && end
			? [new VisibleContentRect(rect, () => createLocation(start, end), nodeData, type)]
			: [];
	});
}

/**
 * Cutting comes before mapping, so an overlong list costs no more than the limit.
 */
function readList(value: unknown): MessageFields[] {
	return Array.isArray(value) ? value.slice(0, maxContentRects).map(readFields) : [];
}
