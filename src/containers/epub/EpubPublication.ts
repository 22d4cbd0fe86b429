/*
 * Joins a package, the resources of its container and the Apple Books options into one
 * publication. Metadata is read in the constructor, while spine documents and media overlays are
 * created on demand and kept. A lookup by URL goes from the URL to a manifest item, possibly to
 * its fallback, and from there to a document in a map that building the spine fills first. Layout
 * and other preferences are read from the package on each call. After destroy no documents are
 * handed out any more.
 */
import { getOrCreate } from "../../core/collections/getOrCreate.ts";
import { MediaType } from "../../core/io/MediaType.ts";
import type { IResourceProvider } from "../../core/io/resource.ts";
import {
	type ContentDocumentFlowMode,
	type ContentDocumentLayout,
	type PageProgressionDirection,
	type PublicationOrientation,
	PublicationType,
	type SyntheticSpreadBehavior,
} from "../../core/publication/enumerations.ts";
import type { IPublication } from "../../core/publication/IPublication.ts";
import type { URL } from "../../core/url/URL.ts";
import { URLUtils } from "../../core/url/URLUtils.ts";
import {
	type EpubAppleBooksDisplayOptions,
	type EpubAppleBooksOptions,
	EpubAppleBooksOptionsPlatformType,
} from "./EpubAppleBooksOptions.ts";
import { EpubContentDocument } from "./EpubContentDocument.ts";
import {
	type EpubNavigationDocument,
	fetchNavigationDocument,
	fetchNcxDocument,
} from "./EpubNavigationDocument.ts";
import type { EpubOpfPackage } from "./EpubOpfPackage.ts";
import { EpubPublicationMetadata } from "./EpubPublicationMetadata.ts";
import { EpubResourceProvider } from "./EpubResourceProvider.ts";
import { fetchXmlDocument } from "./fetchXmlDocument.ts";
import { type IEpubMediaOverlayResult, parseMediaOverlay } from "./mediaOverlayDocument.ts";
import {
	readDefaultLayout,
	readFlowMode,
	readOrientation,
	readProgressionDirection,
	readSpreadBehavior,
} from "./renditionProperties.ts";

/**
 * The types accepted when the manifest looks for an item. An item of another type is replaced by a
 * fallback of one of these types, but comes back itself if it has none.
 */
const contentDocumentTypes: readonly string[] = [
	MediaType.APPLICATION_XHTML,
	MediaType.IMAGE_SVG,
	MediaType.TEXT_HTML,
	MediaType.APPLICATION_HTML,
];

/** What a container says in formats of other makers. For embedders. */
export class EpubFormatExtensions {
	readonly #appleBooksOptions: EpubAppleBooksOptions | null;

	constructor(appleBooksOptions: EpubAppleBooksOptions | null) {
		this.#appleBooksOptions = appleBooksOptions;
	}

	getAppleBooksOptions(): EpubAppleBooksOptions | null {
		return this.#appleBooksOptions;
	}
}

/** One publication of an EPUB container. */
export class EpubPublication implements IPublication {
	readonly #hashSignature: string;
	readonly #package: EpubOpfPackage;
	readonly #provider: EpubResourceProvider;
	readonly #extensions: EpubFormatExtensions;
	readonly #displayOptions: EpubAppleBooksDisplayOptions | null;
	readonly #metadata: EpubPublicationMetadata;
	/**
	 * Null until documents are first asked for, and again after destroy.
	 */
	#spine: EpubContentDocument[] | null = null;
	/** By their manifest items; of several documents of one item, the first. */
	readonly #documentsByItem = new Map<Element, EpubContentDocument>();
	/**
	 * Keyed by the full address, so URLs that differ only in their fragment are loaded separately.
	 */
	readonly #mediaOverlays = new Map<string, Promise<IEpubMediaOverlayResult>>();
	#destroyed = false;

