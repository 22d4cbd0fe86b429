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

/** What a copy puts on the clipboard. */
export function getCopiedText(selectedText: string, options: ClipboardOptions): string {
	return (options.textToPrependOnCopy ?? "") + selectedText + (options.textToAppendOnCopy ?? "");
}

/** Whether the platform must not copy by itself: nothing may leave, or the text leaves with additions. */
export function isPlatformCopyPrevented(options: ClipboardOptions): boolean {
	return !options.allowCopy || !!options.textToAppendOnCopy || !!options.textToPrependOnCopy;
}
