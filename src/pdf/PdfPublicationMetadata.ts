/*
 * Reads title, author and language from a PDF and holds them for JSON output. fetchPdfMetadata
 * reduces what the document answers to strings or null; if the request fails, it logs a warning
 * and all three are null.
 */
import { Logger } from "../core/logging/Logger.ts";
import { PublicationMetadataType } from "../core/publication/enumerations.ts";
import type { PdfDocumentProxy } from "./library/pdfLibraryTypes.ts";

export interface PdfLanguageEntry {
	readonly content: { readonly value: string };
}

/** What a PDF says about itself; null where it says nothing. */
export class PdfPublicationMetadata {
	readonly #title: string | null;
	readonly #author: string | null;
	readonly #language: string | null;

	constructor(title: string | null, author: string | null, language: string | null) {
		this.#title = title;
		this.#author = author;
		this.#language = language;
	}

	getLanguages(): PdfLanguageEntry[] {
		// One entry or none: an unknown language gives an empty list, not an entry without a
		// value.
		return this.#language === null ? [] : [{ content: { value: this.#language } }];
	}

	toJSON() {
		return {
			type: PublicationMetadataType.PDF_PUBLICATION_METADATA,
			title: this.#title,
			author: this.#author,
			languages: this.getLanguages(),
		};
	}
}

/** Broken metadata is no reason not to show the book. */
export async function fetchPdfMetadata(document: PdfDocumentProxy): Promise<PdfPublicationMetadata> {
	// Stays empty when the request fails, so that readText needs no check of its own.
	let entries: Record<string, unknown> = {};
	try {
		const { info } = await document.getMetadata();
		entries = info as Record<string, unknown>;
	} catch (error) {
		Logger.logWarning("PDF without readable metadata:", error);
	}
	const readText = (key: string): string | null => {
		const value = entries[key];
		// Blank text counts as missing: a title of two spaces becomes null, as does a value that
		// is no string.
		return typeof value === "string" ? value.trim() || null : null;
	};
	return new PdfPublicationMetadata(readText("Title"), readText("Author"), readText("Language"));
}
