import { getAttribute, removeAttribute, setAttribute } from "../../../../core/dom/documentMembers.ts";
import type { IDocumentProcessor } from "../ContentDocumentTransformer.ts";

/** What media in a frame may do like those around it. Each frame can only pass on what it has. */
export const frameFeatures = "autoplay *; fullscreen *";

export interface IframeEntry {
	element: Element;
	src: string;
	id: string;
}

/** Keeps the frames of a document empty until the reader fills them. */
export class IframeProcessor implements IDocumentProcessor {
	readonly #iframes: IframeEntry[] = [];

	getIframes(): readonly IframeEntry[] {
		return this.#iframes;
	}

	leaveElement(element: Element, localName: string): void {
		if (localName === "frame") {
			// No book may have framesets, but browsers connect to what such a frame names.
			removeAttribute(element, "src");
		}
		if (localName !== "iframe") {
			return;
		}
		const src = getAttribute(element, "src");
		removeAttribute(element, "srcdoc");
		removeAttribute(element, "src");
		if (src) {
			const id = String(this.#iframes.length);
			this.#iframes.push({ element, src, id });
			setAttribute(element, "data-lumestra-iframe-id", id);
			setAttribute(element, "data-lumestra-iframe-src", src);
			setAttribute(element, "allow", frameFeatures);
		}
	}
}
