/*
 * Stands in for a real publication: it builds its documents from page counts and wraps them in a
 * minimal source publication. A locator input is parsed against the book's URL and turned into a
 * content location, which is handed out directly or wrapped as an unresolved one. Both fetches
 * share that path, so bad input fails alike in both. Timelines are refused, and navigation and
 * JSON are empty. The publication and its source report the same destroyed flag.
 */
import { LocatorFactory } from "../../src/core/locators/LocatorFactory.ts";
import { SelectorFactory } from "../../src/core/locators/SelectorFactory.ts";
import { PageProgressionDirection, PublicationType } from "../../src/core/publication/enumerations.ts";
import type { IPublication } from "../../src/core/publication/IPublication.ts";
import type { IReaderPublication, LocatorInput } from "../../src/engine/contracts/publication.ts";
import { EmptyPublicationStorage } from "../../src/engine/EmptyPublicationStorage.ts";
import type { ReadingSystemEngine } from "../../src/engine/ReadingSystemEngine.ts";
import { createUnresolvedLocation, FakeContentLocation, pageFragmentParser } from "./FakeContentLocation.ts";
import { FakeReaderDocument, type FakeReaderDocumentOptions } from "./FakeReaderDocument.ts";

export interface FakeReaderPublicationOptions {
	direction?: PageProgressionDirection;
	engine?: ReadingSystemEngine;
	pageAspectRatio?: number | null;
	url?: string;
}

/** A book of documents with as many pages as the test wants. */
export class FakeReaderPublication implements IReaderPublication {
	readonly documents: readonly FakeReaderDocument[];
	readonly source: IPublication;
	readonly #options: FakeReaderPublicationOptions;
	readonly #locatorFactory = new LocatorFactory(new SelectorFactory([pageFragmentParser]));
	readonly #storage = new EmptyPublicationStorage();
	#destroyed = false;

	/** A number stands for a reflowable document with so many pages. */
	constructor(
		documents: readonly (number | FakeReaderDocumentOptions)[],
		options: FakeReaderPublicationOptions = {},
	) {
		this.#options = options;
		// Each document gets this publication while it is still being built: the options and the
		// locator factory are set by then, but `documents` and `source` are not. The position in
		// the array becomes the index, so [3, { pages: 5 }] gives index 0 with 3 pages and index 1
		// with 5.
		this.documents = documents.map(
			(document, index) =>
				new FakeReaderDocument(this, index, typeof document === "number" ? { pages: document } : document),
		);
		const spine = this.documents.map((document) => document.getSourceContentDocument());
		this.source = {
			destroy: () => {},
			// Books without a `url` option share the default URL and therefore this signature;
			// give them different URLs where a test must tell them apart.
			getHashSignature: () => this.getDefaultLocatorUrl(),
			getMediaType: () => "application/x-fake",
			getPageProgressionDirection: () => options.direction ?? PageProgressionDirection.AUTO,
			getSpine: () => [...spine],
			getType: () => PublicationType.EPUB,
			isDestroyed: () => this.#destroyed,
			toJSON: () => ({}),
		};
	}

	createContentPositionTimeline = () => Promise.reject(new Error("This book has no timelines."));
	createTtsSyncMediaTimeline = () => Promise.reject(new Error("This book has no timelines."));
	/**
	 * Sets the flag only, so documents and look-ups go on working afterwards. Destroying `source`
	 * instead changes nothing.
	 */
	destroy = () => {
		this.#destroyed = true;
	};
	fetchContentLocation = async (input: LocatorInput) => this.#locate(input);
	fetchPreferredPageAspectRatio = async () => this.#options.pageAspectRatio ?? null;
	fetchPublicationNavigation = async () => ({ getNavigationCollections: () => [], toJSON: () => ({}) });
	fetchUnresolvedContentLocation = async (input: LocatorInput) =>
		createUnresolvedLocation(this.#locate(input));
	getAvailableContentPositionTimelineUnits = () => [];
	getAvailableSyncMediaFormats = () => [];
	getDefaultLocatorUrl = () => this.#options.url ?? "https://book.test/";
	getLocatorFactory = () => this.#locatorFactory;
	getOptions = () => ({});
	getReaderPublicationStorage = () => this.#storage;
	/**
	 * The cast hides that this is undefined when no engine was given.
	 */
	getReadingSystemEngine = () => this.#options.engine as ReadingSystemEngine;
	getSourcePublication = () => this.source;
	getSpine = () => [...this.documents];
	isDestroyed = () => this.#destroyed;
	isLocatorSourceUrlInPublication = (locator: { getSourceUrl(): string }) =>
		locator.getSourceUrl().startsWith(this.getDefaultLocatorUrl());
	setOptions = () => {};
	toJSON = () => ({});

	/**
	 * Throws the parser's own error when there is no locator. Its callers are async, so they
	 * reject rather than throw.
	 */
	#locate(input: LocatorInput): FakeContentLocation {
		const { locator, error } = this.#locatorFactory.parse(input, this.getDefaultLocatorUrl());
		if (!locator) {
			throw error;
		}
		return FakeContentLocation.fromLocator(this, locator);
	}
}
