import {
	attributesOf,
	dropAttribute,
	findAllInDocument,
	getAttribute,
	isHtmlElement,
	removeAttribute,
	setAttribute,
} from "../../../../core/dom/documentMembers.ts";
import { XmlNamespace } from "../../../../core/dom/XmlNamespace.ts";
import { urlScheme } from "../../../../core/url/urlScheme.ts";
import type { IDocumentProcessor } from "../ContentDocumentTransformer.ts";
import { renameElement } from "./renameElement.ts";

const ownPrefix = "data-lumestra-";

/** Takes out attributes that only the reader may write. */
export class DataAttributeStripper implements IDocumentProcessor {
	enterElement(element: Element): void {
		for (const attribute of Array.from(attributesOf(element))) {
			if (attribute.name.startsWith(ownPrefix)) {
				dropAttribute(element, attribute);
			}
		}
	}
}

/** No document may lead its own frame elsewhere. Browsers heed the order to do so also in a text or a picture. */
export class RefreshStripper implements IDocumentProcessor {
	enterElement(element: Element, localName: string): void {
		if (localName === "meta" && /refresh/i.test(getAttribute(element, "http-equiv") ?? "")) {
			removeAttribute(element, "http-equiv");
		}
	}
}

/** Browsers connect to the servers that such links name, whatever the document's security policy says. */
export class ConnectionHintStripper implements IDocumentProcessor {
	enterElement(element: Element, localName: string): void {
		if (localName === "link" && /preconnect|dns-prefetch/i.test(getAttribute(element, "rel") ?? "")) {
			removeAttribute(element, "rel");
		}
	}
}

/** On a page nothing can be unfolded: the text behind it is cut already. */
export class DetailsOpener implements IDocumentProcessor {
	leaveElement(element: Element, localName: string): void {
		if (localName === "details") {
			// Of those with one name a browser keeps only the last open.
			removeAttribute(element, "name");
			setAttribute(element, "open", "");
		}
	}
}

/** Media play when their page is shown, not when it is loaded. */
export class AutoplayProcessor implements IDocumentProcessor {
	leaveElement(element: Element, localName: string): void {
		if (isPlayable(localName) && getAttribute(element, "autoplay") !== null) {
			setAttribute(element, "data-lumestra-autoplay", "true");
			removeAttribute(element, "autoplay");
		}
	}
}

/** No browser draws shapes of another origin. Chromium, which refuses them, never ends loading a sandboxed document. */
export class ForeignShapeProcessor implements IDocumentProcessor {
	leaveElement(element: Element, localName: string): void {
		if (localName === "use") {
			for (const attribute of Array.from(attributesOf(element))) {
				if (attribute.localName === "href" && urlScheme(attribute.value) !== null) {
					dropAttribute(element, attribute);
				}
			}
		}
	}
}

/**
 * Frames can't load the book's files into objects. Their readers get what stands inside, which is text like any other: as that of an
 * object, WebKit would lay it out later, and Chromium not at all where the type promises a picture.
 */
export class UnloadableObjectProcessor implements IDocumentProcessor {
	init(document: Document): void {
		for (const element of findAllInDocument(document, "object")) {
			if (isHtmlElement(element) && urlScheme(getAttribute(element, "data") ?? "") === null) {
				renameElement(element, document, XmlNamespace.HTML, "span");
			}
		}
	}
}

/** Takes the download button away from media players. */
export class ControlsListProcessor implements IDocumentProcessor {
	leaveElement(element: Element, localName: string): void {
		if (isPlayable(localName)) {
			const tokens = (getAttribute(element, "controlslist") ?? "").split(/\s+/);
			if (!tokens.includes("nodownload")) {
				tokens.push("nodownload");
			}
			setAttribute(element, "controlslist", tokens.join(" "));
		}
	}
}

function isPlayable(localName: string): boolean {
	return localName === "audio" || localName === "video";
}
