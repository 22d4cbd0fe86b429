import { logFailureAsWarning } from "../../../core/logging/logFailure.ts";
import { createObjectUrl } from "../../../core/platform/objectUrls.ts";

/**
 * A source without bytes, for an element whose own is still loading. Chromium greys out the play button of an element
 * that has none, and a press on it would be lost. Null where it isn't needed.
 */
export function createWaitingSource(element: HTMLMediaElement): string | null {
	return element.controls && navigator.userAgent.includes("Chrome/")
		? createObjectUrl(new MediaSource())
		: null;
}

/** A new source pauses the element, which may have been told to play while it waited. */
export function replaceSource(element: HTMLMediaElement, replace: () => void): void {
	const isAwaited = !element.paused;
	replace();
	if (isAwaited) {
		element.play().catch(logFailureAsWarning);
	}
}
