/*
 * Gives the reading system one view of a spine document: its place, DOM, content blocks, size and
 * rendered pages. Subclasses decide whether the text flows, read the declared viewport and build a
 * processed document, which they hand to createPage to be turned into a view. DOM access goes
 * through the content document cache in the shared tools, and block trees and the whole-document
 * range are built on that DOM. The viewport dimensions and the whole-document location are kept as
 * promises, so that callers coming at the same time share one run; a failed run is dropped and the
 * next call tries again.
 */
import type { EpubContentDocument } from "../../../containers/epub/EpubContentDocument.ts";
import type { Locator } from "../../../core/locators/Locator.ts";
import { SyncMediaFormat } from "../../../core/readingsystem/syncMediaEnumerations.ts";
import type { ContentBlockDataOptions } from "../../../engine/contracts/content.ts";
import type { ViewportDimensions } from "../../../engine/contracts/publication.ts";
import type { IRenderableDocumentContext } from "../../../engine/view/renderableTypes.ts";
import type { IEpubReaderDocument } from "../../contracts.ts";
import { contentRootOf, documentStart, getDocumentEnd } from "../../documents/dom/domPositions.ts";
import {
	EpubFormatAdapterError,
	EpubFormatAdapterErrorType,
} from "../../documents/EpubFormatAdapterError.ts";
import type { IProcessedDocument } from "../../documents/preparation/IProcessedDocument.ts";
import {
	needsScriptedView,
	prepareScriptedDocumentView,
} from "../../documents/scripted/scriptedViewPreparation.ts";
import { EpubRenderableDocument } from "../../documents/view/EpubRenderableDocument.ts";
import { prepareSameOriginDocumentView } from "../../documents/view/sameOriginViewPreparation.ts";
import type { EpubContentBlockTree } from "../blocks/EpubContentBlockTree.ts";
import type { EpubReaderPublication } from "../EpubReaderPublication.ts";
import type { IPageCountEstimator } from "../estimation/pageCountEstimation.ts";
import { EpubContentLocation } from "../locations/EpubContentLocation.ts";
import type { EpubLocatorContext } from "../locations/EpubLocatorContext.ts";
import { createDomRange } from "../locations/locationsInDocument.ts";
import type { ReflowedPageIterator } from "../pages/ReflowedPageIterator.ts";
import type { ReflowEngineProvider } from "../reflow/ReflowEngineProvider.ts";
import type { PublicationResources } from "../resources/PublicationResources.ts";

/** What all documents of a publication work with. */
export interface ReaderDocumentTools {
	readonly readerPublication: EpubReaderPublication;
	readonly resources: PublicationResources;
	readonly locatorContext: EpubLocatorContext;
	readonly reflowEngineProvider: ReflowEngineProvider;
	/**
	 * Keeps the calibration of a rendering session, so documents that share these tools also share
	 * one measurement.
	 */
	readonly pageCountEstimator: IPageCountEstimator;
}

/** One document of an EPUB, as the reading system sees it. */
export abstract class EpubReaderDocument implements IEpubReaderDocument {
	protected readonly tools: ReaderDocumentTools;
	readonly #contentDocument: EpubContentDocument;
	readonly #indexInSpine: number;
	readonly #locator: Locator;
	/**
	 * Holds the promise and not its value, so a resolved null (no declared dimensions) is kept as
	 * well and isn't read again.
	 */
	#viewportDimensions: Promise<ViewportDimensions | null> | null = null;
	#entireLocation: Promise<EpubContentLocation> | null = null;

	constructor(contentDocument: EpubContentDocument, indexInSpine: number, tools: ReaderDocumentTools) {
		this.tools = tools;
		this.#contentDocument = contentDocument;
		this.#indexInSpine = indexInSpine;
		// Made once, so the tools need a working locatorContext before a document is constructed.
		// getLocator(), toJSON() and the start locations all use this one object.
		this.#locator = tools.locatorContext.createDocumentStartLocator(contentDocument);
	}

