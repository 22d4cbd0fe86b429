/**
 * The book's scripts run long after the document was loaded. For them it is still loading, until the function that this
 * returns tells them otherwise.
 */
export function postponeLoadEvents(): (areScriptsDisabled: boolean) => void {
	let readyState: DocumentReadyState = "loading";
	Object.defineProperty(document, "readyState", { configurable: true, get: () => readyState });
	return (areScriptsDisabled) => {
		readyState = "complete";
		document.dispatchEvent(new Event("readystatechange"));
		if (!areScriptsDisabled) {
			document.dispatchEvent(new Event("DOMContentLoaded", { bubbles: true }));
			window.dispatchEvent(new UIEvent("load", { view: window }));
		}
	};
}
