/*
 * Takes over the copy event of a document when the publication's clipboard options call for it,
 * and puts text of its own on the clipboard. The options are asked for at each copy, not kept from
 * the constructor.
 */
import { getCopiedText, isPlatformCopyPrevented } from "../../engine/input/copiedText.ts";
import type { PdfReaderDocument } from "../PdfReaderDocument.ts";

/** Lets text out of the page as the publication allows. */
export class PdfTextLayerCopyHandler {
	readonly #document: Document;
	readonly #readerDocument: PdfReaderDocument;

	constructor(document: Document, readerDocument: PdfReaderDocument) {
		this.#document = document;
		this.#readerDocument = readerDocument;
		document.addEventListener("copy", this);
	}

	destroy(): void {
		this.#document.removeEventListener("copy", this);
	}

	handleEvent(event: Event): void {
		const { clipboardOptions } = this.#readerDocument.getReaderPublication().getCurrentOptions();
		if (!event.cancelable || !isPlatformCopyPrevented(clipboardOptions)) {
			return;
		}
		// From here on the browser copies nothing by itself: if the text below is not set, the
		// clipboard keeps what it had.
		event.preventDefault();
		const { clipboardData } = event as ClipboardEvent;
		const selection = this.#document.getSelection();
		// A mere caret would empty the clipboard.
		if (clipboardOptions.allowCopy && clipboardData && selection && !selection.isCollapsed) {
			clipboardData.setData("text/plain", getCopiedText(selection, clipboardOptions));
		}
	}
}
