import { selectionOf } from "../../core/dom/documentMembers.ts";
import { type ClipboardOptions, copyPlainText, getSelectedText } from "./copiedText.ts";
import type { FrameListener, FrameWindow } from "./frameContent.ts";

/**
 * Lets plain text out of a frame, or nothing, as the publication allows. The platform would copy the looks too, and
 * the text over a PDF's picture is invisible.
 */
export class FrameCopies implements FrameListener {
	readonly #window: FrameWindow;
	readonly #getOptions: () => ClipboardOptions;
	readonly #getText: (selection: Selection) => string;

	constructor(window: FrameWindow, getOptions: () => ClipboardOptions, getText = getSelectedText) {
		this.#window = window;
		this.#getOptions = getOptions;
		this.#getText = getText;
		window.addEventListener("copy", this, true);
	}

	destroy(): void {
		this.#window.removeEventListener("copy", this, true);
	}

	handleEvent(event: Event): void {
		const selection = selectionOf(this.#window.document);
		copyPlainText(event as ClipboardEvent, selection, this.#getOptions(), this.#getText);
	}
}
