/*
 * Opens a PDF from a random access source and presents it as a publication. The constructor is
 * private, so createFromRandomAccessDataSource is the way in: it loads the library, lets a
 * PdfRangeReader answer the library's requests for bytes, and gathers document, metadata, hash
 * signature and reading direction into one parts object. The getters then answer from these parts
 * without waiting. The owner has to call destroy(), which ends the reader and the opening.
 */
import type { RandomAccessDataSource } from "../containers/zip/RandomAccessDataSource.ts";
import { Sha1 } from "../core/digest/Sha1.ts";
import { LumestraErrorType } from "../core/errors/LumestraError.ts";
import { MediaType } from "../core/io/MediaType.ts";
import {
	ContentDocumentFlowMode,
	ContentDocumentLayout,
	PageProgressionDirection,
	PublicationOrientation,
	PublicationType,
	SyntheticSpreadBehavior,
} from "../core/publication/enumerations.ts";
import type { IPublication } from "../core/publication/IPublication.ts";
import { loadPdfLibrary } from "./library/loadPdfLibrary.ts";
import { PdfRangeReader } from "./library/PdfRangeReader.ts";
import type { PdfDocumentProxy, PdfLibrary, PdfOpening } from "./library/pdfLibraryTypes.ts";
import { PdfContentDocument } from "./PdfContentDocument.ts";
import { PdfPublicationError, PdfPublicationErrorType } from "./PdfPublicationError.ts";
import { fetchPdfMetadata, type PdfPublicationMetadata } from "./PdfPublicationMetadata.ts";

export interface PdfPublicationOptions {
	/**
	 * Null, undefined and a missing options object all reach the library as null.
	 */
	password?: string | null | undefined;
}

interface PdfPublicationParts {
	document: PdfDocumentProxy;
	hashSignature: string;
	library: PdfLibrary;
	metadata: PdfPublicationMetadata;
	opening: PdfOpening;
	pageProgressionDirection: PageProgressionDirection;
	reader: PdfRangeReader;
}

/** An open PDF file. It keeps a worker until it is destroyed. */
export class PdfPublication implements IPublication {
	readonly #parts: PdfPublicationParts;
	#spine: PdfContentDocument[];
	#destroyed = false;

