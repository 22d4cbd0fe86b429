import { XmlNamespace } from "../../core/dom/XmlNamespace.ts";
import { EpubPublicationError, EpubPublicationErrorType } from "./EpubPublicationError.ts";

/** One of the main parts of a package document, in whatever namespace it is written. */
export function findPackagePart(document: Document, name: "manifest" | "metadata" | "spine"): Element {
	const element = document.querySelector(`package > ${name}`);
	if (!element) {
		throw new EpubPublicationError(EpubPublicationErrorType.OPF_ELEMENT_NOT_FOUND, `<${name}>`);
	}
	return element;
}

/** Packages of the format before EPUB have another namespace, and some have none: theirs counts as well. */
export function isOpfElement(element: Element, localName: string): boolean {
	return (
		element.localName === localName &&
		(element.namespaceURI === XmlNamespace.OPF ||
			element.namespaceURI === element.ownerDocument.documentElement.namespaceURI)
	);
}

/** The words of an attribute such as `properties`. */
export function readWords(element: Element, attributeName: string): string[] {
	return (element.getAttribute(attributeName) ?? "").split(/\s+/).filter((word) => word !== "");
}
