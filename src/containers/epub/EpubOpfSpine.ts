/*
 * Reads the spine element into a list of references to manifest items, in reading order. It
 * doesn't check that the manifest has these items; whoever joins the two must cope with an unknown
 * idref.
 */
import { Logger } from "../../core/logging/Logger.ts";
import { EpubPublicationError, EpubPublicationErrorType } from "./EpubPublicationError.ts";
import { isOpfElement, readWords } from "./opfElements.ts";

/** A place in the reading order. */
export interface EpubOpfSpineItemRef {
	idref: string;
	element: Element;
	/** False for content that readers reach through links only. */
	linear: boolean;
	properties: readonly string[];
}

export class EpubOpfSpine {
	readonly element: Element;
	readonly itemRefs: readonly EpubOpfSpineItemRef[];

	constructor(element: Element) {
		this.element = element;
		// The position counts all child elements from zero, not just itemrefs. An empty array from
		// createItemRef drops the element from the list.
		this.itemRefs = Array.from(element.children).flatMap((child, position) =>
			isOpfElement(child, "itemref") ? createItemRef(child, position) : [],
		);
	}

	/**
	 * An empty attribute counts as "default" too.
	 */
	getPageProgressionDirection(): string {
		return this.element.getAttribute("page-progression-direction") || "default";
	}
}

function createItemRef(element: Element, position: number): EpubOpfSpineItemRef[] {
	const idref = element.getAttribute("idref");
	if (!idref) {
		Logger.logError(
			new EpubPublicationError(
				EpubPublicationErrorType.OPF_SPINE_ITEMREF_ATTRIBUTE_NOT_FOUND,
				`attrName="idref" in /spine/itemref[${position}]`,
			),
		);
		return [];
	}
	// Only the exact value "no" makes it false; a missing attribute means true.
	const linear = element.getAttribute("linear") !== "no";
	return [{ idref, element, linear, properties: readWords(element, "properties") }];
}
