/*
 * Answers as a processed document for a single page that was cut out of a chapter. The page holds
 * its shell, body and mutation records, and asks the chapter for its URL, resources, styles and
 * header. Its content goes one way: shell and body are joined into a root when that is first
 * needed, and writing the markup gives the root up. Steps that belong to preparing a chapter are
 * refused with an error. Once the page is destroyed, some getters fall back on a default, while
 * those that need the chapter throw ABORTED.
 */
import type { ResourceCacheClient } from "../../../core/cache/ResourceCacheClient.ts";
import { findAll, getAttribute, insertNode, removeNode } from "../../../core/dom/documentMembers.ts";
import { LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import { MediaType } from "../../../core/io/MediaType.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import type { URL } from "../../../core/url/URL.ts";
import { XmlSerializer } from "../../../core/xml/XmlSerializer.ts";
import type { MediaSourceFactory } from "../../../engine/syncmedia/streaming/MediaSourceFactory.ts";
import type { Dimensions, IRenderableDocumentContext } from "../../../engine/view/renderableTypes.ts";
import type { DomMutationRecord, IEpubReaderDocument, IPublicationResources } from "../../contracts.ts";
import { iframeSourceAttribute } from "../../documents/behaviours/ChildIframeSourceBehaviour.ts";
import type { DomMutationRecorder } from "../../documents/dom/DomMutationRecorder.ts";
import {
	EpubFormatAdapterError,
	EpubFormatAdapterErrorType,
} from "../../documents/EpubFormatAdapterError.ts";
import { loadPostponedPhotos } from "../../documents/longChapters/postponedPhotos.ts";
import type { IProcessedDocument } from "../../documents/preparation/IProcessedDocument.ts";
import { needScriptingForIframes } from "../../documents/preparation/scripts/iframeScripting.ts";
import type { SerializedDomNode } from "../../documents/preparation/scripts/serializedDomNodes.ts";

interface PageFrameEntry {
	id: string | null;
	src: string;
}

/** One page as a small document of its own. What it doesn't hold itself it takes from its chapter. */
export class ReflowedHtmlProcessedDocument implements IProcessedDocument {
	readonly #context: IRenderableDocumentContext;
	readonly #readerDocument: IEpubReaderDocument;
	readonly #pageRecords: readonly DomMutationRecord[];
	readonly #frames: readonly PageFrameEntry[];
	/** Null once the page is destroyed. */
	#chapter: IProcessedDocument | null;
	/** Null once the page is written: its frame then has the only copy. */
	#content: { shell: Element; body: Node } | null;
	/**
	 * Built by getRootElement when first needed, and dropped again once it is written.
	 */
	#root: Element | null = null;
	/**
	 * Holds the promise and not its result, so calls made while the fetch is still running share
	 * it.
	 */
	#children: Promise<readonly IProcessedDocument[]> | null = null;

	/** The shell is the root with the head, which all pages share; the records lead from the chapter to the page. */
	constructor(
		chapter: IProcessedDocument,
		shell: Element,
		body: DocumentFragment,
		pageRecords: readonly DomMutationRecord[],
	) {
		this.#chapter = chapter;
		this.#context = chapter.getContext();
		this.#readerDocument = chapter.getReaderDocument();
		this.#content = { shell, body };
		this.#pageRecords = pageRecords;
		// The frames are noted now because the body is later moved into the root, which is gone
		// after writing. The list stays empty if the chapter needs no scripting for its frames.
		this.#frames = chapter.needsScriptingForIframes()
			? Array.from(body.querySelectorAll(`iframe[${iframeSourceAttribute}]`)).map((iframe) => ({
					id: getAttribute(iframe, "data-lumestra-iframe-id"),
					src: getAttribute(iframe, iframeSourceAttribute) ?? "",
				}))
			: [];
	}

	/**
	 * Rejects instead of throwing, so that the failure reaches callers where they await it.
	 */
	processStylesheets(): Promise<void> {
		return Promise.reject(createOperationError());
	}

	transformDocument(): Promise<DomMutationRecorder> {
		return Promise.reject(createOperationError());
	}

	insertStylesheets(): void {
		throw createOperationError();
	}

	applyInlineStyles(): void {
		throw createOperationError();
	}

	/** They take the place of the page's links to stylesheets. */
	getStyleDefs(allowRemote: boolean): SerializedDomNode[] {
		// This changes the root itself, so it has to happen before serializeDocument. After that
		// there is no root left and getRootElement throws.
		for (const link of findAll(this.getRootElement(), 'link[rel="stylesheet"]')) {
			removeNode(link);
		}
		return this.#getChapter().getStyleDefs(allowRemote);
	}

	hasScripts(): boolean {
		return false;
	}

	async fetchScripts(): Promise<SerializedDomNode[]> {
		return [];
	}

	needsScriptingForIframes(): boolean {
		// Works from the noted frames, so it can still be asked after the page is written, but not
		// after it is destroyed, since the URL and resources come from the chapter.
		return needScriptingForIframes(
			this.#frames.map(({ src }) => src),
			this.getContentUrl(),
			this.getPublicationResources().getResourceProvider(),
			this.#readerDocument.getReaderPublication().getOptions().remoteResourcesNonScriptedDocumentsOptions,
		);
	}

	fetchChildIframeDocuments(): Promise<readonly IProcessedDocument[]> {
		this.#children ??= this.#fetchChildren();
		return this.#children;
	}

	getIframeId(): null {
		return null;
	}

	setIframeId(): void {
		throw createOperationError();
	}

	getMediaSourceFactory(): MediaSourceFactory | null {
		return this.#chapter?.getMediaSourceFactory() ?? null;
	}

	getMediaElements(): readonly [] {
		return [];
	}

	/**
	 * Without a root and without content the page was written or destroyed, and the call fails
	 * with ABORTED.
	 */
	getRootElement(): Element {
		if (!this.#root) {
			if (!this.#content) {
				throw new EpubFormatAdapterError(LumestraErrorType.ABORTED);
			}
			const { shell, body } = this.#content;
			// The shell is cloned because all pages share it. The body belongs to this page alone,
			// so it is moved and not copied, and the content is then let go.
			this.#root = shell.cloneNode(true) as Element;
			insertNode(this.#root, body, null);
			this.#content = null;
		}
		return this.#root;
	}

	/** Can be done once. */
	serializeDocument(): string {
		// A destroyed page gives an empty string and no error.
		if (!this.#chapter) {
			return "";
		}
		// Has to come before the markup is made, since it works on the root that is written next.
		loadPostponedPhotos(this.getRootElement(), this);
		const markup = new XmlSerializer().serializeXml(this.getRootElement());
		// The content was already let go when the root was built, so a second call finds neither
		// and throws ABORTED.
		this.#root = null;
		return `${this.#chapter.getXmlHeader()}<!DOCTYPE html>\n${markup}`;
	}

	getMediaType(): string {
		return this.#chapter?.getMediaType() ?? MediaType.APPLICATION_XHTML;
	}

	getXmlHeader(): string {
		return this.#chapter?.getXmlHeader() ?? "";
	}

	getContentUrl(): URL {
		return this.#getChapter().getContentUrl();
	}

	getContext(): IRenderableDocumentContext {
		return this.#context;
	}

	getReaderDocument(): IEpubReaderDocument {
		return this.#readerDocument;
	}

	getSourceDocument(): Document {
		return this.#getChapter().getSourceDocument();
	}

	getDomMutationRecords(): readonly DomMutationRecord[] {
		// The order matters: the first records lead from the source to the chapter, and the page's
		// own go on from there.
		return [...this.#getChapter().getDomMutationRecords(), ...this.#pageRecords];
	}

	getPublicationResources(): IPublicationResources {
		return this.#getChapter().getPublicationResources();
	}

	getResourceCacheClient(): ResourceCacheClient {
		return this.#getChapter().getResourceCacheClient();
	}

	getViewportDimensions(): Dimensions | null {
		return this.#chapter?.getViewportDimensions() ?? null;
	}

	getStylesheetProcessing(): null {
		return null;
	}

	getTransitionStylesheet(): string | null {
		return this.#chapter?.getTransitionStylesheet() ?? null;
	}

	getBackgroundColor(): string | null {
		return this.#chapter?.getBackgroundColor() ?? null;
	}

	getNegativeMarginSelectors(): readonly string[] {
		return [];
	}

	destroy(): void {
		// Children that are still being fetched are destroyed as soon as they arrive, and a failed
		// fetch is just logged. If none were ever asked for, there is nothing to do.
		this.#children?.then((children) => {
			for (const child of children) {
				child.destroy();
			}
		}, logFailure);
		this.#children = null;
		// The chapter is let go but not destroyed, because its other pages still draw on it.
		this.#chapter = null;
		this.#content = null;
		this.#root = null;
	}

	async #fetchChildren(): Promise<readonly IProcessedDocument[]> {
		// A page without noted frames doesn't make the chapter fetch its children.
		if (this.#frames.length === 0) {
			return [];
		}
		const children = await this.#getChapter().fetchChildIframeDocuments();
		// The chapter gives the children of all its frames. If it has a, b and c, and this page
		// holds the frames a and c, then b is left out.
		return children.filter((child) => this.#frames.some(({ id }) => id === child.getIframeId()));
	}

	/**
	 * For what has no sensible default without a chapter: it throws ABORTED once the page is
	 * destroyed.
	 */
	#getChapter(): IProcessedDocument {
		if (!this.#chapter) {
			throw new EpubFormatAdapterError(LumestraErrorType.ABORTED);
		}
		return this.#chapter;
	}
}

function createOperationError(): EpubFormatAdapterError {
	return new EpubFormatAdapterError(
		EpubFormatAdapterErrorType.INVALID_PROCESSED_DOCUMENT_OPERATION,
		"not possible on ReflowedHtmlProcessedDocument",
	);
}
