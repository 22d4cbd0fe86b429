import {
	getAttribute,
	getAttributeNS,
	localNameOf,
	setAttribute,
	setAttributeNS,
} from "../../../core/dom/documentMembers.ts";
import { XmlNamespace } from "../../../core/dom/XmlNamespace.ts";

/** What an image, a picture in a drawing or a video shows. Null for nothing. */
export function getPictureUrl(element: Element): string | null {
	const name = attributeNameOf(element);
	return name === "xlink:href"
		? getAttributeNS(element, XmlNamespace.XLINK, "href")
		: getAttribute(element, name);
}

export function setPictureUrl(element: Element, url: string): void {
	const name = attributeNameOf(element);
	if (name === "xlink:href") {
		setAttributeNS(element, XmlNamespace.XLINK, name, url);
	} else {
		setAttribute(element, name, url);
	}
}

/** Careless books give images nothing but pictures for several screens. The first will do for all. */
export function firstOfSrcset(element: Element): string | null {
	return /[^\s,]\S*[^\s,]/.exec(getAttribute(element, "srcset") ?? "")?.[0] ?? null;
}

function attributeNameOf(element: Element): string {
	switch (localNameOf(element)) {
		case "img":
			return "src";
		case "video":
			return "poster";
		default:
			// Newer drawings leave out the namespace, and browsers look there first.
			return getAttribute(element, "href") === null ? "xlink:href" : "href";
	}
}
