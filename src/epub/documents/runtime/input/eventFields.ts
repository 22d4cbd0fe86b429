/*
 * Describes an event's target and window for the messages to the host. A position is made of the
 * path to the target's parent element and the target's index in that parent, so the two are either
 * both known or both replaced by the values of noPosition.
 */
import { childIndexOf } from "../../../../core/dom/childIndexOf.ts";
import { isElement, parentOf } from "../../../../core/dom/documentMembers.ts";
import { nodePathFromContentRoot } from "../../dom/domPositions.ts";
import type { MouseEventFields } from "../../scripted/iframeMessages.ts";
import type { DocumentEventInterceptor } from "./DocumentEventInterceptor.ts";

type TargetPosition = Pick<MouseEventFields, "containerPath" | "nodeOffset">;

export const noPosition: TargetPosition = { containerPath: null, nodeOffset: -1 };

/** Where the node stands among what the reader reads. */
export function getNodePosition(node: EventTarget | null): TargetPosition {
	// The window is an event target but no node, and a node right under the document has no parent
	// element; both end as noPosition.
	const parent = node instanceof Node ? parentOf(node) : null;
	const containerPath = parent && isElement(parent) ? nodePathFromContentRoot(parent) : null;
	return node instanceof Node && containerPath
		? { containerPath, nodeOffset: childIndexOf(node) }
		: noPosition;
}

/** What the page has to know of clicks and pointers besides their place. */
export function createWindowFields(
	event: Event,
	interceptor: DocumentEventInterceptor,
): Pick<MouseEventFields, "processedByDocument" | "windowInnerHeight" | "windowInnerWidth"> {
	return {
		processedByDocument: interceptor.isProcessed(event),
		windowInnerHeight: window.innerHeight,
		windowInnerWidth: window.innerWidth,
	};
}