	abstract isReflowable(): boolean;
	abstract createRenderableDocument(context: IRenderableDocumentContext): Promise<EpubRenderableDocument>;
	protected abstract readViewportDimensions(): Promise<ViewportDimensions | null>;

	/** Pages are cut only from text that flows. */
	createRenderableDocumentPageIterator(_context: IRenderableDocumentContext): Promise<ReflowedPageIterator> {
		// Thrown at once and not as a rejected promise, since the method isn't async: a .catch()
		// on the result won't see it, while an await inside a try block will.
		throw new EpubFormatAdapterError(
			EpubFormatAdapterErrorType.CONTENT_DOCUMENT_NOT_FRAGMENTABLE,
			this.#contentDocument.getContentUrl().pathname,
		);
	}

	async fetchDomDocument(): Promise<Document> {
		const cache = this.tools.resources.getContentDocumentCache();
		const document = (await cache.fetchXhtmlDocument(this.#contentDocument, false)).getDocument();
		// The cache's result may hold no document. Turning that into an error here lets the block
		// tree, the locations and the character count rely on a real Document.
		if (!document) {
			throw new EpubFormatAdapterError(
				EpubFormatAdapterErrorType.CONTENT_DOCUMENT_PARSING_FAILED,
				"fetchDomDocument() failed.",
			);
		}
		return document;
	}

	async fetchContentBlockTree(): Promise<EpubContentBlockTree> {
		const { locatorContext, resources } = this.tools;
		const document = await this.fetchDomDocument();
		return resources.getContentDocumentCache().getContentBlockTree(this, document, locatorContext);
	}

	/** Always with the blocks inside others. */
	async fetchContentBlocks(options?: ContentBlockDataOptions): Promise<unknown> {
		// The spread comes first so that recursive: true wins over a caller's recursive: false.
		// Missing options spread to nothing.
		return (await this.fetchContentBlockTree()).toSerializableData({ ...options, recursive: true });
	}

	async fetchLocatorForContentBlockData(
		blockData: object,
		startOffset?: number,
		length?: number,
	): Promise<Locator> {
		const { id } = blockData as { id?: unknown };
		const tree = await this.fetchContentBlockTree();
		// The data is typed as a mere object, so the id is checked at run time: a missing id or
		// the string "12" skips the lookup and ends in the same error as an unknown number.
		const block = typeof id === "number" ? tree.getContentBlockById(id) : null;
		if (!block) {
			throw new EpubFormatAdapterError(
				EpubFormatAdapterErrorType.CONTENT_BLOCK_NOT_FOUND,
				`Failed to getContentBlockById: ${id}`,
			);
		}
		return block.getLocator(startOffset, length);
	}

	fetchContentLocationForEntireDocument(): Promise<EpubContentLocation> {
		// The field is cleared before the error is passed on: those already waiting get the error,
		// and the next call starts over.
		this.#entireLocation ??= this.#locateEntireDocument().catch((error) => {
			this.#entireLocation = null;
			throw error;
		});
		return this.#entireLocation;
	}

	async fetchEstimatedHeight(context: IRenderableDocumentContext): Promise<number> {
		const { height } = context.getConstrainedPageDimensions();
		// The page count isn't rounded, so 2.5 estimated pages of height 800 give 2000. A document
		// that doesn't flow gives exactly one page height.
		return height * (await this.fetchEstimatedNumberOfPages(context));
	}

	async fetchEstimatedNumberOfPages(context: IRenderableDocumentContext): Promise<number> {
		// The estimators calibrate on reflowable documents; a fixed one is a single page and needs
		// no estimate.
		return this.isReflowable() ? this.tools.pageCountEstimator.getEstimatedNumberOfPages(this, context) : 1;
	}

