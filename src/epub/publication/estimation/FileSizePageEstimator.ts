/*
 * Estimates pages as a document's size in bytes divided by the bytes that fit on a page. The first
 * calibration measures the reflowable documents in batches and lays out one of them; later
 * rendering sessions reuse the sizes and repeat just the layout. After destroy() requests end with
 * ABORTED and no more sizes are stored.
 */
import { MediaType } from "../../../core/io/MediaType.ts";
import type { IResourceProvider } from "../../../core/io/resource.ts";
import { BackgroundWork } from "../../../engine/support/BackgroundWork.ts";
import type { IRenderableDocumentContext } from "../../../engine/view/renderableTypes.ts";
import type { EpubReaderDocument } from "../documents/EpubReaderDocument.ts";
import {
	type IPageCountEstimator,
	measureAmountPerPage,
	SessionCalibration,
	throwIfUnwanted,
} from "./pageCountEstimation.ts";

/**
 * In bytes. Of files with 15,000, 35,000 and 60,000 the second is laid out: the first is below the
 * minimum, and the others score 10,000 and 20,000, where less is better.
 */
const targetSize = 40_000;
const preferredMinimum = 20_000;
/** All of a usual book. Some have files by the thousand. */
const documentsAtOnce = 1000;
const accept = [MediaType.APPLICATION_XHTML, MediaType.TEXT_HTML, MediaType.APPLICATION_HTML];

/** Takes documents of the same length in bytes to have as many pages. */
export class FileSizePageEstimator implements IPageCountEstimator {
	readonly #readerDocuments: readonly EpubReaderDocument[];
	readonly #provider: IResourceProvider;
	readonly #sizes = new Map<EpubReaderDocument, number>();
	readonly #calibration = new SessionCalibration();
	#destroyed = false;

	/** The list may be filled later. */
	constructor(readerDocuments: readonly EpubReaderDocument[], provider: IResourceProvider) {
		this.#readerDocuments = readerDocuments;
		this.#provider = provider;
	}

	async getEstimatedNumberOfPages(
		readerDocument: EpubReaderDocument,
		context: IRenderableDocumentContext,
	): Promise<number> {
		throwIfUnwanted(this.#destroyed);
		const bytesPerPage = await this.#calibration.fetchAmountPerPage(context, () => this.#calibrate(context));
		throwIfUnwanted(this.#destroyed, context);
		// A document not measured during calibration, such as a fixed one, is measured now. A
		// stored 0 counts as known and gives 0 pages.
		const size = this.#sizes.get(readerDocument) ?? (await this.#measure(readerDocument));
		return size / bytesPerPage;
	}

	destroy(): void {
		this.#destroyed = true;
		this.#sizes.clear();
	}

	async #calibrate(context: IRenderableDocumentContext): Promise<number> {
		if (this.#sizes.size === 0) {
			const reflowable = this.#readerDocuments.filter((readerDocument) => readerDocument.isReflowable());
			const work = new BackgroundWork();
			// 2,500 documents are read in batches of 1000, 1000 and 500, each awaited before the
			// next begins.
			for (let start = 0; start < reflowable.length; start += documentsAtOnce) {
				await work.rest();
				const next = reflowable.slice(start, start + documentsAtOnce);
				await Promise.all(next.map((readerDocument) => this.#measure(readerDocument)));
			}
		}
		// destroy() empties the map. Without this check the calibration would find no documents
		// and report PAGE_ESTIMATION_ERROR instead of ABORTED.
		throwIfUnwanted(this.#destroyed);
		return measureAmountPerPage(this.#sizes, targetSize, preferredMinimum, context);
	}

	async #measure(readerDocument: EpubReaderDocument): Promise<number> {
		const size = await fetchContentDocumentByteSize(this.#provider, readerDocument);
		// A read that ends after destroy() must not refill the cleared map.
		if (!this.#destroyed) {
			this.#sizes.set(readerDocument, size);
		}
		return size;
	}
}

/** 0 when it can't be found out. */
async function fetchContentDocumentByteSize(
	provider: IResourceProvider,
	readerDocument: EpubReaderDocument,
): Promise<number> {
	const url = readerDocument.getSourceContentDocument().getContentUrl();
	try {
		const { size } = await provider.fetchMetadata(url, { accept });
		// The whole file is fetched just when the metadata has no size.
		return size ?? (await (await provider.fetch(url, { accept })).asUint8Array()).length;
	} catch {
		// Keeps one unreadable file from rejecting its whole batch. With 0 it is below every
		// minimum and can't become the calibration document.
		return 0;
	}
}
