import { waitAtMost } from "../../../../core/tasks/waitAtMost.ts";

const pictureTimeoutMs = 4000;

/**
 * The book's scripts run long after the document was loaded. For them it is still loading, until the function that this
 * returns tells them otherwise.
 */
export function postponeLoadEvents(): (
	areScriptsDisabled: boolean,
	pictures: Promise<unknown>,
) => Promise<void> {
	let readyState: DocumentReadyState = "loading";
	Object.defineProperty(document, "readyState", { configurable: true, get: () => readyState });
	// What scripts write would take the place of the whole document, and end the reader's own listeners.
	const ignore = () => {};
	Object.assign(Document.prototype, { open: ignore, write: ignore, writeln: ignore });
	return async (areScriptsDisabled, pictures) => {
		readyState = "complete";
		document.dispatchEvent(new Event("readystatechange"));
		if (!areScriptsDisabled) {
			document.dispatchEvent(new Event("DOMContentLoaded", { bubbles: true }));
			// Many scripts then draw the pictures, or ask for their sizes.
			await waitAtMost(pictureTimeoutMs, pictures);
			window.dispatchEvent(new UIEvent("load", { view: window }));
		}
	};
}
