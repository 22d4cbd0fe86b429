/*
 * Gives the engine one PDF page: its text blocks, sizes, locations and renderable form. Calls that
 * need the library's page object get it from the shared PdfPageProxyManager, either for one task
 * through usePage or, for a rendered page, from acquire until onDestroyed. The start location and
 * the entire location are made on first use and kept, while block trees are built anew.
 */
import type { Locator } from "../core/locators/Locator.ts";
import { SyncMediaFormat } from "../core/readingsystem/syncMediaEnumerations.ts";
import type { ContentBlockDataOptions } from "../engine/contracts/content.ts";
import type { IReaderDocument } from "../engine/contracts/publication.ts";
import type { Dimensions, IRenderableDocumentContext } from "../engine/view/renderableTypes.ts";
import { PdfContentBlockTree } from "./blocks/PdfContentBlockTree.ts";
import { fetchTextContent } from "./library/fetchTextContent.ts";
import type { PdfDocumentProxy } from "./library/pdfLibraryTypes.ts";
import { PdfContentLocation } from "./location/PdfContentLocation.ts";
import type { PdfContentDocument } from "./PdfContentDocument.ts";
import { PdfFormatAdapterError, PdfFormatAdapterErrorType } from "./PdfFormatAdapterError.ts";
import type { PdfPageProxyManager } from "./PdfPageProxyManager.ts";
import type { PdfReaderPublication } from "./PdfReaderPublication.ts";
import type { DrawingOrder } from "./page/DrawingOrder.ts";
import { PdfRenderableDocument } from "./page/PdfRenderableDocument.ts";
import { getPageSize, getShownPageSize } from "./page/pageGeometry.ts";

/** What all reader documents of a publication share. */
export interface PdfReaderDocumentParts {
	document: PdfDocumentProxy;
	order: DrawingOrder;
	pages: PdfPageProxyManager;
	readerPublication: PdfReaderPublication;
	/**
	 * The array that PdfReaderPublication is still filling while it constructs these documents. It
	 * is complete when that constructor ends, so a reader document must not rely on its length in
	 * its own constructor.
	 */
	spine: readonly PdfReaderDocument[];
}

/** One page of a PDF, always shown whole. */
export class PdfReaderDocument implements IReaderDocument {
	readonly #contentDocument: PdfContentDocument;
	readonly #indexInSpine: number;
	readonly #parts: PdfReaderDocumentParts;
	readonly #locator: Locator;
	#startLocation: PdfContentLocation | null = null;
	#entireLocation: Promise<PdfContentLocation> | null = null;

	constructor(contentDocument: PdfContentDocument, indexInSpine: number, parts: PdfReaderDocumentParts) {
		this.#contentDocument = contentDocument;
		this.#indexInSpine = indexInSpine;
		this.#parts = parts;
		// Needs the publication's locator builder, which therefore has to be set before the first
		// reader document is made.
		this.#locator = parts.readerPublication.getLocatorBuilder().createPageLocator(contentDocument);
	}

	/** The page holds the library's page object until it is destroyed. */
	async createRenderableDocument(context: IRenderableDocumentContext): Promise<PdfRenderableDocument> {
		const { document, order, pages, spine } = this.#parts;
		const page = await pages.acquire(this.#contentDocument.getPageNumber());
		// Fetching the entire location may acquire the same page a second time. The count then
		// goes from 1 to 2 and back to 1, so the page isn't cleaned up before it is rendered.
		try {
			return new PdfRenderableDocument({
				context,
				document,
				order,
				page,
				rangeContentLocation: await this.fetchContentLocationForEntireDocument(),
				readerDocument: this,
				spine,
				// On success the page stays acquired after this method returns, and this callback
				// is its one release.
				onDestroyed: () => pages.release(page),
			});
		} catch (error) {
			// Without a renderable document nobody would run onDestroyed, and the page would stay
			// in use for good.
			pages.release(page);
			throw error;
		}
	}

	createRenderableDocumentPageIterator(): never {
		// Thrown at once, not as a rejected promise, since this method isn't async.
		throw new PdfFormatAdapterError(PdfFormatAdapterErrorType.CONTENT_DOCUMENT_NOT_FRAGMENTABLE);
	}

	/** Reads the text anew on every call. */
	fetchContentBlockTree(): Promise<PdfContentBlockTree> {
		// The page is released as soon as the tree is built. The tree may outlive it, because it
		// takes nothing but the rotation and the view box from the page.
		return this.#parts.pages.usePage(
			this.#contentDocument.getPageNumber(),
			async (page) => new PdfContentBlockTree(this, await fetchTextContent(page), page),
		);
	}

