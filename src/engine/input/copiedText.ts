export interface ClipboardOptions {
	readonly allowCopy: boolean;
	readonly textToAppendOnCopy: string | null;
	readonly textToPrependOnCopy: string | null;
}

/**
 * The selected text as the reader sees it. A selection's own text breaks lines and leaves out what is hidden,
 * but is empty in places where a range still has its word.
 */
export function getSelectedText(selection: Selection): string {
	const text = selection.toString();
	return text || selection.rangeCount === 0 ? text : selection.getRangeAt(0).toString();
}

/** Lets plain text out of a document, or nothing, as the publication allows. */
export function copyPlainText(
	event: ClipboardEvent,
	selection: Selection | null,
	options: ClipboardOptions,
	getText = getSelectedText,
): void {
	if (event.cancelable && isPlatformCopyPrevented(options)) {
		event.preventDefault();
	}
	// A mere caret would empty the clipboard.
	if (options.allowCopy && event.clipboardData && selection && !selection.isCollapsed) {
		const { textToAppendOnCopy, textToPrependOnCopy } = options;
		const text = (textToPrependOnCopy ?? "") + getText(selection) + (textToAppendOnCopy ?? "");
		event.clipboardData.setData("text/plain", text);
		event.preventDefault();
	}
}

/** Whether the platform must not copy by itself: nothing may leave, or the text leaves with additions. */
export function isPlatformCopyPrevented(options: ClipboardOptions): boolean {
	return !options.allowCopy || !!options.textToAppendOnCopy || !!options.textToPrependOnCopy;
}
