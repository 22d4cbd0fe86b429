import type { EpubContentDocument } from "../containers/epub/EpubContentDocument.ts";
import type { EpubPublication } from "../containers/epub/EpubPublication.ts";
import type { ResourceCacheHost } from "../core/cache/ResourceCacheHost.ts";
import type { IResourceProvider } from "../core/io/resource.ts";
import type { Locator } from "../core/locators/Locator.ts";
import type { LocatorFactory } from "../core/locators/LocatorFactory.ts";
import type { URL } from "../core/url/URL.ts";
import type { XhtmlParser } from "../core/xml/XhtmlParser.ts";
import type { IContentLocation } from "../engine/contracts/content.ts";
import type { IReaderDocument, IReaderPublication } from "../engine/contracts/publication.ts";
import type { ClipboardOptions } from "../engine/input/copiedText.ts";

/** Whether documents may load resources that are not part of the publication. */
export const EpubRemoteResourcePolicyType = {
	DENY_ALL: "DENY_ALL",
	/** Only what the policy's directives name. */
	WHITELIST: "WHITELIST",
	ALLOW_ALL: "ALLOW_ALL",
} as const;
export type EpubRemoteResourcePolicyType =
	(typeof EpubRemoteResourcePolicyType)[keyof typeof EpubRemoteResourcePolicyType];

/** How the number of pages is guessed before they are cut. */
export const EpubPageCountEstimationAlgorithmType = {
	FILE_SIZE: "FILE_SIZE",
	CHARACTERS: "CHARACTERS",
} as const;
export type EpubPageCountEstimationAlgorithmType =
	(typeof EpubPageCountEstimationAlgorithmType)[keyof typeof EpubPageCountEstimationAlgorithmType];

export interface ICspDirective {
	/** The name that content security policies use, such as "frame-src". */
	directive: string;
	sources: string[];
}

export interface IRemoteResourcePolicy {
	policyType: EpubRemoteResourcePolicyType;
	whitelistDirectives: ICspDirective[];
}

export interface IElementWhitelistOptions {
	attributeNames: string[];
	tagNames: string[];
}

export interface IMediaOverlayOptions {
	activeElementAncestorClass: string | null;
	fallbackActiveElementClass: string;
	fallbackPlaybackActiveClass: string;
}

export interface ITextSplitOptions {
	enableTextSplit: boolean;
	/** In UTF-16 code units. */
	maxTextNodeLength: number;
}

export interface IEpubReaderPublicationOptions {
	/** Further source URLs whose locators belong to the publication. */
	additionalLocatorUrls: string[];
	preventDragAndDropActions: boolean;
	allowDocumentScripting: boolean;
	clipboardOptions: ClipboardOptions;
	/** Texts of CSS for every document. */
	customPublicationCss: { injectionPointEnd: unknown[]; injectionPointStart: unknown[] };
	/** Read once, when the publication is loaded. */
	defaultLocatorUrl: string;
	/** What documents may hold beside the usual elements and attributes. */
	elementWhitelistOptions: IElementWhitelistOptions;
	enableMediaStreaming: boolean;
	fixedLayoutStyleOptions: { allowFontSetCustomization: boolean; allowPaletteCustomization: boolean };
	includeContentLocationInPointerMoveEvents: boolean;
	mediaOverlayOptions: IMediaOverlayOptions;
	pageCountEstimationAlgorithm: { type: EpubPageCountEstimationAlgorithmType; options?: object | undefined };
	preventDefaultContextMenuOnMediaElements: boolean;
	preventDefaultContextMenu: boolean;
	reflowOptions: { plugins: object; removeTopMarginsOnFragmentedElements: boolean };
	remoteResourcesScriptedDocumentsOptions: IRemoteResourcePolicy;
	remoteResourcesNonScriptedDocumentsOptions: IRemoteResourcePolicy;
	textSplitOptions: ITextSplitOptions;
}

/**
 * A point in a document: child indexes that lead from the content root to a node, then an index among its
 * children or, in a text, an offset in UTF-16 code units.
 */
export interface DomPosition {
	readonly path: readonly number[];
	readonly offset: number;
}

/** A change that made a shown document differ from the one in the publication. */
export interface DomMutationRecord {
	readonly type: DomMutationType;
	/** Of the changed node's parent; for the ends of a page, of the container that was cut. */
	readonly path: readonly number[];
	readonly containerType: 1 | 3;
	readonly offset: number;
	/** For `TEXT_SPLIT`. */
	readonly pieceLengths?: readonly number[] | undefined;
	/** For the `REMOVE` of a text that now stands at the start of the next one: its length. */
	readonly mergedLength?: number | undefined;
	/** For `WRAP`: how many siblings stand in the new element. */
	readonly wrappedNodes?: number | undefined;
}

