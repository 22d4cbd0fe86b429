import {
	findAllInDocument,
	getAttribute,
	isElement,
	localNameOf,
	removeAttribute,
	setAttribute,
} from "../../../../core/dom/documentMembers.ts";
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
	const missed: (() => void)[] = [];
	// `<img onload="f()">` would call what no script has defined yet.
	const postpone = ({ target, type }: Event) => {
		const element = target as Element;
		const name = `on${type}`;
		const handler = isElement(element) ? getAttribute(element, name) : null;
		if (readyState === "loading" && handler !== null && localNameOf(element) !== "script") {
			removeAttribute(element, name);
			missed.push(() => {
				setAttribute(element, name, handler);
				element.dispatchEvent(new Event(type));
			});
		}
	};
	document.addEventListener("load", postpone, true);
	document.addEventListener("error", postpone, true);
	// What scripts write would take the place of the whole document, and end the reader's own listeners.
	const ignore = () => {};
	Object.assign(Document.prototype, { open: ignore, write: ignore, writeln: ignore });
	return async (areScriptsDisabled, pictures) => {
		readyState = "complete";
		document.dispatchEvent(new Event("readystatechange"));
		if (!areScriptsDisabled) {
			document.dispatchEvent(new Event("DOMContentLoaded", { bubbles: true }));
			for (const tell of missed) {
				tell();
			}
			// Many scripts then draw the pictures, or ask for their sizes.
			await waitAtMost(pictureTimeoutMs, pictures);
			// The last one still calls its other listeners.
			await new Promise((resolve) => setTimeout(resolve, 0));
			// Browsers told it before their handlers came back.
			for (const drawing of findAllInDocument(document, "svg[onload]")) {
				drawing.dispatchEvent(new Event("load"));
			}
			window.dispatchEvent(new UIEvent("load", { view: window }));
		}
	};
}
