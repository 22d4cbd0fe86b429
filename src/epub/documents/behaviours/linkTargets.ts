import {
	getAttribute,
	getAttributeNS,
	isElement,
	localNameOf,
	parentOf,
} from "../../../core/dom/documentMembers.ts";
import { XmlNamespace } from "../../../core/dom/XmlNamespace.ts";

/** Where the link around an element leads; null without one. */
export function findLinkHref(element: Element): string | null {
	for (let node: Node | null = element; node && isElement(node); node = parentOf(node)) {
		const name = localNameOf(node);
		if (name === "a" || name === "area") {
			return getAttribute(node, "href") || null;
		}
	}
	return null;
}

/**
 * Where the platform might go for a click there, null for nowhere: links of SVG and MathML have other forms. The
 * `href` of an SVG image, such as a book's cover, names only the picture.
 */
export function findPlatformLink(element: Element): string | null {
	for (let node: Node | null = element; node && isElement(node); node = parentOf(node)) {
		// An empty address is one too: it loads the document itself again.
		const href =
			getAttribute(node, "href") ?? getAttributeNS(node, XmlNamespace.XLINK, "href") ?? getAnimatedHref(node);
		if (href !== null && localNameOf(node) !== "image") {
			return href;
		}
	}
	return null;
}

/** An animation can give an SVG link its address, which stands in no attribute then. */
function getAnimatedHref(node: Element): string | null {
	const href: SVGAnimatedString | string | null =
		localNameOf(node) === "a" ? (node as SVGAElement).href : null;
	return (typeof href === "object" && href?.animVal) || null;
}