export const DomMutationType = {
	INSERT: 1,
	REMOVE: 2,
	REPLACE: 3,
	PAGE_END: 4,
	PAGE_START: 5,
	TEXT_SPLIT: 6,
	WRAP: 7,
} as const;
export type DomMutationType = (typeof DomMutationType)[keyof typeof DomMutationType];

/** Both are positions in the document as the publication has it. */
export interface EpubContentLocationPositions {
	readonly start: DomPosition;
	/** Absent for a point. */
	readonly end?: DomPosition | undefined;
	/** At a page break the location belongs to the page before. */
	readonly sideBiasBefore: boolean;
}

export interface IEpubContentLocation extends IContentLocation {
	getPositions(): EpubContentLocationPositions;
}

/** A document as the publication has it. */
export interface ISourceDocument {
	getReaderDocument(): IEpubReaderDocument;
	/** Shared with others: never change it. */
	getSourceDocument(): Document;
}

/** A document that was made from one of the publication, with the changes that lie between them. */
export interface IPreparedDocument extends ISourceDocument {
	getDomMutationRecords(): readonly DomMutationRecord[];
}

/** Makes the locators and content locations of one publication. */
export interface IEpubLocatorContext {
	getLocatorFactory(): LocatorFactory;
	createPositionLocator(contentDocument: EpubContentDocument, node: Node, offset: number): Locator;
	createDomRangeLocator(contentDocument: EpubContentDocument, range: Range): Locator;
	createElementLocator(contentDocument: EpubContentDocument, element: Element): Locator;
	createDocumentStartLocator(contentDocument: EpubContentDocument): Locator;
	createElementIdLocator(contentDocument: EpubContentDocument, id: string): Locator;
	createLocatorForUrl(url: URL): Locator | null;

	/** Takes positions in the source document. */
	createContentLocation(
		start: DomPosition,
		end: DomPosition | null,
		document: ISourceDocument,
	): IEpubContentLocation;
	/** Takes positions in the prepared document, and maps them back. */
	createContentLocationFromPreparedDom(
		start: DomPosition,
		end: DomPosition | null,
		document: IPreparedDocument,
	): IEpubContentLocation;
	isEpubContentLocation(location: unknown): location is IEpubContentLocation;
	/** Throws for a document that the location does not touch. */
	getPositionsInReaderDocument(
		location: IEpubContentLocation,
		readerDocument: IReaderDocument,
		sourceDocument: Document,
	): EpubContentLocationPositions;
}

/** Parses each content document once for all who need it; don't change what it gives. */
export interface IContentDocumentCache {
	/** With `hold` the parse stays until it is released. */
	fetchXhtmlDocument(contentDocument: EpubContentDocument, hold: boolean): Promise<XhtmlParser>;
	fetchXmlDocument(contentDocument: EpubContentDocument, hold: boolean): Promise<Document>;
	releaseXhtmlDocument(contentDocument: EpubContentDocument): void;
	releaseXmlDocument(contentDocument: EpubContentDocument): void;
}

/** What the documents of one publication share. */
export interface IPublicationResources {
	getContentDocumentCache(): IContentDocumentCache;
	/** Refuses broken fonts. */
	getResourceProvider(): IResourceProvider;
	getResourceCacheHost(): ResourceCacheHost;
	/** Under which the stylesheet worker asks for resources of the publication. */
	getWorkerChannelId(): Promise<number>;
}

export interface IEpubReaderDocument extends IReaderDocument {
	/** The document as the publication has it, for reading only. */
	fetchDomDocument(): Promise<Document>;
	getReaderPublication(): IEpubReaderPublication;
	getSourceContentDocument(): EpubContentDocument;
}

export interface IEpubReaderPublication extends IReaderPublication {
	getOptions(): IEpubReaderPublicationOptions;
	/** Also for documents outside the spine. */
	getReaderDocument(contentDocument: EpubContentDocument, indexInSpine?: number): IEpubReaderDocument;
	getSourcePublication(): EpubPublication;
}

/** The text that a media overlay reads aloud. */
export interface MediaOverlayTextTarget {
	/** The source document, where it could be loaded. */
	readonly document: Document | null;
	readonly readerDocumentIndexInSpine: number;
	readonly moContainerPath: readonly number[];
	readonly moNodeIndex: number;
	readonly segmentIndex: number;
	/** "#" and the element's id; other texts name the whole document. */
	readonly selector: string | null;
}

/** Marks in a shown document what a media overlay reads. */
export interface IMediaOverlayHighlighter {
	setActiveSegment(target: MediaOverlayTextTarget | null): void;
	setPaused(paused: boolean): void;
}
