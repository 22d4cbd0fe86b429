import {
	findAll,
	getAttribute,
	isElement,
	localNameOf,
	namespaceOf,
	parentOf,
	setAttribute,
} from "../../../core/dom/documentMembers.ts";
import { XmlNamespace } from "../../../core/dom/XmlNamespace.ts";
import { parseCssColor } from "../css/CssColor.ts";
import type { IDocumentProcessor } from "./ContentDocumentTransformer.ts";

const inkAttributes = ["fill", "stroke"] as const;
/** Of 255: what is darker can't be seen on a dark page. */
const darkest = 64;
const lightest = 192;

/**
 * Draws black lines and letters of inline drawings in the colour of the text around them, for pages that may be dark.
 * Drawings with light colours bring the ground that these stand on.
 */
export class DrawingInkProcessor implements IDocumentProcessor {
	leaveElement(element: Element, localName: string): void {
		const parent = localName === "svg" ? parentOf(element) : null;
		if (!parent || !isElement(parent) || namespaceOf(parent) === XmlNamespace.SVG) {
			return;
		}
		const inks = [element, ...findAll(element, "[fill], [stroke]")].flatMap((part) =>
			inkAttributes.map((name) => ({ part, name, brightness: readBrightness(getAttribute(part, name)) })),
		);
		const hasGround = findAll(element, "*").some((part) => localNameOf(part) === "image");
		if (hasGround || inks.some(({ brightness }) => brightness !== null && brightness > lightest)) {
			return;
		}
		for (const { part, name, brightness } of inks) {
			if (brightness !== null && brightness < darkest) {
				setAttribute(part, name, "currentColor");
			}
		}
		if (getAttribute(element, "fill") === null) {
			setAttribute(element, "fill", "currentColor");
		}
	}
}

/** Null for what is no colour. */
function readBrightness(value: string | null): number | null {
	const color = value ? parseCssColor(value) : null;
	return color?.getBrightness() ?? null;
}
