/*
 * Opens EPUB and PDF books for the host and closes them again. The two EPUB entry points differ
 * mainly in the `open` callback they build: one reads a zip through a random access source, the
 * other asks the host for single resources. A shared private path then opens the container, has
 * the engine load it, and registers the result under the book's id. A PDF takes a path of its own
 * and joins in at the registration. What holds a book's bytes is kept in two maps under that same
 * id, so that unloading can find and destroy it.
 */
import { EpubOcfResourceProvider } from "../containers/epub/EpubOcfResourceProvider.ts";
import type { EpubPublication } from "../containers/epub/EpubPublication.ts";
import { ZipResourceProvider } from "../containers/zip/ZipResourceProvider.ts";
import { DrmManager } from "../core/drm/DrmManager.ts";
import type { IEncryptedDataEntry } from "../core/drm/XmlEncryptionInfo.ts";
import type { IPublication } from "../core/publication/IPublication.ts";
import { restAfterLongWork } from "../core/tasks/restAfterLongWork.ts";
import { URL } from "../core/url/URL.ts";
import type { IReaderPublication } from "../engine/contracts/publication.ts";
import type { ReadingSystemEngine } from "../engine/ReadingSystemEngine.ts";
import { releaseCssWorker, retainCssWorker } from "../epub/documents/stylesheets/cssWorker.ts";
import { EpubFormatAdapter } from "../epub/publication/EpubFormatAdapter.ts";
import { createDefaultEpubReaderPublicationOptions } from "../epub/publication/epubReaderPublicationOptions.ts";
import { PdfFormatAdapter } from "../pdf/PdfFormatAdapter.ts";
import { PdfPublication } from "../pdf/PdfPublication.ts";
import { createDefaultPdfOptions } from "../pdf/pdfOptions.ts";
import { BridgeResourceProvider } from "./BridgeResourceProvider.ts";
import { BridgeUrls, type INativeResourceMetadata } from "./BridgeUrls.ts";
import { NativeSdkError } from "./bridgeErrors.ts";
import type { BridgePayload } from "./envelopes.ts";
import { updateFramePolicy } from "./framePolicy.ts";
import { createHostDecryption } from "./hostDecryption.ts";
import {
	isRecord,
	readFlag,
	readList,
	readNumber,
	readOptionalRecord,
	readRecord,
	readText,
} from "./payloadFields.ts";
import type {
	NativeRandomAccessDataSource,
	RandomAccessDataSourceChannel,
} from "./RandomAccessDataSourceChannel.ts";
import type { ReaderPublicationChannel } from "./ReaderPublicationChannel.ts";
import { warnOfUnexpectedOptions } from "./unexpectedNames.ts";
import type { WarmUp } from "./warmup/WarmUp.ts";

interface LoaderSurroundings {
	engine: ReadingSystemEngine;
	randomAccessDataSourceChannel: RandomAccessDataSourceChannel;
	/** Carries the requests for decryption. */
	readerPublicationChannel: Pick<ReaderPublicationChannel, "handleReaderPublicationUnloaded" | "sendRequest">;
	/** Filled here, by publication id. */
	readerPublications: Map<number, IReaderPublication>;
	useCustomProtocols: boolean;
	/**
	 * Loading a book of either kind stops it first. `release` is called on the EPUB path alone,
	 * once the load has ended, well or badly.
	 */
	warmUp: Pick<WarmUp, "release" | "stop">;
}

/** Opens and closes books, and gives them the ids by which the host names them. */
export class PublicationLoader {
	readonly #surroundings: LoaderSurroundings;
	/** Of loaded EPUBs, and of those that are being loaded. */
	readonly #ocfResourceProviders = new Map<number, EpubOcfResourceProvider>();
	/** Of the books whose bytes the host hands over, by publication id. */
	readonly #dataSources = new Map<number, NativeRandomAccessDataSource>();
	/**
	 * Counts up from 0 and is never set back, so the id of a closed book is not given out again.
	 * An EPUB load that fails after taking its id leaves a gap.
	 */
	#nextPublicationId = 0;
	/**
	 * Set on the first load of its kind. Check and set happen with no `await` between them, so
	 * loads that overlap cannot add the adapter twice.
	 */
	#epubFormatAdapterAdded = false;
	#pdfFormatAdapterAdded = false;

	constructor(surroundings: LoaderSurroundings) {
		this.#surroundings = surroundings;
	}

