/*
 * Describes a page by its publication and its place in the spine, and derives everything else from
 * these two. The layout and the spread slot are the same for every page, so nothing has to be read
 * from the PDF itself.
 */
import { ContentDocumentLayout, PageSpreadSlot } from "../core/publication/enumerations.ts";
import type { IContentDocument } from "../core/publication/IPublication.ts";
import { URL } from "../core/url/URL.ts";
import type { PdfPublication } from "./PdfPublication.ts";
import { createDefaultLocatorUrl } from "./pdfOptions.ts";

/** One page of a PDF. */
export class PdfContentDocument implements IContentDocument {
	readonly #publication: PdfPublication;
	readonly #indexInSpine: number;

	constructor(publication: PdfPublication, indexInSpine: number) {
		this.#publication = publication;
		this.#indexInSpine = indexInSpine;
	}

	getContentUrl(): URL {
		// The hash signature tells publications apart and the fragment tells pages apart: index 0
		// gives an address ending in "#page=1".
		return new URL(
			`${createDefaultLocatorUrl(this.#publication.getHashSignature())}#page=${this.getPageNumber()}`,
		);
	}

	getIndexInSpine(): number {
		return this.#indexInSpine;
	}

	getLayout(): ContentDocumentLayout {
		return ContentDocumentLayout.PRE_PAGINATED;
	}

	/** Counted from 1. */
	getPageNumber(): number {
		// The spine counts from 0 and PDF fragments from 1, so index 4 is page 5.
		return this.#indexInSpine + 1;
	}

	getPageSpreadSlot(): PageSpreadSlot {
		return PageSpreadSlot.AUTO;
	}

	getPublication(): PdfPublication {
		return this.#publication;
	}

	toJSON() {
		return {
			indexInSpine: this.#indexInSpine,
			layout: this.getLayout(),
			pageNumber: this.getPageNumber(),
			pageSpreadSlot: this.getPageSpreadSlot(),
		};
	}
}
