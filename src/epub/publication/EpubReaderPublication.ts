/*
 * Joins an EPUB's content documents, options, resources and locators into the publication that the
 * engine works with. The constructor builds one set of tools, shared by all reader documents, and
 * then fills the spine with them. Locations, navigation and timelines are made on demand from that
 * spine. The publication holds on to the CSS worker and its resources from construction until
 * `destroy`, which must be called to let go of them.
 */
import type { EpubContentDocument } from "../../containers/epub/EpubContentDocument.ts";
import type { EpubPublication } from "../../containers/epub/EpubPublication.ts";
import { EpubCfiFragmentSelectorParser } from "../../containers/epubcfi/EpubCfiFragmentSelectorParser.ts";
import { getOrCreate } from "../../core/collections/getOrCreate.ts";
import { isHtmlMediaType, MediaType } from "../../core/io/MediaType.ts";
import type { Locator } from "../../core/locators/Locator.ts";
import { LocatorFactory } from "../../core/locators/LocatorFactory.ts";
import { SelectorFactory } from "../../core/locators/SelectorFactory.ts";
import { mergeOptions, type OptionsPatch } from "../../core/options/mergeOptions.ts";
import { ContentDocumentLayout } from "../../core/publication/enumerations.ts";
import { SyncMediaFormat } from "../../core/readingsystem/syncMediaEnumerations.ts";
import { ContentPositionTimelineUnit } from "../../core/readingsystem/viewEnumerations.ts";
import type { IReaderDocument, LocatorInput } from "../../engine/contracts/publication.ts";
import type { IContentPositionTimeline, TimelineProgressCallback } from "../../engine/contracts/timelines.ts";
import { LocatorUtils } from "../../engine/LocatorUtils.ts";
import type { ReadingSystemEngine } from "../../engine/ReadingSystemEngine.ts";
import { ReadingSystemUtils } from "../../engine/ReadingSystemUtils.ts";
import type {
	ITtsSyncMediaTimelineOptions,
	TtsSyncMediaTimeline,
} from "../../engine/syncmedia/tts/TtsSyncMediaTimeline.ts";
import { TtsSyncMediaTimelineBuilder } from "../../engine/syncmedia/tts/TtsSyncMediaTimelineBuilder.ts";
import { ReaderDocumentContentPositionTimelineBuilder } from "../../engine/timelines/ReaderDocumentContentPositionTimeline.ts";
import type { IEpubReaderPublication, IEpubReaderPublicationOptions } from "../contracts.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../documents/EpubFormatAdapterError.ts";
import { EpubPublicationStorage } from "../documents/EpubPublicationStorage.ts";
import { releaseCssWorker, retainCssWorker } from "../documents/stylesheets/cssWorker.ts";
import { createUnresolvedContentLocation } from "./createUnresolvedContentLocation.ts";
import type { EpubReaderDocument, ReaderDocumentTools } from "./documents/EpubReaderDocument.ts";
import { EpubSvgReaderDocument } from "./documents/EpubSvgReaderDocument.ts";
import { EpubXhtmlReaderDocument } from "./documents/EpubXhtmlReaderDocument.ts";
import { createDefaultEpubReaderPublicationOptions } from "./epubReaderPublicationOptions.ts";
import { createPageCountEstimator } from "./estimation/createPageCountEstimator.ts";
import { fetchPreferredPageAspectRatio } from "./fetchPreferredPageAspectRatio.ts";
import type { EpubCfiUnresolvedContentLocation } from "./locations/EpubCfiUnresolvedContentLocation.ts";
import type { EpubContentLocation } from "./locations/EpubContentLocation.ts";
import { EpubLocatorContext } from "./locations/EpubLocatorContext.ts";
import {
	buildMediaOverlayTimeline,
	type MediaOverlayTimelineOptions,
} from "./mediaoverlays/buildMediaOverlayTimeline.ts";
import type { EpubMediaOverlaySyncMediaTimeline } from "./mediaoverlays/EpubMediaOverlaySyncMediaTimeline.ts";
import type { EpubPublicationNavigation } from "./navigation/EpubPublicationNavigation.ts";
import { fetchPublicationNavigation } from "./navigation/fetchPublicationNavigation.ts";
import type { ReflowPluginOptions } from "./reflow/pluginOptions.ts";
import { ReflowEngineProvider } from "./reflow/ReflowEngineProvider.ts";
import { PublicationResources } from "./resources/PublicationResources.ts";
import {
	buildEpubContentPositionTimeline,
	type EpubContentPositionTimelineOptions,
} from "./timelines/buildEpubContentPositionTimeline.ts";
import { EpubCharacterCounter, EpubWordCounter } from "./timelines/unitCounters.ts";