	private constructor(parts: PdfPublicationParts) {
		this.#parts = parts;
		// Comes after #parts is set, because the content documents are handed this publication
		// while it is still being built. Their index counts from 0.
		this.#spine = Array.from(
			{ length: parts.document.numPages },
			(_, index) => new PdfContentDocument(this, index),
		);
	}

	/** Reads only the parts of the file that are needed. Fails with the source's own error when a chunk fails. */
	static async createFromRandomAccessDataSource(
		source: RandomAccessDataSource,
		options?: PdfPublicationOptions | null,
	): Promise<PdfPublication> {
		if (source.getSize() < 1) {
			// The library would wait for its first byte for ever.
			throw new PdfPublicationError(PdfPublicationErrorType.INVALID_PDF, "The file is empty.");
		}
		// Outside the try: if the library can't be loaded, there is no reader or opening to
		// destroy yet, and the error passes on unchanged.
		const library = await loadPdfLibrary();
		const reader = new PdfRangeReader(source);
		const opening = library.openDocument({
			size: source.getSize(),
			password: options?.password ?? null,
			// Nobody awaits the request here. A chunk that fails reaches the caller through
			// reader.failure in the race below.
			requestRange: (start, end, deliver) => void reader.request(start, end, deliver),
		});
		try {
			// One function for all the steps, so that the race covers metadata and viewer
			// preferences as well as the opening itself. After a failed chunk any of them could
			// wait for bytes that don't come.
			const read = async (): Promise<PdfPublication> => {
				const document = await opening.document;
				const metadata = await fetchPdfMetadata(document);
				return new PdfPublication({
					document,
					hashSignature: createHashSignature(document, source.getSize()),
					library,
					metadata,
					opening,
					pageProgressionDirection: await fetchPageProgressionDirection(document),
					reader,
				});
			};
			const publication = await Promise.race([read(), reader.failure]);
			reader.markOpen();
			return publication;
		} catch (error) {
			// The caller gets no publication on which to call destroy(), so the reader and the
			// opening have to be ended here.
			reader.destroy();
			opening.destroy();
			throw toPublicationError(error);
		}
	}

	destroy(): void {
		// Later calls do nothing. Hash signature, metadata and reading direction can still be read
		// after destruction, while getSpine() gives an empty list.
		if (!this.#destroyed) {
			this.#destroyed = true;
			this.#spine = [];
			this.#parts.reader.destroy();
			this.#parts.opening.destroy();
		}
	}

	isDestroyed(): boolean {
		return this.#destroyed;
	}

	getType(): PublicationType {
		return PublicationType.PDF;
	}

	getMediaType(): string {
		return MediaType.APPLICATION_PDF;
	}

	getHashSignature(): string {
		return this.#parts.hashSignature;
	}

	getMetadata(): PdfPublicationMetadata {
		return this.#parts.metadata;
	}

	getPageProgressionDirection(): PageProgressionDirection {
		return this.#parts.pageProgressionDirection;
	}

	/** One document for each page. */
	getSpine(): PdfContentDocument[] {
		// A copy, so that callers can't change the publication's own list. The documents in it are
		// shared.
		return [...this.#spine];
	}

	getPdfLibrary(): PdfLibrary {
		return this.#parts.library;
	}

	/** For the parts that show the file. */
	_getPdfDocumentProxy(): PdfDocumentProxy {
		return this.#parts.document;
	}

	/** The same keys as for other formats, so that hosts read all publications alike. */
	toJSON() {
		return {
			coverImageUrl: null,
			defaultLayout: ContentDocumentLayout.PRE_PAGINATED,
			hashSignature: this.getHashSignature(),
			metadata: this.getMetadata().toJSON(),
			pageProgressionDirection: this.getPageProgressionDirection(),
			preferredFlowMode: ContentDocumentFlowMode.AUTO,
			preferredOrientation: PublicationOrientation.AUTO,
			preferredSyntheticSpreadBehavior: SyntheticSpreadBehavior.AUTO,
			spine: this.#spine.map((document) => document.toJSON()),
			type: PublicationType.PDF,
		};
	}
}

/** Edited copies of a file keep its first fingerprint, so the second and the size count as well. */
function createHashSignature({ fingerprints }: PdfDocumentProxy, size: number): string {
	const sha1 = new Sha1();
	// Fingerprints "ab" and "cd" with a size of 1000 give "ab|cd|1000". A missing fingerprint
	// keeps its place between the bars. Another format here would change the signature of every
	// file, and with it the default options that PdfReaderPublication makes from it.
	sha1.append([...fingerprints.map((fingerprint) => fingerprint ?? ""), size].join("|"));
	return sha1.digestToHex();
}

async function fetchPageProgressionDirection(document: PdfDocumentProxy): Promise<PageProgressionDirection> {
	const preferences = await document.getViewerPreferences();
	// Releases of the library differ in which of the two they give.
	const direction: unknown =
		preferences instanceof Map
			? preferences.get("Direction")
			: (preferences as { Direction?: unknown } | null)?.Direction;
	// "L2R", any other value and missing preferences all leave the direction at AUTO.
	return direction === "R2L" ? PageProgressionDirection.RTL : PageProgressionDirection.AUTO;
}

/**
 * Sorts the library's errors by their name. Password and damage errors keep their message, an
 * abort carries just its type. An error with a name that isn't listed comes back as the same
 * object, which is how a data source's own error reaches the caller.
 */
function toPublicationError(error: unknown): unknown {
	const { name, message } = error as { name?: unknown; message?: unknown };
	switch (name) {
		case "PasswordException":
			return new PdfPublicationError(PdfPublicationErrorType.PASSWORD, String(message));
		case "AbortException":
			return new PdfPublicationError(LumestraErrorType.ABORTED);
		case "InvalidPDFException":
		case "FormatError":
		case "UnknownErrorException":
			return new PdfPublicationError(PdfPublicationErrorType.INVALID_PDF, String(message));
		default:
			return error;
	}
}
