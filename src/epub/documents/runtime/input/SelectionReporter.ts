/*
 * Reports the document's selection to the host as paths, offsets and text, and keeps it empty
 * while `contentSelectionEnabled` is off. Property changes can clear the selection here, and the
 * browser tells of that later through the same `selectionchange` handler that hears of the user's
 * changes. The `#isClearing` flag connects the two, so that a clearing made here isn't reported.
 */
import { bodyOf, selectionOf } from "../../../../core/dom/documentMembers.ts";
import { allowIosSelection } from "../../../../engine/input/allowIosSelection.ts";
import { getTextWithoutReadings } from "../../behaviours/getTextWithoutReadings.ts";
import { nodePathFromContentRoot } from "../../dom/domPositions.ts";
import { IFrameMessageType, type SelectionChangedMessage } from "../../scripted/iframeMessages.ts";
import { isIos } from "../appleSystem.ts";
import type { HostChannel } from "../HostChannel.ts";
import type { RuntimePropertyStore } from "../RuntimePropertyStore.ts";
import type { DocumentEventInterceptor } from "./DocumentEventInterceptor.ts";

/** Tells what is selected, and selects nothing where the reader view doesn't want it. */
export class SelectionReporter {
	readonly #host: HostChannel;
	readonly #properties: RuntimePropertyStore;
	/** The next change is the one made here. */
	#isClearing = false;

	constructor(interceptor: DocumentEventInterceptor, host: HostChannel, properties: RuntimePropertyStore) {
		this.#host = host;
		this.#properties = properties;
		// In the capture phase both handlers run before the book's listeners, so a script that
		// stops the event can't hide it from them.
		interceptor.addHandler("selectionchange", () => this.#reportChange(), "capture");
		interceptor.addHandler("selectstart", (event) => this.#checkStart(event), "capture");
		properties.addListener((name) => this.#applyProperty(name));
	}

	#applyProperty(name: string): void {
		const isEnabled = this.#properties.get("contentSelectionEnabled");
		if (name === "contentSelectionEnabled" && isIos()) {
			allowIosSelection(bodyOf(document), isEnabled);
		}
		// While selection is disabled, a change of any property clears it, not just one of the two
		// named here.
		if (name === "clearContentSelection" || !isEnabled) {
			this.#clear();
		}
	}

	#clear(): void {
		const selection = selectionOf(document);
		// With no range there is nothing to remove and no event would follow. The flag would then
		// stay set and swallow the next real change.
		if (selection && selection.rangeCount > 0) {
			this.#isClearing = true;
			selection.removeAllRanges();
		}
	}

	#checkStart(event: Event): void {
		if (event.cancelable && !this.#properties.get("contentSelectionEnabled")) {
			event.preventDefault();
		}
	}

	#reportChange(): void {
		const selection = selectionOf(document);
		// The flag is good for one event, so it is reset whether or not that event is reported.
		const wasClearing = this.#isClearing;
		this.#isClearing = false;
		// When something was selected right after the clearing, the browser tells of both at once.
		if (!wasClearing || selection?.rangeCount) {
			this.#host.notify({ type: IFrameMessageType.SELECTION_CHANGED, ...describe(selection) });
		}
	}
}

function describe(selection: Selection | null): Omit<SelectionChangedMessage, "iframeId" | "type"> {
	// `getRangeAt(0)` throws when there is no range, hence the check of the count.
	const range = selection?.rangeCount ? selection.getRangeAt(0) : null;
	const startContainerPath = range && nodePathFromContentRoot(range.startContainer);
	// A collapsed range has no end: a caret at offset 4 gives `startOffset` 4, a null end path and
	// `endOffset` -1. An offset is also -1 when its container has no path.
	const endContainerPath = range && !range.collapsed ? nodePathFromContentRoot(range.endContainer) : null;
	return {
		startContainerPath,
		startOffset: range && startContainerPath ? range.startOffset : -1,
		endContainerPath,
		endOffset: range && endContainerPath ? range.endOffset : -1,
		selectionText: selection && range ? getTextWithoutReadings(selection) : null,
	};
}
