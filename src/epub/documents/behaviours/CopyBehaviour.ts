/*
 * Catches the frame's copy events in the capture phase, ahead of listeners further down the tree.
 * The options decide whether the browser's own copy is stopped and whether the selection's text
 * goes to the clipboard instead.
 */
import { selectionOf } from "../../../core/dom/documentMembers.ts";
import {
	type ClipboardOptions,
	getCopiedText,
	isPlatformCopyPrevented,
} from "../../../engine/input/copiedText.ts";
import type { IElementBehaviour } from "./ElementBehaviourRegistry.ts";

/** Lets plain text out of the document, or nothing, as the publication allows. */
export class CopyBehaviour implements IElementBehaviour {
	readonly #window: Window;
	readonly #options: ClipboardOptions;

	constructor(frameWindow: Window, options: ClipboardOptions) {
		this.#window = frameWindow;
		this.#options = options;
	}

	attach(): void {
		// Capture is part of a listener's identity, so `detach` must pass the same `true`.
		this.#window.addEventListener("copy", this, true);
	}

	detach(): void {
		this.#window.removeEventListener("copy", this, true);
	}

	handleEvent(event: Event): void {
		const { clipboardData } = event as ClipboardEvent;
		if (event.cancelable && isPlatformCopyPrevented(this.#options)) {
			event.preventDefault();
		}
		const selection = selectionOf(this.#window.document);
		// A mere caret would empty the clipboard.
		if (this.#options.allowCopy && clipboardData && selection && !selection.isCollapsed) {
			clipboardData.setData("text/plain", getCopiedText(selection, this.#options));
			// Without this the browser would put its own copy of the selection in place of the
			// text just set.
			event.preventDefault();
		}
	}
}
