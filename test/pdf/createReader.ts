/*
 * Puts a real PdfReaderPublication on top of a fake library document, a fake publication and a
 * fake engine, so that a test needs no PDF. What the test passes in as parts comes back from the
 * library calls, while page loads, page clean-ups and the unloading go into one log in the order
 * they happen. The casts hide that the fakes have just the members written here, so code that
 * calls another one fails at run time.
 */
import { PageProgressionDirection } from "../../src/core/publication/enumerations.ts";
import type { ReadingSystemEngine } from "../../src/engine/ReadingSystemEngine.ts";
import type {
	PdfDocumentProxy,
	PdfOutlineEntry,
	PdfTextItem,
} from "../../src/pdf/library/pdfLibraryTypes.ts";
import { PdfContentDocument } from "../../src/pdf/PdfContentDocument.ts";
import type { PdfPublication } from "../../src/pdf/PdfPublication.ts";
import { PdfPublicationMetadata } from "../../src/pdf/PdfPublicationMetadata.ts";
import { PdfReaderPublication } from "../../src/pdf/PdfReaderPublication.ts";

export interface ReaderParts {
	destinations?: Record<string, unknown[]>;
	outline?: PdfOutlineEntry[];
	pageCount?: number;
	texts?: PdfTextItem[];
}

/** A reader publication without a file: pages of 600 by 800 points, and a log of what was asked of the library. */
export function createReader(parts: ReaderParts = {}, options?: object) {
	const calls: string[] = [];
	const document = {
		getDestination: async (name: string) => parts.destinations?.[name] ?? null,
		getOutline: async () => parts.outline ?? null,
		getPage: async (pageNumber: number) => {
			calls.push(`get ${pageNumber}`);
			return {
				pageNumber,
				rotate: 0,
				view: [0, 0, 600, 800],
				cleanup: () => calls.push(`clean ${pageNumber}`),
				getTextContent: async () => ({ items: parts.texts ?? [], styles: {} }),
			};
		},
		// A page reference is an object whose num is the page index itself, so { num: 3 } leads to
		// the fourth page.
		getPageIndex: async ({ num }: { num: number }) => num,
		numPages: parts.pageCount ?? 10,
	} as unknown as PdfDocumentProxy;
	const publication = {
		_getPdfDocumentProxy: () => document,
		getHashSignature: () => "abc",
		getMetadata: () => new PdfPublicationMetadata(null, null, "fr"),
		getPageProgressionDirection: () => PageProgressionDirection.AUTO,
		// Looked up when it is called, since the documents of the spine need this publication
		// before the spine can exist.
		getSpine: () => spine,
	} as unknown as PdfPublication;
	const spine = Array.from(
		{ length: parts.pageCount ?? 10 },
		(_, index) => new PdfContentDocument(publication, index),
	);
	const engine = {
		getEventBus: () => ({ emitAsync() {} }),
		unloadPublication: () => calls.push("unload"),
	} as unknown as ReadingSystemEngine;
	return { calls, document, reader: new PdfReaderPublication(publication, engine, options) };
}
