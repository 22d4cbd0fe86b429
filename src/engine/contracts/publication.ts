import type { Locator } from "../../core/locators/Locator.ts";
import type { LocatorFactory } from "../../core/locators/LocatorFactory.ts";
import type { IContentDocument, IPublication } from "../../core/publication/IPublication.ts";
import type { SyncMediaFormat } from "../../core/readingsystem/syncMediaEnumerations.ts";
import type { ContentPositionTimelineUnit } from "../../core/readingsystem/viewEnumerations.ts";
import type { ReadingSystemEngine } from "../ReadingSystemEngine.ts";
import type {
	IRenderableDocumentContext,
	IRenderableDocumentPage,
	IRenderableDocumentPageIterator,
} from "../view/renderableTypes.ts";
import type {
	ContentBlockDataOptions,
	IContentBlockTree,
	IContentLocation,
	IUnresolvedContentLocation,
} from "./content.ts";
import type { IContentPositionTimeline, ISyncMediaTimeline, TimelineProgressCallback } from "./timelines.ts";

/** What a publication format offers the engine. */
export interface IFormatAdapter {
	isPublicationSupported(publication: IPublication, engine: ReadingSystemEngine): boolean;
	createReaderPublication(
		publication: IPublication,
		engine: ReadingSystemEngine,
		options: object | null | undefined,
	): Promise<IReaderPublication>;
}

/** What a host may give as a position: a locator, its text, or its JSON form. */
export type LocatorInput = Locator | string | object;

export interface IPublicationStorageState {
	/** JSON text of the items. */
	localStorage?: string | undefined;
}

/** What scripts of a publication keep between readings. */
export interface IPublicationStorage {
	getStorageSizeLimit(): number;
	getStorageState(): IPublicationStorageState;
	/** For embedders. */
	setStorageSizeLimit(limit: number): void;
	/** For embedders. */
	setStorageState(state: IPublicationStorageState): void;
}

export interface IPublicationNavigation {
	getNavigationCollections(): readonly unknown[];
	toJSON(): unknown;
}

/** A publication loaded into the engine. */
export interface IReaderPublication {
	createContentPositionTimeline(
		readerDocuments: readonly IReaderDocument[],
		options?: { name?: string; unit?: ContentPositionTimelineUnit } & Record<string, unknown>,
		onProgress?: TimelineProgressCallback,
	): Promise<IContentPositionTimeline>;
	createTtsSyncMediaTimeline(
		readerDocuments: readonly IReaderDocument[],
		options?: object,
		onProgress?: TimelineProgressCallback,
	): Promise<ISyncMediaTimeline>;
	destroy(): void;
	fetchContentLocation(locator: LocatorInput): Promise<IContentLocation>;
	/** Width divided by height; null when the publication has no preference. */
	fetchPreferredPageAspectRatio(): Promise<number | null>;
	fetchPublicationNavigation(): Promise<IPublicationNavigation>;
	fetchUnresolvedContentLocation(locator: LocatorInput): Promise<IUnresolvedContentLocation>;
	getAvailableContentPositionTimelineUnits(): ContentPositionTimelineUnit[];
	getAvailableSyncMediaFormats(): SyncMediaFormat[];
	getDefaultLocatorUrl(): string;
	getLocatorFactory(): LocatorFactory;
	getOptions(): object;
	getReaderPublicationStorage(): IPublicationStorage;
	getReadingSystemEngine(): ReadingSystemEngine;
	getSourcePublication(): IPublication;
	/** A new list on every call. */
	getSpine(): IReaderDocument[];
	isDestroyed(): boolean;
	/** For embedders. */
	isLocatorSourceUrlInPublication(locator: Locator): boolean;
	setOptions(options: object): void;
	toJSON(): unknown;
}

export interface ViewportDimensions {
	width: number;
	height: number;
}

/** One document of a reader publication: rendered whole, or cut into pages. */
export interface IReaderDocument {
	createRenderableDocument(context: IRenderableDocumentContext): Promise<IRenderableDocumentPage>;
	/** Throws at once for documents that can't be cut. */
	createRenderableDocumentPageIterator(
		context: IRenderableDocumentContext,
	): Promise<IRenderableDocumentPageIterator>;
	fetchContentBlockTree(): Promise<IContentBlockTree>;
	/** For embedders. */
	fetchContentBlocks(options?: ContentBlockDataOptions): Promise<unknown>;
	fetchContentLocationForEntireDocument(): Promise<IContentLocation>;
	/** In CSS pixels. */
	fetchEstimatedHeight(context: IRenderableDocumentContext): Promise<number>;
	fetchEstimatedNumberOfPages(context: IRenderableDocumentContext): Promise<number>;
	/** For embedders. */
	fetchLocatorForContentBlockData(blockData: object, startOffset?: number, length?: number): Promise<Locator>;
	fetchViewportDimensions(): Promise<ViewportDimensions | null>;
	getAvailableSyncMediaFormats(): SyncMediaFormat[];
	/** The start of the document. */
	getContentLocation(): IContentLocation;
	/** Position in the reader publication's spine, -1 outside it. */
	getIndexInSpine(): number;
	getLocator(): Locator;
	getReaderPublication(): IReaderPublication;
	getSourceContentDocument(): IContentDocument;
	isReflowable(): boolean;
	isRenderable(): boolean;
	toJSON(): unknown;
}
