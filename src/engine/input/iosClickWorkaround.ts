/** The last iOS whose web view needs the listener on every block of text. */
const lastVersionNeedingAll = 12;

const doNothing = (): void => {};

/**
 * iOS raises clicks only for elements that it takes for clickable: those under an element with a click listener
 * of its own, the document's root not counting. Returns what takes the listeners away again.
 */
export function addIosClickListeners(body: Element, majorOsVersion: number | null): () => void {
	const needsAll = majorOsVersion !== null && majorOsVersion <= lastVersionNeedingAll;
	const elements = Array.from(body.children).slice(0, needsAll ? undefined : 1);
	for (const element of elements) {
		element.addEventListener("click", doNothing);
		// A clickable block would flash grey at every tap.
		if ("style" in element && element.namespaceURI === "http://www.w3.org/1999/xhtml") {
			(element as HTMLElement).style.setProperty("-webkit-tap-highlight-color", "transparent", "important");
		}
	}
	return () => {
		for (const element of elements) {
			element.removeEventListener("click", doNothing);
		}
	};
}
