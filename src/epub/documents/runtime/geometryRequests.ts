/*
 * Answers one request of the reader page about places in this document. Container paths and
 * offsets are resolved against the content root to DOM points, the geometry helpers measure or
 * search from there, and what they find is copied into plain objects. Points found in the DOM go
 * the other way, back into paths, before they leave. Nothing is kept here between calls.
 */
import { Logger } from "../../../core/logging/Logger.ts";
import { finishWork } from "../../../engine/support/BackgroundWork.ts";
import type { DomPosition } from "../../contracts.ts";
import { contentRootOf, domPositionFromPoint, resolveDomPosition } from "../dom/domPositions.ts";
import { focusNearPoint } from "../geometry/focusTarget.ts";
import { dropStrayRect, getCaretRect, getRangeRects } from "../geometry/overlayRects.ts";
import { findPointAtHeight } from "../geometry/pointAtHeight.ts";
import {
	collectVisibleContentItems,
	getItemNodeData,
	type VisibleContentItem,
} from "../geometry/visibleContentItems.ts";
import {
	type ContainerPath,
	type DocumentAnswer,
	type FetchContentPositionMessage,
	type FetchOverlayRectsMessage,
	type FetchVisibleContentRectsMessage,
	type FocusMessage,
	IFrameMessageType,
	maxContentRects,
	type SerializedContentRect,
} from "../scripted/iframeMessages.ts";
import { isIos } from "./appleSystem.ts";

export type GeometryRequest =
	FetchContentPositionMessage | FetchOverlayRectsMessage | FetchVisibleContentRectsMessage | FocusMessage;

/** Tells where content lies, for the reader page, which can't see into the document. */
export function answerGeometryRequest(request: GeometryRequest): DocumentAnswer {
	const body = contentRootOf(document);
	// Every kind of request needs the root, so without one the call throws before it looks at the
	// type, and no answer is returned.
	if (!body) {
		throw new Error("The document is empty");
	}
	switch (request.type) {
		case IFrameMessageType.FETCH_CONTENT_POSITION: {
			const { y, chooseLocationAfterElement, findShallowestContentLocation } = request;
			const { node, offset } = findPointAtHeight(
				body,
				y,
				chooseLocationAfterElement,
				findShallowestContentLocation,
			);
			// A point that has no position still gets an answer, with an empty path and offset 0.
			const position = domPositionFromPoint(node, offset);
			return { type: request.type, containerPath: position?.path ?? [], offset: position?.offset ?? 0 };
		}
		case IFrameMessageType.FETCH_VISIBLE_CONTENT_RECTS: {
			const start = toPosition(request.startContainerPath, request.startOffset);
			// Without an end the range shrinks to the start point. Without a start the answer has
			// no rects, even when an end was given.
			const end = toPosition(request.endContainerPath, request.endOffset) ?? start;
			const items =
				start && end
					? finishWork(
							collectVisibleContentItems(
								resolveDomPosition(start, body),
								resolveDomPosition(end, body),
								body,
							),
						)
					: [];
			// An item that serializeItem gives up on becomes an empty array, which flatMap drops:
			// three items with one failure give two rects. Such items therefore don't count
			// towards the limit below.
			const rects = items.flatMap((item) => serializeItem(item, request.includeNodeData) ?? []);
			// Even to read what it doesn't take would keep the page busy.
			rects.splice(maxContentRects);
			return { type: IFrameMessageType.VISIBLE_CONTENT_RECTS, rects };
		}
		case IFrameMessageType.FETCH_OVERLAY_RECTS: {
			const start = resolveDomPosition(
				{ path: request.startContainerPath, offset: request.startOffset },
				body,
			);
			const end = toPosition(request.endContainerPath, request.endContainerOffset);
			// Only a missing end path or offset asks for the caret. An end equal to the start is
			// still measured as a range.
			const rects = end
				? getRangeRects(start, resolveDomPosition(end, body), body)
				: [getCaretRect(start, body)];
			return {
				type: IFrameMessageType.OVERLAY_RECTS,
				data: (isIos() ? dropStrayRect(rects) : rects).map(({ top, left, bottom, right, width, height }) => ({
					top,
					left,
					bottom,
					right,
					width,
					height,
				})),
			};
		}
		case IFrameMessageType.FOCUS: {
			const { containerPath: path, offset } = request;
			// The answer says only that this call returned, not that anything got the focus.
			focusNearPoint(resolveDomPosition({ path, offset }, body), body, request);
			return { type: IFrameMessageType.FOCUS_DONE };
		}
	}
}

function toPosition(path: ContainerPath | undefined, offset: number | null | undefined): DomPosition | null {
	// The type of the offset is checked, not its truth, because 0 is a valid offset. An empty path
	// counts too: [] with 0 gives a position, while a path with a null offset gives null.
	return path && typeof offset === "number" ? { path, offset } : null;
}

function serializeItem(item: VisibleContentItem, includeNodeData: boolean): SerializedContentRect | null {
	const start = domPositionFromPoint(item.start.node, item.start.offset);
	const end = domPositionFromPoint(item.end.node, item.end.offset);
	// Both ends must have a path. One that is missing costs only this item, and the other rects
	// are still sent.
	if (!start || !end) {
		Logger.logError(
			"Iframe fetchVisibleContentRects: Expected startPosition and endPosition in internal rect.",
		);
		return null;
	}
	const { x, y, width, height } = item.rect;
	return {
		startContainerPath: start.path,
		startOffset: start.offset,
		endContainerPath: end.path,
		endOffset: end.offset,
		nodeData: includeNodeData ? getItemNodeData(item) : null,
		rect: { x, y, width, height },
		type: item.type,
	};
}
