/*
 * Connects an open PdfPublication with the reading engine. The constructor settles the options and
 * the default locator URL, then builds the locator builder, the page manager and one reader
 * document for each page. Locators are parsed here, looked up in the document and turned into
 * locations on the spine; timelines are left to the engine's builders. Navigation and aspect ratio
 * are fetched once and kept. destroy() closes the page manager and unloads the publication from
 * the engine, but leaves the PdfPublication open for its owner.
 */
import type { Locator } from "../core/locators/Locator.ts";
import { LocatorFactory } from "../core/locators/LocatorFactory.ts";
import { SelectorFactory } from "../core/locators/SelectorFactory.ts";
import { RangeSelectorDataParser } from "../core/locators/selectorParsers.ts";
import { copyOptions, mergeOptions, type OptionsPatch } from "../core/options/mergeOptions.ts";
import { SyncMediaFormat } from "../core/readingsystem/syncMediaEnumerations.ts";
import { ContentPositionTimelineUnit } from "../core/readingsystem/viewEnumerations.ts";
import type { IReaderDocument, IReaderPublication, LocatorInput } from "../engine/contracts/publication.ts";
import type { IContentPositionTimeline, TimelineProgressCallback } from "../engine/contracts/timelines.ts";
import { EmptyPublicationStorage } from "../engine/EmptyPublicationStorage.ts";
import { EngineError, EngineErrorType } from "../engine/EngineError.ts";
import { LocatorUtils } from "../engine/LocatorUtils.ts";
import type { ReadingSystemEngine } from "../engine/ReadingSystemEngine.ts";
import { ReadingSystemUtils } from "../engine/ReadingSystemUtils.ts";
import type {
	ITtsSyncMediaTimelineOptions,
	TtsSyncMediaTimeline,
} from "../engine/syncmedia/tts/TtsSyncMediaTimeline.ts";
import { TtsSyncMediaTimelineBuilder } from "../engine/syncmedia/tts/TtsSyncMediaTimelineBuilder.ts";
import { ReaderDocumentContentPositionTimelineBuilder } from "../engine/timelines/ReaderDocumentContentPositionTimeline.ts";
import { fetchPdfPositions } from "./location/fetchPdfPositions.ts";
import type { PdfContentLocation } from "./location/PdfContentLocation.ts";
import { PdfLocatorBuilder } from "./location/PdfLocatorBuilder.ts";
import { PdfUnresolvedContentLocation } from "./location/PdfUnresolvedContentLocation.ts";
import { fetchPdfNavigation } from "./navigation/fetchPdfNavigation.ts";
import type { PdfPublicationNavigation } from "./navigation/PdfNavigation.ts";
import { PdfFragmentSelectorParser } from "./PdfFragmentSelectorParser.ts";
import { PdfPageProxyManager } from "./PdfPageProxyManager.ts";
import type { PdfPublication } from "./PdfPublication.ts";
import { PdfReaderDocument } from "./PdfReaderDocument.ts";
import { DrawingOrder } from "./page/DrawingOrder.ts";
import { createDefaultPdfOptions, type IPdfReaderPublicationOptions } from "./pdfOptions.ts";

type GivenOptions = OptionsPatch<IPdfReaderPublicationOptions>;

/** As many as tell the usual shape of a page: the first may be a cover. */
const pagesForAspectRatio = 3;

/** A PDF as the engine reads it. */
export class PdfReaderPublication implements IReaderPublication {
	readonly #publication: PdfPublication;
	readonly #engine: ReadingSystemEngine;
	readonly #storage = new EmptyPublicationStorage();
	/**
	 * Fixed in the constructor, where the locator builder takes it over. setOptions doesn't change
	 * it, so locators keep the same base while the publication lives.
	 */
	readonly #defaultLocatorUrl: string;
	readonly #locatorBuilder: PdfLocatorBuilder;
	readonly #pages: PdfPageProxyManager;
	#options: IPdfReaderPublicationOptions;
	#spine: readonly PdfReaderDocument[];
	#aspectRatio: Promise<number | null> | null = null;
	#navigation: Promise<PdfPublicationNavigation> | null = null;
	#destroyed = false;