	/**
	 * The id is taken before anything is opened, because the source is stored under it right away:
	 * if opening fails, `#releaseBytes` finds the source by this id and destroys it.
	 */
	async loadEpubPublication(payload: BridgePayload): Promise<BridgePayload> {
		const { readerPublicationChannel } = this.#surroundings;
		const source = this.#createDataSource(payload);
		const methodNames = readList(payload, "encryptionMethodNames");
		const id = this.#takePublicationId();
		this.#dataSources.set(id, source);
		const open = async () => {
			const zip = await ZipResourceProvider.createFromRandomAccessDataSource(source, {
				transferBuffers: true,
				...readOptionalRecord(payload, "zipResourceProviderOptions"),
			});
			// Positions that hosts have stored depend on this text.
			const signature = zip.getBaseUrl().href;
			const container = await EpubOcfResourceProvider.createFromBackingResourceProvider(
				zip,
				signature,
				null,
				() => zip.destroy(),
			);
			// Added before the container is returned, so the methods are in place when its
			// publication is asked for and loaded. They receive the book's id although it enters
			// `readerPublications` only at the end of the load.
			for (const name of methodNames) {
				container
					.getDrmManager()
					.addEncryptionMethod(createHostDecryption(String(name), id, container, readerPublicationChannel));
			}
			return container;
		};
		return {
			type: "IReadingSystemEngineLoadEpubResponse",
			...(await this.#loadEpubContainer(id, open, payload)),
		};
	}

	/** The host unpacks and serves the book itself, so it is also told what it has to decrypt. */
	async loadEpubPublicationWithResourceProvider(payload: BridgePayload): Promise<BridgePayload> {
		const settings = readRecord(payload, "resourceProviderOptions");
		const providerId = readNumber(settings, "id");
		const signature = readText(payload, "ocfHashSignature");
		// Made out here and not inside `open`, since it is asked again after the load for the
		// entries that have no method.
		const drmManager = new DrmManager((response) => response);
		const open = async () => {
			const baseUrl = BridgeUrls.getResourceProviderUrl(this.#surroundings.useCustomProtocols, providerId);
			const provider = new BridgeResourceProvider(
				new URL(baseUrl),
				readManifest(settings),
				readFlag(settings, "useXLumestraRangeHeader"),
				readFlag(settings, "allowRequestsFromHtmlElements"),
			);
			const container = await EpubOcfResourceProvider.createFromBackingResourceProvider(
				provider,
				signature,
				drmManager,
			);
			// Done before the container is handed on, and so before the book is loaded and the
			// entries without a method are listed.
			if (!readFlag(payload, "enableBuiltinEncryptionMethods")) {
				container.disableBuiltInEncryptionMethods();
			}
			return container;
		};
		// The order of the properties matters. They are evaluated from top to bottom, so the
		// encryption entries are read only after the awaited load. Placed above it, they would be
		// gathered before `open` had run.
		return {
			type: "IReadingSystemEngineLoadEpubWithResourceProviderResponse",
			...(await this.#loadEpubContainer(this.#takePublicationId(), open, payload)),
			xmlEncryptionEntries: getEntriesWithoutMethod(drmManager),
		};
	}

	async loadPdfPublication(payload: BridgePayload): Promise<BridgePayload> {
		const { engine } = this.#surroundings;
		const source = this.#createDataSource(payload);
		this.#surroundings.warmUp.stop();
		if (!this.#pdfFormatAdapterAdded) {
			this.#pdfFormatAdapterAdded = true;
			engine.addFormatAdapter(new PdfFormatAdapter());
		}
		// Declared outside the `try` so that the `catch` can reach it. It is still null there when
		// the PDF itself could not be opened, and then only the source has to be destroyed.
		let publication: PdfPublication | null = null;
		try {
			publication = await PdfPublication.createFromRandomAccessDataSource(
				source,
				readOptionalRecord(payload, "pdfPublicationOptions") ?? {},
			);
			const options = readOptionalRecord(payload, "pdfReaderPublicationOptions");
			const readerPublication = await engine.loadPublication(publication, options);
			warnOfUnexpectedOptions(options, createDefaultPdfOptions(""));
			// Unlike an EPUB, a PDF gets its id only once the engine has loaded it. Until then its
			// source is in no map, which is why the `catch` destroys it directly.
			const id = this.#takePublicationId();
			this.#dataSources.set(id, source);
			return {
				type: "IReadingSystemEngineLoadPdfResponse",
				...(await this.#add(id, publication, readerPublication)),
			};
		} catch (error) {
			publication?.destroy();
			source.destroy();
			throw error;
		}
	}

	/** All that holds the book's bytes goes too. */
	unload(publicationId: number): void {
		// The book leaves the map first, then the channel ends what is still open for it, and only
		// then are the objects destroyed. The source publication is fetched before the reader
		// publication that leads to it is destroyed, and the bytes go last because the others read
		// from them.
		const { readerPublications } = this.#surroundings;
		const readerPublication = readerPublications.get(publicationId);
		readerPublications.delete(publicationId);
		this.#surroundings.readerPublicationChannel.handleReaderPublicationUnloaded(publicationId);
		const publication = readerPublication?.getSourcePublication();
		readerPublication?.destroy();
		publication?.destroy();
		this.#releaseBytes(publicationId);
	}

	#takePublicationId(): number {
		return this.#nextPublicationId++;
	}

	/**
	 * `dataSourceId` is the host's own number for the bytes and has nothing to do with the
	 * publication id.
	 */
	#createDataSource(payload: BridgePayload) {
		return this.#surroundings.randomAccessDataSourceChannel.create(
			readNumber(payload, "dataSourceId"),
			readNumber(payload, "dataSourceSize"),
		);
	}

	async #loadEpubContainer(
		id: number,
		open: () => Promise<EpubOcfResourceProvider>,
		payload: BridgePayload,
	): Promise<object> {
		const { engine, warmUp } = this.#surroundings;
		try {
			warmUp.stop();
			// Not awaited yet, so that the adapter and the CSS worker are set up while the archive
			// is being read.
			const opening = this.#openPublication(id, open);
			if (!this.#epubFormatAdapterAdded) {
				this.#epubFormatAdapterAdded = true;
				engine.addFormatAdapter(new EpubFormatAdapter());
			}
			// Its script starts while the archive is opened. The loaded publication takes hold of it itself.
			retainCssWorker();
			// The `finally` gives back the CSS worker and the warm-up on success and failure
			// alike. After a failure it runs before the outer `catch` releases the bytes.
			try {
				const publication = await opening;
				const options = readOptionalRecord(payload, "epubReaderPublicationOptions");
				const start = performance.now();
				const readerPublication = await engine.loadPublication(publication, options);
				warnOfUnexpectedOptions(options, createDefaultEpubReaderPublicationOptions(""));
				await restAfterLongWork(start);
				// The `await` is needed: with a bare `return`, the `finally` would run before
				// `#add` is done, and a failure in it would pass by the `catch`.
				return await this.#add(id, publication, readerPublication);
			} finally {
				releaseCssWorker();
				warmUp.release();
			}
		} catch (error) {
			this.#releaseBytes(id);
			throw error;
		}
	}

