const preventerId = "lumestra-ios-nativezoom-preventer";

// Without it the browser takes the listener for one that never prevents anything.
const cancelable = { passive: false };

const preventedMoves = new WeakSet<Event>();

export function preventTwoFingerMove(event: Event): void {
	if (event.cancelable && !event.defaultPrevented && (event as TouchEvent).touches.length >= 2) {
		event.preventDefault();
		preventedMoves.add(event);
	}
}

/** Whether the document's own content has dealt with a touch, rather than a preventer. */
export function isTouchTakenByContent(event: TouchEvent): boolean {
	return event.defaultPrevented && !preventedMoves.has(event);
}

/**
 * Keeps iOS from zooming a frame by itself when two fingers move. The platform asks only elements that lie under
 * the fingers, so an invisible one fills the gaps between the others. Returns what takes all of it away again.
 */
export function addIosZoomPreventer(body: Element, zIndex: number): () => void {
	// Asked of the prototype, since pictures of an HTML document can take the place of the document's own members.
	const preventer: Element = Document.prototype.createElementNS.call(
		body.ownerDocument,
		"http://www.w3.org/1999/xhtml",
		"div",
	);
	preventer.setAttribute(
		"style",
		`position: absolute; z-index: ${zIndex}; left: 0; right: 0; top: 0; bottom: 0; opacity: 0`,
	);
	preventer.setAttribute("id", preventerId);
	body.appendChild(preventer);
	for (const element of Array.from(body.children)) {
		element.addEventListener("touchmove", preventTwoFingerMove, cancelable);
	}
	return () => {
		for (const element of Array.from(body.children)) {
			element.removeEventListener("touchmove", preventTwoFingerMove);
		}
		preventer.remove();
	};
}

/** The preventer is no content of the document. */
export function isIosZoomPreventer(element: Element): boolean {
	return element.id === preventerId;
}