	fetchViewportDimensions(): Promise<ViewportDimensions | null> {
		this.#viewportDimensions ??= this.readViewportDimensions().catch((error) => {
			// Else a page whose bytes failed once could never be shown.
			this.#viewportDimensions = null;
			throw error;
		});
		return this.#viewportDimensions;
	}

	getAvailableSyncMediaFormats(): SyncMediaFormat[] {
		// Speech from content blocks is offered in both cases. A media overlay, when there is one,
		// stands before it in the list.
		return this.#contentDocument.getMediaOverlayUrl()
			? [SyncMediaFormat.EPUB_MEDIA_OVERLAY, SyncMediaFormat.CONTENT_BLOCK_TTS]
			: [SyncMediaFormat.CONTENT_BLOCK_TTS];
	}

	getContentLocation(): EpubContentLocation {
		return this.createStartLocation(false);
	}

	getIndexInSpine(): number {
		return this.#indexInSpine;
	}

	getLocator(): Locator {
		return this.#locator;
	}

	getReaderPublication(): EpubReaderPublication {
		return this.tools.readerPublication;
	}

	getSourceContentDocument(): EpubContentDocument {
		return this.#contentDocument;
	}

	isRenderable(): boolean {
		return true;
	}

	/**
	 * JSON.stringify calls this by name. The two spine indexes have different sources, the
	 * constructor argument and the source document, and nothing in this class makes them equal.
	 */
	toJSON() {
		return {
			availableSyncMediaFormats: this.getAvailableSyncMediaFormats(),
			indexInSpine: this.#indexInSpine,
			locator: this.#locator.toJSON(),
			reflowable: this.isReflowable(),
			sourceContentDocumentIndexInSpine: this.#contentDocument.getIndexInSpine(),
		};
	}

	/** Else it is shown without its scripts. */
	protected isShownScripted(processedDocument: IProcessedDocument): boolean {
		return needsScriptedView(processedDocument, this.tools.readerPublication.getOptions());
	}

	/**
	 * Has a start but no end, unlike the location of the entire document, and uses the locator
	 * from the constructor, so no DOM has to be loaded for it.
	 */
	protected createStartLocation(sideBiasBefore: boolean): EpubContentLocation {
		return new EpubContentLocation(this.#locator, [this], this.tools.readerPublication, {
			start: documentStart,
			sideBiasBefore,
		});
	}

	/** Shows a prepared document whole. */
	protected async createPage(processedDocument: IProcessedDocument): Promise<EpubRenderableDocument> {
		const { readerPublication, locatorContext } = this.tools;
		const options = readerPublication.getOptions();
		const isReflowable = this.isReflowable();
		// This method takes over processedDocument. When preparing or wrapping the view fails, it
		// is destroyed here, since the callers pass it in directly and keep no reference. On
		// success it is left alone, as the view was built from it.
		try {
			// Both preparations are awaited inside the try block; a bare promise returned from
			// here would let its rejection slip past the cleanup below.
			const view = this.isShownScripted(processedDocument)
				? await prepareScriptedDocumentView(
						processedDocument,
						locatorContext,
						options,
						readerPublication.getReaderPublicationStorage(),
						isReflowable,
					)
				: await prepareSameOriginDocumentView(processedDocument, locatorContext, options, isReflowable);
			return new EpubRenderableDocument(view, locatorContext);
		} catch (error) {
			processedDocument.destroy();
			throw error;
		}
	}

	async #locateEntireDocument(): Promise<EpubContentLocation> {
		const document = await this.fetchDomDocument();
		const contentRoot = contentRootOf(document);
		// Without a content root there is nothing for a range to span. The rejection also clears
		// the promise kept by fetchContentLocationForEntireDocument().
		if (!contentRoot) {
			throw new EpubFormatAdapterError(EpubFormatAdapterErrorType.READER_DOCUMENT_EMPTY);
		}
		const { locatorContext, readerPublication } = this.tools;
		// Used twice, for the DOM range behind the locator and for the location's own range, so
		// that both describe the same stretch.
		const end = getDocumentEnd(document);
		const range = createDomRange(contentRoot, documentStart, end);
		const locator = locatorContext.createDomRangeLocator(this.#contentDocument, range);
		return new EpubContentLocation(locator, [this], readerPublication, {
			start: documentStart,
			end,
			sideBiasBefore: false,
		});
	}
}
