/*
 * Moves the focus to a page's text frame, to the body inside it, or to both in turn, as the
 * options ask. A frame without a body makes it throw before anything is changed.
 */
import type { FocusOptions } from "../../engine/view/renderableTypes.ts";
import { PdfFormatAdapterError, PdfFormatAdapterErrorType } from "../PdfFormatAdapterError.ts";

/** Lets screen readers and the keyboard begin at the page. */
export function focusTextLayer(frame: HTMLIFrameElement, options: FocusOptions): void {
	const body = frame.contentDocument?.body;
	if (!body) {
		throw new PdfFormatAdapterError(
			PdfFormatAdapterErrorType.DOCUMENT_NOT_RENDERED,
			"Unable to focus(), textLayer not rendered",
		);
	}
	// A tabindex that is there already is kept.
	for (const element of [frame, body]) {
		if (!element.hasAttribute("tabindex")) {
			element.setAttribute("tabindex", "-1");
		}
	}
	if (options.focusOnPageContainer) {
		frame.focus({ preventScroll: true });
	}
	// Comes last, so that the body ends up with the focus if both options are set.
	if (options.focusOnPageBodyElement) {
		body.focus({ preventScroll: true });
	}
}