	/** Throws when the package lacks its metadata or manifest. */
	constructor(
		container: IResourceProvider,
		hashSignature: string,
		opfPackage: EpubOpfPackage,
		appleBooksOptions: EpubAppleBooksOptions | null,
	) {
		this.#hashSignature = hashSignature;
		this.#package = opfPackage;
		// Parses the metadata now, so a package without it fails here. The spine is left for
		// later, and a missing one shows only when it is first needed.
		this.#metadata = new EpubPublicationMetadata(opfPackage.getMetadata());
		this.#provider = new EpubResourceProvider(container, opfPackage.getManifest());
		this.#extensions = new EpubFormatExtensions(appleBooksOptions);
		this.#displayOptions =
			appleBooksOptions?.getOptionsForPlatform(EpubAppleBooksOptionsPlatformType.ALL) ?? null;
	}

	getType(): PublicationType {
		return PublicationType.EPUB;
	}

	getMediaType(): string {
		return MediaType.APPLICATION_EPUB_ZIP;
	}

	getHashSignature(): string {
		return this.#hashSignature;
	}

	getMetadata(): EpubPublicationMetadata {
		return this.#metadata;
	}

	getEpubResourceProvider(): EpubResourceProvider {
		return this.#provider;
	}

	/** For embedders. */
	getFormatExtensions(): EpubFormatExtensions {
		return this.#extensions;
	}

	/** CFIs are resolved against this document first. */
	getOpfDocument(): Document {
		return this.#package.getOpfDocument();
	}

	getOpfDocumentUrl(): URL {
		return this.#package.getUrl();
	}