type GivenOptions = OptionsPatch<IEpubReaderPublicationOptions>;

/** An EPUB as the engine reads it. */
export class EpubReaderPublication implements IEpubReaderPublication {
	readonly #publication: EpubPublication;
	readonly #engine: ReadingSystemEngine;
	readonly #storage = new EpubPublicationStorage();
	/**
	 * Settled once in the constructor. A null or empty option falls back to the default, and
	 * `setOptions` doesn't change it later, so locators are read against the same URL throughout.
	 */
	readonly #defaultLocatorUrl: string;
	readonly #tools: ReaderDocumentTools;
	/**
	 * Keyed by source document, so that asking twice gives the same reader document. It can also
	 * hold documents that are not in the spine.
	 */
	readonly #readerDocuments = new Map<EpubContentDocument, EpubReaderDocument>();
	/**
	 * The page count estimator gets this very array while it is still empty. It must be filled in
	 * place: a new array would leave the estimator with the old one.
	 */
	readonly #spine: EpubReaderDocument[] = [];
	#options: IEpubReaderPublicationOptions;
	#aspectRatio: Promise<number | null> | null = null;
	#navigation: Promise<EpubPublicationNavigation> | null = null;
	#destroyed = false;

	constructor(publication: EpubPublication, engine: ReadingSystemEngine, options?: object | null) {
		this.#publication = publication;
		this.#engine = engine;
		const defaults = this.getDefaultOptions();
		this.#options = mergeOptions(options as GivenOptions, defaults);
		// Hosts can't know the default. Those that write out every option have null there.
		this.#defaultLocatorUrl = this.#options.defaultLocatorUrl || defaults.defaultLocatorUrl;
		const locatorFactory = new LocatorFactory(new SelectorFactory([new EpubCfiFragmentSelectorParser()]));
		const reflowEngineProvider = new ReflowEngineProvider(getReflowPluginOptions(this.#options));

		// Each call needs exactly one release, either in the `catch` below or in `destroy`.
		// Options and locators are set up before it, so an error there leaves nothing to release.
		retainCssWorker();
		const resources = new PublicationResources(publication);
		try {
			// Must stand before the loop, since `getReaderDocument` hands these tools to each
			// document. They get `this` while the spine is still empty.
			this.#tools = {
				readerPublication: this,
				resources,
				locatorContext: new EpubLocatorContext(this, locatorFactory),
				reflowEngineProvider,
				pageCountEstimator: createPageCountEstimator(
					this.#options.pageCountEstimationAlgorithm,
					this.#spine,
					resources,
				),
			};
			// The length so far is the index of the next document: 0 for the first, 1 for the
			// second. A document that is listed twice keeps its first index, as the map returns
			// the one already made.
			for (const contentDocument of publication.getSpine()) {
				this.#spine.push(this.getReaderDocument(contentDocument, this.#spine.length));
			}
		} catch (error) {
			// When a constructor throws, nobody gets an instance to call `destroy` on, so what was
			// taken has to be given back here.
			resources.destroy();
			releaseCssWorker();
			throw error;
		}
	}

	/** Also called by the engine when it unloads the publication. */
	destroy(): void {
		if (this.#destroyed) {
			return;
		}
		// Set before anything else is done, because `unloadPublication` below leads back into this
		// method. The second call then returns at once, and the worker is released only once.
		this.#destroyed = true;
		this.#tools.pageCountEstimator.destroy();
		this.#readerDocuments.clear();
		this.#tools.resources.destroy();
		releaseCssWorker();
		this.#engine.unloadPublication(this);
	}

	isDestroyed(): boolean {
		return this.#destroyed;
	}

	getDefaultOptions(): IEpubReaderPublicationOptions {
		return createDefaultEpubReaderPublicationOptions(this.#publication.getHashSignature());
	}

	getOptions(): IEpubReaderPublicationOptions {
		return this.#options;
	}

	/** For what is made afterwards: pages that exist stay as they are. */
	setOptions(options: object): void {
		// Two steps: the patch is merged with the options in force, and the outcome with the
		// defaults. Options that an earlier call set thus outlast a later patch that doesn't
		// mention them.
		const given = mergeOptions(options as GivenOptions, this.#options, true);
		const merged = mergeOptions(given, this.getDefaultOptions());
		// Comes before the assignment: should the provider throw, the old options stay in force.
		this.#tools.reflowEngineProvider.setPluginOptions(getReflowPluginOptions(merged));
		this.#options = merged;
	}

	getDefaultLocatorUrl(): string {
		return this.#defaultLocatorUrl;
	}

	getLocatorFactory(): LocatorFactory {
		return this.#tools.locatorContext.getLocatorFactory();
	}

	getLocatorContext(): EpubLocatorContext {
		return this.#tools.locatorContext;
	}

	getReaderPublicationStorage(): EpubPublicationStorage {
		return this.#storage;
	}

	getReadingSystemEngine(): ReadingSystemEngine {
		return this.#engine;
	}

	getSourcePublication(): EpubPublication {
		return this.#publication;
	}

	getSpine(): EpubReaderDocument[] {
		// A copy, so that callers who sort or cut the list don't disturb the array that the
		// estimator and the timelines read.
		return [...this.#spine];
	}

	/** The index counts only for a document that is asked for the first time. */
	getReaderDocument(contentDocument: EpubContentDocument, indexInSpine = -1): EpubReaderDocument {
		// Documents outside of the spine are asked for without an index and get -1. A media type
		// that can't be read throws from in here, which during construction keeps the whole
		// publication from opening.
		return getOrCreate(this.#readerDocuments, contentDocument, () => {
			const ReaderDocument = getReaderDocumentClass(contentDocument);
			return new ReaderDocument(contentDocument, indexInSpine, this.#tools);
		});
	}

	async fetchContentLocation(locator: LocatorInput): Promise<EpubContentLocation> {
		return (await this.fetchUnresolvedContentLocation(locator)).resolve();
	}

	async fetchUnresolvedContentLocation(input: LocatorInput): Promise<EpubCfiUnresolvedContentLocation> {
		// The parser returns its error beside the locator. Thrown in an async method, it reaches
		// the caller as a rejection.
		const { locator, error } = this.getLocatorFactory().parse(input, this.#defaultLocatorUrl);
		if (!locator) {
			throw error;
		}
		return createUnresolvedContentLocation(locator, this);
	}

	isLocatorSourceUrlInPublication(locator: Locator): boolean {
		return LocatorUtils.isLocatorSourceUrlInPublication(
			locator,
			this.getLocatorFactory(),
			this.#defaultLocatorUrl,
			this.#options.additionalLocatorUrls,
		);
	}

	fetchPreferredPageAspectRatio(): Promise<number | null> {
		// The promise is kept, not the number, so calls that come while the first is still running
		// share its work. A result of null is kept as well, since the promise itself is not null.
		this.#aspectRatio ??= fetchPreferredPageAspectRatio(
			this.#publication,
			this.#spine,
			this.#tools.resources,
		);
		return this.#aspectRatio;
	}

	/** The same promise on every call, until it fails. */
	fetchPublicationNavigation(): Promise<EpubPublicationNavigation> {
		// What is stored is the promise behind `catch`, so all who wait for it see the same error.
		this.#navigation ??= fetchPublicationNavigation(
			this.#publication,
			this.#spine,
			this.#tools.locatorContext,
		).catch((error) => {
			// Clears the way for a new attempt by the next call. The error is thrown again for
			// those who already wait.
			this.#navigation = null;
			throw error;
		});
		return this.#navigation;
	}

	getAvailableContentPositionTimelineUnits(): ContentPositionTimelineUnit[] {
		const { CHARACTERS, DOCUMENTS, WORDS, PAGES } = ContentPositionTimelineUnit;
		// A single document that is not pre-paginated takes `PAGES` off the list. For an empty
		// spine `every` is true, so pages are offered there.
		const hasOnlyFixedPages = this.#spine.every(
			(document) => document.getSourceContentDocument().getLayout() === ContentDocumentLayout.PRE_PAGINATED,
		);
		return hasOnlyFixedPages ? [CHARACTERS, DOCUMENTS, WORDS, PAGES] : [CHARACTERS, DOCUMENTS, WORDS];
	}

	/** Counts characters without options. Throws at once for a unit that it doesn't know. */
	createContentPositionTimeline(
		readerDocuments: readonly IReaderDocument[],
		options?: EpubContentPositionTimelineOptions | null,
		onProgress?: TimelineProgressCallback,
	): Promise<IContentPositionTimeline> {
		const { CHARACTERS, DOCUMENTS, PAGES, WORDS } = ContentPositionTimelineUnit;
		// Null or missing options mean characters, but options that are given must name their
		// unit: an empty object leads to the error at the end.
		const unit = options ? options.unit : CHARACTERS;
		switch (unit) {
			case CHARACTERS:
			case WORDS: {
				// Both counters take the same mapping options, so only the class differs. Each
				// timeline gets a counter of its own.
				const UnitCounter = unit === WORDS ? EpubWordCounter : EpubCharacterCounter;
				const counter = new UnitCounter(options?.mappingOptions);
				return buildEpubContentPositionTimeline(this, readerDocuments, counter, options, onProgress);
			}
			case DOCUMENTS:
			case PAGES:
				// Of the options only the name matters for these units, as no text is counted.
				return ReaderDocumentContentPositionTimelineBuilder.createTimeline(
					unit,
					readerDocuments,
					this,
					options?.name,
					onProgress,
				);
			default: {
				// The method is not async, so this is thrown to the caller directly and a `catch`
				// on the promise would miss it.
				const type = EpubFormatAdapterErrorType.UNSUPPORTED_CONTENT_POSITION_TIMELINE_UNIT;
				throw new EpubFormatAdapterError(type, String(unit));
			}
		}
	}

	getAvailableSyncMediaFormats(): SyncMediaFormat[] {
		return this.isMediaOverlaySyncMediaAvailable()
			? [SyncMediaFormat.EPUB_MEDIA_OVERLAY, SyncMediaFormat.CONTENT_BLOCK_TTS]
			: [SyncMediaFormat.CONTENT_BLOCK_TTS];
	}

	isMediaOverlaySyncMediaAvailable(): boolean {
		// One document with an overlay is enough, the others may have none.
		return this.#spine.some((document) => document.getSourceContentDocument().getMediaOverlayUrl() !== null);
	}

	async createMediaOverlaySyncMediaTimeline(
		readerDocuments: readonly IReaderDocument[],
		options: MediaOverlayTimelineOptions = {},
		onProgress?: TimelineProgressCallback,
	): Promise<EpubMediaOverlaySyncMediaTimeline> {
		const listError = ReadingSystemUtils.getReaderDocumentListErrorForTimelineCreation(readerDocuments, this);
		// The check returns its error instead of throwing it.
		if (listError) {
			throw listError;
		}
		// The timeline follows the order of the spine, whatever order was asked for, and repeated
		// documents count once: third, first, first becomes first, third. Filtering the spine also
		// yields the EPUB's own document type without a cast.
		const chosen = new Set(readerDocuments);
		const ownDocuments = this.#spine.filter((readerDocument) => chosen.has(readerDocument));
		return buildMediaOverlayTimeline(ownDocuments, this, options, onProgress);
	}

	createTtsSyncMediaTimeline(
		readerDocuments: readonly IReaderDocument[],
		options?: ITtsSyncMediaTimelineOptions | null,
		onProgress?: TimelineProgressCallback | null,
	): Promise<TtsSyncMediaTimeline> {
		// Here the list is passed on as it came, in the caller's order.
		return TtsSyncMediaTimelineBuilder.createTimeline(readerDocuments, options, onProgress);
	}

	/** What hosts get to know when the publication is loaded. */
	toJSON() {
		// `JSON.stringify` calls this method by its name. Private fields would not show up in its
		// output otherwise.
		return {
			availableContentPositionTimelineUnits: this.getAvailableContentPositionTimelineUnits(),
			availableSyncMediaFormats: this.getAvailableSyncMediaFormats(),
			defaultLocatorUrl: this.#defaultLocatorUrl,
			sourcePublicationHashSignature: this.#publication.getHashSignature(),
			spine: this.#spine.map((readerDocument) => readerDocument.toJSON()),
		};
	}
}

/** Documents pass the record on without knowing what the reflow engine reads in it. */
function getReflowPluginOptions({
	reflowOptions,
}: IEpubReaderPublicationOptions): OptionsPatch<ReflowPluginOptions> {
	// The cast exists for the compiler only; nothing is checked when it runs.
	return reflowOptions.plugins as OptionsPatch<ReflowPluginOptions>;
}

function getReaderDocumentClass(
	contentDocument: EpubContentDocument,
): typeof EpubSvgReaderDocument | typeof EpubXhtmlReaderDocument {
	// The declared media type decides, not the content. Plain HTML is read by the same class as
	// XHTML.
	const mediaType = contentDocument.getMediaType();
	if (mediaType === MediaType.IMAGE_SVG) {
		return EpubSvgReaderDocument;
	}
	if (mediaType === MediaType.APPLICATION_XHTML || isHtmlMediaType(mediaType)) {
		return EpubXhtmlReaderDocument;
	}
	// The message gives path and type, such as "/text/a.pdf: application/pdf".
	throw new EpubFormatAdapterError(
		EpubFormatAdapterErrorType.UNSUPPORTED_EPUB_CONTENT_DOCUMENT_TYPE,
		`${contentDocument.getContentUrl().pathname}: ${mediaType}`,
	);
}