	async fetchContentBlocks(options?: ContentBlockDataOptions): Promise<unknown> {
		return (await this.fetchContentBlockTree()).toSerializableData(options);
	}

	/** The same promise on every call. */
	fetchContentLocationForEntireDocument(): Promise<PdfContentLocation> {
		// The promise is kept rather than its result, so calls made while the size is still being
		// fetched share one request.
		this.#entireLocation ??= this.#createEntireLocation();
		return this.#entireLocation;
	}

	async fetchEstimatedHeight(context: IRenderableDocumentContext): Promise<number> {
		// Comes from the view and not from the PDF, so no page has to be fetched.
		return context.getConstrainedPageDimensions().height;
	}

	async fetchEstimatedNumberOfPages(): Promise<number> {
		return 1;
	}

	async fetchLocatorForContentBlockData(
		blockData: object,
		startOffset?: number,
		length?: number,
	): Promise<Locator> {
		const { id } = blockData as { id?: unknown };
		const tree = await this.fetchContentBlockTree();
		// An id is the index of a block in its tree, which is why it can be looked up in a newly
		// built one. An id that is no number, or that lies outside the list, ends in the error
		// below.
		const block = typeof id === "number" ? tree.getContentBlockById(id) : null;
		if (!block) {
			throw new PdfFormatAdapterError(
				PdfFormatAdapterErrorType.CONTENT_BLOCK_NOT_FOUND,
				`fetchLocatorForContentBlock failed for contentBlock id: ${id}`,
			);
		}
		return block.getLocator(startOffset, length);
	}

	/** The size in which positions are given: that of the page before it is rotated. */
	fetchPageSize(): Promise<Dimensions> {
		return this.#parts.pages.usePage(this.#contentDocument.getPageNumber(), getPageSize);
	}

	/** The size as the reader sees it. */
	fetchViewportDimensions(): Promise<Dimensions> {
		return this.#parts.pages.usePage(this.#contentDocument.getPageNumber(), getShownPageSize);
	}

	getAvailableSyncMediaFormats(): SyncMediaFormat[] {
		return [SyncMediaFormat.CONTENT_BLOCK_TTS];
	}

	getContentLocation(): PdfContentLocation {
		// Made without waiting, so the page size is null: finding it would need the library's
		// page. There is no end position either; the location is the page's origin.
		this.#startLocation ??= new PdfContentLocation(
			this.#locator,
			this.#parts.readerPublication,
			this.#parts.spine,
			{ pageIndex: this.#indexInSpine, pageSize: null, point: { x: 0, y: 0 } },
			null,
		);
		return this.#startLocation;
	}

	getIndexInSpine(): number {
		return this.#indexInSpine;
	}

	getLocator(): Locator {
		return this.#locator;
	}

	getReaderPublication(): PdfReaderPublication {
		return this.#parts.readerPublication;
	}

	getSourceContentDocument(): PdfContentDocument {
		return this.#contentDocument;
	}

	/** All pages of the file. Every place that is found keeps this list, so it must not be copied. */
	getSpine(): readonly PdfReaderDocument[] {
		return this.#parts.spine;
	}

	isReflowable(): boolean {
		return false;
	}

	isRenderable(): boolean {
		return true;
	}

	toJSON() {
		return {
			availableSyncMediaFormats: this.getAvailableSyncMediaFormats(),
			indexInSpine: this.#indexInSpine,
			locator: this.#locator.toJSON(),
			reflowable: this.isReflowable(),
			sourceContentDocumentIndexInSpine: this.#contentDocument.getIndexInSpine(),
		};
	}

	async #createEntireLocation(): Promise<PdfContentLocation> {
		const { readerPublication, spine } = this.#parts;
		const pageSize = await this.fetchPageSize();
		const { width, height } = pageSize;
		// For a page of 612 by 792 the highlight starts at 0, 0 with that width and height, and
		// the positions below run from 0, 0 to 612, 792. These are sizes before rotation, as
		// fetchPageSize gives them.
		const locator = readerPublication
			.getLocatorBuilder()
			.createHighlightLocator(this.#contentDocument.getPageNumber(), { x: 0, y: 0, width, height });
		// Positions take the index in the spine, whereas the locator above takes the page number,
		// which counts from 1.
		const pageIndex = this.#indexInSpine;
		return new PdfContentLocation(
			locator,
			readerPublication,
			spine,
			{ pageIndex, pageSize, point: { x: 0, y: 0 } },
			{ pageIndex, pageSize, point: { x: width, y: height } },
		);
	}
}
