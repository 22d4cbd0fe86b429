/*
 * Registers capture handlers for copying, context menus and drags, as the init message asks. The
 * copy handler is added in any case and passes the document's selection on to copyPlainText; those
 * for menus and drags are added only if an option calls for them when this runs.
 */
import { isElement, localNameOf, parentOf, selectionOf } from "../../../../core/dom/documentMembers.ts";
import { preventDefault } from "../../../../engine/input/blockingBehaviours.ts";
import { copyPlainText, isPlatformCopyPrevented } from "../../../../engine/input/copiedText.ts";
import { getTextWithoutReadings } from "../../behaviours/getTextWithoutReadings.ts";
import { mediaElements } from "../../dom/mediaElements.ts";
import type { InitMessage } from "../../scripted/iframeMessages.ts";
import type { DocumentEventInterceptor } from "./DocumentEventInterceptor.ts";

/** Keeps the platform from what the host app doesn't want: copying, dragging, menus. */
export function restrictPlatformActions(interceptor: DocumentEventInterceptor, init: InitMessage): void {
	interceptor.addHandler("copy", (event) => copy(event as ClipboardEvent, init), "capture");
	if (init.preventDefaultContextMenu || init.preventDefaultContextMenuOnMediaElements) {
		// The first option blocks every menu. With only the second one set, the target decides: a
		// menu on plain text stays, one within a media element is blocked.
		const isBlocked = (event: Event) => init.preventDefaultContextMenu || isInsideMedia(event.target);
		interceptor.addHandler("contextmenu", (event) => isBlocked(event) && preventDefault(event), "capture");
	}
	if (init.preventDragAndDropActions) {
		interceptor.addHandler("dragstart", preventDefault, "capture");
	}
}

function copy(event: ClipboardEvent, options: InitMessage): void {
	if (isPlatformCopyPrevented(options)) {
		// The book's scripts could put something else there.
		event.stopImmediatePropagation();
	}
	copyPlainText(event, selectionOf(document), options, getTextWithoutReadings);
}

function isInsideMedia(target: EventTarget | null): boolean {
	// Starts at the target itself and climbs, since the event may come from a child of the media
	// element. A target that is no node gives false at once.
	for (let node = target instanceof Node ? target : null; node; node = parentOf(node)) {
		if (isElement(node) && mediaElements.has(localNameOf(node))) {
			return true;
		}
	}
	return false;
}
