/*
 * Tells the engine whether a publication is a PDF and wraps such a publication for reading. The
 * check goes by the declared type alone and doesn't look into the file.
 */
import { PublicationType } from "../core/publication/enumerations.ts";
import type { IPublication } from "../core/publication/IPublication.ts";
import type { IFormatAdapter } from "../engine/contracts/publication.ts";
import type { ReadingSystemEngine } from "../engine/ReadingSystemEngine.ts";
import type { PdfPublication } from "./PdfPublication.ts";
import { PdfReaderPublication } from "./PdfReaderPublication.ts";

/** Lets the engine load PDFs. */
export class PdfFormatAdapter implements IFormatAdapter {
	isPublicationSupported(publication: IPublication): boolean {
		return publication.getType() === PublicationType.PDF;
	}

	async createReaderPublication(
		publication: IPublication,
		engine: ReadingSystemEngine,
		options?: object | null,
	): Promise<PdfReaderPublication> {
		// The cast checks nothing at run time, so the publication must have passed
		// isPublicationSupported before. An error thrown while constructing reaches the caller as
		// a rejected promise.
		return new PdfReaderPublication(publication as PdfPublication, engine, options);
	}
}