	async #openPublication(id: number, open: () => Promise<EpubOcfResourceProvider>): Promise<EpubPublication> {
		const container = await open();
		// Stored before the publication is looked for. If there is none, the error below reaches
		// the `catch` of `#loadEpubContainer`, which finds the container here and destroys it.
		this.#ocfResourceProviders.set(id, container);
		const publication = container.getDefaultPublication();
		if (!publication) {
			throw new NativeSdkError("INVALID_EPUB_PUBLICATION", "No publication found inside EPUB file");
		}
		return publication;
	}

	async #add(
		publicationId: number,
		publication: IPublication,
		readerPublication: IReaderPublication,
	): Promise<object> {
		const { readerPublications } = this.#surroundings;
		readerPublications.set(publicationId, readerPublication);
		// Worked out from all loaded books, not just from the new one.
		updateFramePolicy(readerPublications.values());
		const start = performance.now();
		const answer = {
			publication: publication.toJSON(),
			publicationId,
			readerPublication: readerPublication.toJSON(),
		};
		// To write it down takes as long again.
		await restAfterLongWork(start);
		return answer;
	}

	#releaseBytes(id: number): void {
		// A zipped EPUB has an entry in both maps, a book served by the host only a container, a
		// PDF only a source. The container goes first, as it reads from the source. Entries are
		// removed, so a second call finds nothing to do.
		const container = this.#ocfResourceProviders.get(id);
		this.#ocfResourceProviders.delete(id);
		container?.destroy();
		this.#dataSources.get(id)?.destroy();
		this.#dataSources.delete(id);
	}
}

function readManifest(settings: { resourceManifest?: unknown }): INativeResourceMetadata[] | null {
	// A missing manifest gives null, while an empty list stays an empty list. Entries that are no
	// records are dropped silently: a list of one record and the number 3 yields one entry.
	return settings.resourceManifest
		? (readList(settings, "resourceManifest").filter(isRecord) as INativeResourceMetadata[])
		: null;
}

function getEntriesWithoutMethod(drmManager: DrmManager): IEncryptedDataEntry[] {
	// A book without encryption info gives an empty list. If two entries name different algorithms
	// and a method is registered for one of them, only the other entry is returned.
	const entries = drmManager.getXmlEncryptionInfo()?.getEncryptedDataEntries() ?? [];
	return entries.filter(({ algorithmName }) => !drmManager.getEncryptionMethod(algorithmName));
}
