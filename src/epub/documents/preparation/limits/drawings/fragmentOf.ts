import { getAttribute, getAttributeNS } from "../../../../../core/dom/documentMembers.ts";
import { XmlNamespace } from "../../../../../core/dom/XmlNamespace.ts";
import { percentDecode } from "../../../../../core/url/percentEncoding.ts";

/** The id that a reference names, as browsers read it: they pass over line breaks and tabs. */
export function fragmentOf(reference: string): string {
	// Formulas name a letter so many thousand times.
	if (/^#[\w-]+$/.test(reference)) {
		return reference.slice(1);
	}
	const address = reference.replace(/[\t\n\r]/g, "").trim();
	return percentDecode(address.slice(address.indexOf("#") + 1));
}

/** The ids that the links of an element of a drawing name: old browsers heed the one, new ones the other. */
export function findLinkedIds(element: Element): string[] {
	const links = [getAttribute(element, "href"), getAttributeNS(element, XmlNamespace.XLINK, "href")];
	return links.flatMap((link) => (link ? [fragmentOf(link)] : []));
}