	getSpine(): EpubContentDocument[] {
		// Checked before the spine is built, or a call after destroy would create the documents
		// again.
		if (this.#destroyed) {
			return [];
		}
		this.#spine ??= this.#createSpine();
		// A copy, so that callers who sort or cut the array don't change the kept spine.
		return [...this.#spine];
	}

	/** Null when the publication has no document there. Fragment and query of the URL play no part. */
	getContentDocumentByUrl(url: URL | string): EpubContentDocument | null {
		const resolved = this.#provider.resolveUrl(url);
		const item = resolved && this.#package.getManifest().getItemByUrl(resolved, contentDocumentTypes);
		if (!item || this.#destroyed) {
			return null;
		}
		// The spine has to come first: its documents enter the map with their place in the reading
		// order, and an item found there must not get a second document without one.
		this.#spine ??= this.#createSpine();
		// An item of the spine is found here whatever its media type; the check below only limits
		// which other items get a document.
		let document = this.#documentsByItem.get(item.element) ?? null;
		// The manifest lists pictures and styles as well, which nobody can open as a document.
		if (!document && contentDocumentTypes.includes(item.mediaType)) {
			// No itemref and the position -1 mark a document outside the spine, such as one
			// reached by a link. It is kept in the map, so the next call returns the same object.
			document = new EpubContentDocument(this, this.#package, item, null, -1);
			this.#documentsByItem.set(item.element, document);
		}
		return document;
	}

	getCoverImageResourceUrl(): URL | null {
		const manifest = this.#package.getManifest();
		const cover = this.#package.getMetadata().getValue(null, "cover") ?? "";
		// Some books name the file there, and not its id.
		const url = cover ? URLUtils.resolveOrNull(cover, this.#package.getUrl()) : null;
		// The item marked as cover image in the manifest wins, then one whose id the "cover"
		// metadata gives, then one at that address relative to the package. With a package at
		// /OEBPS/book.opf, "cover.jpg" is tried as an id first and then as /OEBPS/cover.jpg.
		const item =
			manifest.getCoverItem() ?? manifest.getItemById(cover) ?? (url && manifest.getItemByUrl(url));
		return item?.getContentUrl() ?? null;
	}

	getDefaultLayout(): ContentDocumentLayout {
		return readDefaultLayout(this.#package.getMetadata(), this.#displayOptions);
	}

	getPreferredFlowMode(): ContentDocumentFlowMode {
		return readFlowMode(this.#package.getMetadata());
	}

	getPreferredOrientation(): PublicationOrientation {
		return readOrientation(this.#package.getMetadata(), this.#displayOptions);
	}

	getPreferredSyntheticSpreadBehavior(): SyntheticSpreadBehavior {
		return readSpreadBehavior(this.#package.getMetadata());
	}

	getPageProgressionDirection(): PageProgressionDirection {
		return readProgressionDirection(this.#package.getSpine());
	}

	/** Parses the document anew on every call. */
	fetchNavigationDocument(): Promise<EpubNavigationDocument> {
		return fetchNavigationDocument(this.#provider, this.#package);
	}

	/** That of EPUB 2, which many books of today have as well. Null without one that can be read. */
	fetchNcxDocument(): Promise<EpubNavigationDocument | null> {
		return fetchNcxDocument(this.#provider, this.#package);
	}

	/** The same promise on every call, until it fails. */
	fetchMediaOverlay(url: URL): Promise<IEpubMediaOverlayResult> {
		const key = url.href;
		return getOrCreate(this.#mediaOverlays, key, () =>
			this.#loadMediaOverlay(url).catch((error) => {
				// Without this a failed promise would stay in the map and every later call would
				// fail with it. Callers already waiting on the promise still get the error, as it
				// is thrown on.
				this.#mediaOverlays.delete(key);
				throw error;
			}),
		);
	}

	/** The container lives on. */
	destroy(): void {
		// The flag keeps getSpine and getContentDocumentByUrl from refilling what is emptied
		// below. Metadata, manifest and resource provider can still be reached.
		this.#destroyed = true;
		this.#spine = null;
		this.#documentsByItem.clear();
	}

	isDestroyed(): boolean {
		return this.#destroyed;
	}

	/**
	 * Builds the spine if that hasn't happened yet; after destroy the spine is an empty list.
	 */
	toJSON() {
		return {
			coverImageUrl: this.getCoverImageResourceUrl()?.href ?? null,
			defaultLayout: this.getDefaultLayout(),
			hashSignature: this.#hashSignature,
			metadata: this.#metadata.toJSON(),
			pageProgressionDirection: this.getPageProgressionDirection(),
			preferredFlowMode: this.getPreferredFlowMode(),
			preferredOrientation: this.getPreferredOrientation(),
			preferredSyntheticSpreadBehavior: this.getPreferredSyntheticSpreadBehavior(),
			spine: this.getSpine().map((document) => document.toJSON()),
			type: PublicationType.EPUB,
		};
	}

	#createSpine(): EpubContentDocument[] {
		const documents: EpubContentDocument[] = [];
		for (const itemRef of this.#package.getSpine().itemRefs) {
			// A picture without a suitable fallback comes back as it is and still gets a document.
			// Null means that the manifest has no item with this id.
			const item = this.#package.getManifest().getItemById(itemRef.idref, contentDocumentTypes);
			if (!item) {
				continue;
			}
			// The position is the number of documents so far, not that of the itemref. If the
			// second of three references is unknown, the others get 0 and 1, matching their
			// indexes in getSpine.
			const document = new EpubContentDocument(this, this.#package, item, itemRef, documents.length);
			documents.push(document);
			// An item listed twice has two documents in the spine, but a lookup by URL leads to
			// the first.
			if (!this.#documentsByItem.has(item.element)) {
				this.#documentsByItem.set(item.element, document);
			}
		}
		return documents;
	}

	async #loadMediaOverlay(url: URL): Promise<IEpubMediaOverlayResult> {
		const accept = [MediaType.APPLICATION_SMIL];
		// This metadata comes with the fetched file and is passed on beside the parsed overlay; it
		// isn't the publication's.
		const { document, metadata } = await fetchXmlDocument(this.#provider, url, { accept });
		return { mediaOverlay: await parseMediaOverlay(document, url.pathname), metadata };
	}
}
