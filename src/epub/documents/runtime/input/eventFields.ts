import { childIndexOf } from "../../../../core/dom/childIndexOf.ts";
import { isElement, parentOf } from "../../../../core/dom/documentMembers.ts";
import type { MousePositionRecord } from "../../../../engine/events/inputEvents.ts";
import { nodePathFromContentRoot } from "../../dom/domPositions.ts";
import type { MouseEventFields } from "../../scripted/iframeMessages.ts";
import type { DocumentEventInterceptor } from "./DocumentEventInterceptor.ts";

type TargetPosition = Pick<MouseEventFields, "containerPath" | "nodeOffset">;

export const noPosition: TargetPosition = { containerPath: null, nodeOffset: -1 };

/** Where the node stands among what the reader reads. */
export function getNodePosition(node: EventTarget | null): TargetPosition {
	const parent = node instanceof Node ? parentOf(node) : null;
	const containerPath = parent && isElement(parent) ? nodePathFromContentRoot(parent) : null;
	return node instanceof Node && containerPath
		? { containerPath, nodeOffset: childIndexOf(node) }
		: noPosition;
}

interface EventWithPlace extends MousePositionRecord {
	readonly isTrusted: boolean;
}

/** What clicks and pointers have in common; the rest the caller knows. */
export function createPlaceFields(
	place: EventWithPlace,
	event: Event,
	interceptor: DocumentEventInterceptor,
): Omit<MouseEventFields, "containerPath" | "defaultPrevented" | "href" | "nodeData" | "nodeOffset"> {
	return {
		buttons: place.buttons,
		clientX: place.clientX,
		clientY: place.clientY,
		ctrlKey: place.ctrlKey,
		isTrusted: place.isTrusted,
		metaKey: place.metaKey,
		pageX: place.pageX,
		pageY: place.pageY,
		processedByDocument: interceptor.isProcessed(event),
		screenX: place.screenX,
		screenY: place.screenY,
		windowInnerHeight: window.innerHeight,
		windowInnerWidth: window.innerWidth,
	};
}