	/**
	 * The order of steps matters. The defaults are made from the publication's hash signature, so
	 * #publication comes first. The reader documents ask for the locator builder in their own
	 * constructor, so the builder has to be there before the loop at the end.
	 */
	constructor(publication: PdfPublication, engine: ReadingSystemEngine, options?: object | null) {
		this.#publication = publication;
		this.#engine = engine;
		const defaults = this.#getDefaultOptions();
		this.#options = mergeOptions(options as GivenOptions, defaults);
		// Hosts can't know the default. Those that write out every option have null there.
		this.#defaultLocatorUrl = this.#options.defaultLocatorUrl || defaults.defaultLocatorUrl;
		const selectorFactory = new SelectorFactory([
			new PdfFragmentSelectorParser(),
			new RangeSelectorDataParser(),
		]);
		this.#locatorBuilder = new PdfLocatorBuilder(
			this.#defaultLocatorUrl,
			new LocatorFactory(selectorFactory),
		);
		const document = publication._getPdfDocumentProxy();
		// The field, the shared parts and the loop below all use this one array. The reader
		// documents get it unfinished and see the full list once the loop is done; a copy in the
		// parts would leave them with an empty spine.
		const spine: PdfReaderDocument[] = [];
		this.#spine = spine;
		this.#pages = new PdfPageProxyManager(document);
		const parts = {
			document,
			order: new DrawingOrder(),
			pages: this.#pages,
			readerPublication: this,
			spine,
		};
		for (const contentDocument of publication.getSpine()) {
			// The length before the push is the index of the new document: 0 for the first page, 1
			// for the second.
			spine.push(new PdfReaderDocument(contentDocument, spine.length, parts));
		}
	}

	/** Also called by the engine when it unloads the publication. The open file stays open. */
	destroy(): void {
		// The flag is set before the engine is told, because unloading calls destroy() again. That
		// second call must end here, or the two would call each other without end.
		if (!this.#destroyed) {
			this.#destroyed = true;
			// Locations that are still around keep the old list.
			this.#spine = [];
			// Requests still waiting for a page fail with ABORTED instead of hanging.
			this.#pages.close();
			this.#engine.unloadPublication(this);
		}
	}

	isDestroyed(): boolean {
		return this.#destroyed;
	}

	async createContentPositionTimeline(
		readerDocuments: readonly IReaderDocument[],
		options?: { name?: string; unit?: ContentPositionTimelineUnit } | null,
		onProgress?: TimelineProgressCallback,
	): Promise<IContentPositionTimeline> {
		const unit = options?.unit ?? ContentPositionTimelineUnit.PAGES;
		// PAGES is the unit when none is given. An unsuitable unit rejects the promise before any
		// document is looked at.
		if (!this.getAvailableContentPositionTimelineUnits().includes(unit)) {
			const type = EngineErrorType.INCOMPATIBLE_CONTENT_POSITION_TIMELINE_UNIT;
			throw new EngineError(type, `PDFs aren't counted in ${unit}`);
		}
		return ReaderDocumentContentPositionTimelineBuilder.createTimeline(
			unit,
			readerDocuments,
			this,
			options?.name,
			onProgress,
		);
	}

	createTtsSyncMediaTimeline(
		readerDocuments: readonly IReaderDocument[],
		options?: ITtsSyncMediaTimelineOptions | null,
		onProgress?: TimelineProgressCallback | null,
	): Promise<TtsSyncMediaTimeline> {
		return TtsSyncMediaTimelineBuilder.createTimeline(readerDocuments, options, onProgress);
	}

	async fetchContentLocation(locator: LocatorInput): Promise<PdfContentLocation> {
		return (await this.fetchUnresolvedContentLocation(locator)).resolve();
	}

	async fetchUnresolvedContentLocation(input: LocatorInput): Promise<PdfUnresolvedContentLocation> {
		const { locator, error } = this.getLocatorFactory().parse(input, this.#defaultLocatorUrl);
		if (!locator) {
			// The parser hands back its error as a value; thrown here, it becomes the rejection
			// that callers of both fetch methods see.
			throw error;
		}
		// Taken before the await. If destroy() runs in the meantime, #spine is an empty list,
		// while the positions were found for this number of pages and need the same list to be
		// resolved.
		const spine = this.#spine;
		const document = this.#publication._getPdfDocumentProxy();
		const { start, end } = await fetchPdfPositions(locator, document, spine.length);
		return new PdfUnresolvedContentLocation(locator, this, spine, start, end);
	}

	/** The same promise on every call. */
	fetchPreferredPageAspectRatio(): Promise<number | null> {
		// A file with fewer than three pages simply gives the pages it has. The promise is stored
		// at once, so calls that overlap share the measuring.
		this.#aspectRatio ??= ReadingSystemUtils.fetchAverageAspectRatioFromReaderDocuments(
			this.#spine.slice(0, pagesForAspectRatio),
		);
		return this.#aspectRatio;
	}

	/** The same promise on every call. */
	fetchPublicationNavigation(): Promise<PdfPublicationNavigation> {
		this.#navigation ??= fetchPdfNavigation(this.#publication._getPdfDocumentProxy(), this.#locatorBuilder);
		return this.#navigation;
	}

	getAvailableContentPositionTimelineUnits(): ContentPositionTimelineUnit[] {
		return [ContentPositionTimelineUnit.PAGES, ContentPositionTimelineUnit.DOCUMENTS];
	}

	getAvailableSyncMediaFormats(): SyncMediaFormat[] {
		return [SyncMediaFormat.CONTENT_BLOCK_TTS];
	}

	getDefaultLocatorUrl(): string {
		// The URL that was settled at construction, which can differ from defaultLocatorUrl in the
		// options: there it may be empty or changed later.
		return this.#defaultLocatorUrl;
	}

	getLocatorBuilder(): PdfLocatorBuilder {
		return this.#locatorBuilder;
	}

	getLocatorFactory(): LocatorFactory {
		return this.#locatorBuilder.getLocatorFactory();
	}

	/** A copy. */
	getOptions(): IPdfReaderPublicationOptions {
		return copyOptions(this.#options);
	}

	/** The options in force, without copying them: pages read them at every event. */
	getCurrentOptions(): Readonly<IPdfReaderPublicationOptions> {
		// Ask again instead of keeping the result: setOptions assigns the field anew.
		return this.#options;
	}

	/** Keys that are given without a value fall back to their defaults. Shown pages follow at once. */
	setOptions(options: object): void {
		// The given values are first laid over the options in force; what is then left without a
		// value is filled from the defaults. Merging with the defaults alone would lose what
		// earlier calls had set.
		const merged = mergeOptions(options as GivenOptions, this.#options, true);
		this.#options = mergeOptions(merged, this.#getDefaultOptions());
	}

	getReaderPublicationStorage(): EmptyPublicationStorage {
		return this.#storage;
	}

	getReadingSystemEngine(): ReadingSystemEngine {
		return this.#engine;
	}

	getSourcePublication(): PdfPublication {
		return this.#publication;
	}

	getSpine(): PdfReaderDocument[] {
		// A copy, because the reader documents and the locations hold the original array, and a
		// caller who changed it would change it for them too.
		return [...this.#spine];
	}

	isLocatorSourceUrlInPublication(locator: Locator): boolean {
		// The additional URLs are read at the time of the call, so a change through setOptions
		// counts from the next question on.
		return LocatorUtils.isLocatorSourceUrlInPublication(
			locator,
			this.getLocatorFactory(),
			this.#defaultLocatorUrl,
			this.#options.additionalLocatorUrls,
		);
	}

	/** What hosts get to know when the publication is loaded. */
	toJSON() {
		return {
			availableContentPositionTimelineUnits: this.getAvailableContentPositionTimelineUnits(),
			availableSyncMediaFormats: this.getAvailableSyncMediaFormats(),
			defaultLocatorUrl: this.#defaultLocatorUrl,
			sourcePublicationHashSignature: this.#publication.getHashSignature(),
			spine: this.#spine.map((readerDocument) => readerDocument.toJSON()),
		};
	}

	#getDefaultOptions(): IPdfReaderPublicationOptions {
		// Called by the constructor and again by setOptions. Both get defaults for the same hash
		// signature, so an option that is reset returns to the value it would have had at the
		// start.
		return createDefaultPdfOptions(this.#publication.getHashSignature());
	}
}
