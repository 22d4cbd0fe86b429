import type { ResourceCacheClient } from "../../../core/cache/ResourceCacheClient.ts";
import type { URL } from "../../../core/url/URL.ts";
import type { MediaSourceFactory } from "../../../engine/syncmedia/streaming/MediaSourceFactory.ts";
import type { Dimensions, IRenderableDocumentContext } from "../../../engine/view/renderableTypes.ts";
import type { IPreparedDocument, IPublicationResources } from "../../contracts.ts";
import type { DomMutationRecorder } from "../dom/DomMutationRecorder.ts";
import type { StyledView } from "../stylesheets/stylesheetPasses.ts";
import type { IDocumentProcessor } from "./ContentDocumentTransformer.ts";
import type { MediaElementEntry } from "./processors/MediaSourceProcessor.ts";
import type { SerializedDomNode } from "./scripts/serializedDomNodes.ts";

/**
 * A content document made ready for one showing. After the build its stylesheets are processed while processors
 * of the view finish the markup; then the stylesheets are inserted and the document is written into a frame.
 */
export interface IProcessedDocument extends IPreparedDocument {
	processStylesheets(view: StyledView): Promise<void>;
	transformDocument(processors: readonly IDocumentProcessor[]): Promise<DomMutationRecorder>;
	/** Once the stylesheets are processed. */
	insertStylesheets(allowRemote: boolean): void;
	/** Once the stylesheets are processed. */
	applyInlineStyles(): void;
	getStyleDefs(allowRemote: boolean): SerializedDomNode[];

	hasScripts(): boolean;
	fetchScripts(): Promise<SerializedDomNode[]>;
	/** Whether its frames can be filled only by scripts inside the document. */
	needsScriptingForIframes(): boolean;
	fetchChildIframeDocuments(): Promise<readonly IProcessedDocument[]>;
	/** Of the frame in the parent document; null for documents that are no children. */
	getIframeId(): string | null;
	setIframeId(id: string): void;

	/** Null once the document is destroyed. */
	getMediaSourceFactory(): MediaSourceFactory | null;
	getMediaElements(): readonly MediaElementEntry[];

	getRootElement(): Element;
	serializeDocument(): string;
	getMediaType(): string;
	/** The XML declaration, or the empty text. */
	getXmlHeader(): string;
	getContentUrl(): URL;

	getContext(): IRenderableDocumentContext;
	getPublicationResources(): IPublicationResources;
	getResourceCacheClient(): ResourceCacheClient;
	getViewportDimensions(): Dimensions | null;

	/** Null until it was asked for. For embedders. */
	getStylesheetProcessing(): Promise<void> | null;
	/** Null until the stylesheets are processed. */
	getTransitionStylesheet(): string | null;
	/** Null until the stylesheets are processed. */
	getBackgroundColor(): string | null;
	/** Empty until the stylesheets are processed. */
	getNegativeMarginSelectors(): readonly string[];

	/** Calling it twice is harmless. */
	destroy(): void;
}
