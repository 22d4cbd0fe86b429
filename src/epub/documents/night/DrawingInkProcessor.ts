import {
	getAttribute,
	isElement,
	namespaceOf,
	parentOf,
	setAttribute,
} from "../../../core/dom/documentMembers.ts";
import { XmlNamespace } from "../../../core/dom/XmlNamespace.ts";
import type { IDocumentProcessor } from "../preparation/ContentDocumentTransformer.ts";
import { findInks, holdsPicture } from "./drawingInks.ts";

/**
 * Draws black lines and letters of inline drawings in the colour of the text around them, for pages that may be dark.
 * Drawings with light colours stay as they are, and get a ground where they need one.
 */
export class DrawingInkProcessor implements IDocumentProcessor {
	leaveElement(element: Element, localName: string): void {
		const parent = localName === "svg" ? parentOf(element) : null;
		if (!parent || !isElement(parent) || namespaceOf(parent) === XmlNamespace.SVG) {
			return;
		}
		const inks = findInks(element);
		if (holdsPicture(element) || inks.some(({ shade }) => shade === "light")) {
			return;
		}
		for (const { part, name, shade } of inks) {
			if (shade === "dark") {
				setAttribute(part, name, "currentColor");
			}
		}
		if (getAttribute(element, "fill") === null) {
			setAttribute(element, "fill", "currentColor");
		}
	}
}
