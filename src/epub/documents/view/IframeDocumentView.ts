import { InternalError } from "../../../core/errors/InternalError.ts";
import { LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import { BrowserDetector } from "../../../core/platform/BrowserDetector.ts";
import { createObjectUrl, revokeObjectUrl } from "../../../core/platform/objectUrls.ts";
import type { IContentLocation } from "../../../engine/contracts/content.ts";
import { BackgroundWork } from "../../../engine/support/BackgroundWork.ts";
import type { FocusOptions, TopOffsets } from "../../../engine/view/renderableTypes.ts";
import type { NavigationContentRanges } from "../../../engine/view/rendererTypes.ts";
import { VisibleContentRect } from "../../../engine/view/VisibleContentRects.ts";
import type {
	DomPosition,
	IEpubContentLocation,
	IEpubLocatorContext,
	IMediaOverlayHighlighter,
} from "../../contracts.ts";
import {
	contentRootOf,
	type DomPoint,
	documentStart,
	domPositionFromPoint,
	getDocumentEnd,
	resolveDomPosition,
} from "../dom/domPositions.ts";
import { toSourcePosition } from "../dom/positionMapping.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../EpubFormatAdapterError.ts";
import { prepareAtomGroups } from "../geometry/contentAtomIndexes.ts";
import {
	findRangesByTopOffsets,
	type PositionRange,
	type PositionRanges,
} from "../geometry/contentRanges.ts";
import { focusNearPoint, focusWithoutScrolling } from "../geometry/focusTarget.ts";
import { dropStrayRect, getCaretRect, getRangeRects } from "../geometry/overlayRects.ts";
import { findPointAtHeight } from "../geometry/pointAtHeight.ts";
import {
	collectVisibleContentItems,
	getItemNodeData,
	type VisibleContentItem,
} from "../geometry/visibleContentItems.ts";
import type { IProcessedDocument } from "../preparation/IProcessedDocument.ts";

/** A written document: its bytes, or a URL that holds them itself. */
export type DocumentFile = Blob | `data:${string}`;

/**
 * What a page shows in its iframe. Positions that it takes belong to the prepared document in the iframe, content
 * locations that it gives to the one of the publication.
 */
export abstract class IframeDocumentView {
	protected readonly processedDocument: IProcessedDocument;
	protected readonly locatorContext: IEpubLocatorContext;
	/** Written once: the markup itself isn't kept, since a long chapter is in memory often enough. */
	#file: DocumentFile | null = null;
	#objectUrl: string | null = null;

	constructor(processedDocument: IProcessedDocument, locatorContext: IEpubLocatorContext) {
		this.processedDocument = processedDocument;
		this.locatorContext = locatorContext;
	}

	abstract configureIframe(iframe: HTMLIFrameElement): void;
	/** Fails with an aborted error when the iframe is taken down before its document is ready. */
	abstract onIframeLoaded(iframe: HTMLIFrameElement): Promise<void>;
	abstract onIframeShown(iframe: HTMLIFrameElement): void;
	/** For documents that are shown while their pictures are on the way. Never fails. */
	waitForPictures?(): Promise<void>;
	/** A view without it can't be hidden: its iframe is loaded anew instead. */
	onIframeHidden?(iframe: HTMLIFrameElement): void;
	abstract onIframeRemoved(iframe: HTMLIFrameElement): void;
	/**
	 * The iframe went to another document by itself: whatever now speaks from it is not the publication's. True when the
	 * view's own document is to be loaded again.
	 */
	onIframeNavigated?(iframe: HTMLIFrameElement): boolean;
	abstract getMediaOverlayHighlighter(): IMediaOverlayHighlighter | null;
	/** Null until the document said what it stands on. */
	abstract getBackgroundColor(): string | null;

	/** Whether the iframe grows with its document instead of being one page high. */
	isAsHighAsContent(): boolean {
		return false;
	}

	destroy(): void {
		this.releaseDocumentUrl();
		this.processedDocument.destroy();
	}

	getProcessedDocument(): IProcessedDocument {
		return this.processedDocument;
	}

	wasShown(): boolean {
		return this.#file !== null;
	}

	/** Good until it is released. */
	getDocumentUrl(): string {
		this.#file ??= this.createFile(
			this.processedDocument.serializeDocument(),
			// HTML in a sandboxed frame is else taken for Latin text.
			`${this.processedDocument.getMediaType()};charset=utf-8`,
		);
		if (typeof this.#file === "string") {
			return this.#file;
		}
		this.#objectUrl ??= createObjectUrl(this.#file);
		return this.#objectUrl;
	}

	/** A novel has hundreds of pages, and only those around the reader are in frames. */
	releaseDocumentUrl(): void {
		if (this.#objectUrl !== null) {
			revokeObjectUrl(this.#objectUrl);
			this.#objectUrl = null;
		}
	}

	protected createFile(markup: string, contentType: string): DocumentFile {
		return new Blob([markup], { type: contentType });
	}

	/** Takes positions in the source document. */
	createContentLocation(start: DomPosition, end: DomPosition | null): IEpubContentLocation {
		return this.locatorContext.createContentLocation(start, end, this.processedDocument);
	}

	createEntireLocation(): IEpubContentLocation {
		const end = getDocumentEnd(this.processedDocument.getSourceDocument());
		return this.createContentLocation(documentStart, end);
	}

	async fetchContentLocationByTopOffset(
		iframe: HTMLIFrameElement,
		y: number,
		chooseLocationAfterElement: boolean,
		findShallowestContentLocation: boolean,
	): Promise<IContentLocation | null> {
		const body = getBody(iframe);
		if (!body) {
			return null;
		}
		const position = this.#toSourcePosition(
			findPointAtHeight(body, y, chooseLocationAfterElement, findShallowestContentLocation),
		);
		return position
			? this.createContentLocation(position, null)
			: this.processedDocument.getReaderDocument().getContentLocation();
	}

	async fetchContentRangeByTopOffsets(
		iframe: HTMLIFrameElement,
		top: number,
		bottom: number,
	): Promise<IContentLocation | null> {
		const body = await measureBody(iframe);
		if (!body) {
			return null;
		}
		const startPosition = this.#toSourcePosition(findPointAtHeight(body, top, false, true));
		const endPosition = this.#toSourcePosition(findPointAtHeight(body, bottom, true, true));
		return startPosition && endPosition ? this.createContentLocation(startPosition, endPosition) : null;
	}

	async fetchContentRangesByTopOffsets(
		iframe: HTMLIFrameElement,
		offsets: TopOffsets,
	): Promise<NavigationContentRanges> {
		await prepareAtomGroups(getRenderedBody(iframe));
		const body = getBody(iframe);
		if (!body) {
			throw new EpubFormatAdapterError(LumestraErrorType.ABORTED);
		}
		const ranges = findRangesByTopOffsets(
			{
				body,
				sourceDocument: this.processedDocument.getSourceDocument(),
				records: this.processedDocument.getDomMutationRecords(),
			},
			offsets,
		);
		return this.createRangeLocations(ranges);
	}

	protected createRangeLocations(ranges: PositionRanges): NavigationContentRanges {
		const toLocation = (range: PositionRange | null) => range && this.createContentLocation(...range);
		return {
			previous: toLocation(ranges.previous),
			visible: toLocation(ranges.visible),
			next: toLocation(ranges.next),
		};
	}

	/** In the coordinates of the iframe's window. */
	async fetchOverlayRects(
		iframe: HTMLIFrameElement,
		start: DomPosition,
		end: DomPosition | null,
	): Promise<readonly DOMRectReadOnly[]> {
		const body = getBody(iframe);
		if (!body) {
			return [];
		}
		const startPoint = resolveDomPosition(start, body);
		if (!end) {
			return [getCaretRect(startPoint, body)];
		}
		const rects = getRangeRects(startPoint, resolveDomPosition(end, body), body);
		return BrowserDetector.isIosDevice() ? dropStrayRect(rects) : rects;
	}

	/** In the coordinates of the iframe's window. */
	async fetchVisibleContentRects(
		iframe: HTMLIFrameElement,
		start: DomPosition,
		end: DomPosition | null,
		options: { includeNodeData?: boolean | undefined } = {},
	): Promise<readonly VisibleContentRect[]> {
		const body = getBody(iframe);
		if (!body) {
			throw new InternalError("fetchContentRects failed: Document not rendered.");
		}
		const work = new BackgroundWork();
		const items = await work.run(
			collectVisibleContentItems(
				resolveDomPosition(start, body),
				resolveDomPosition(end ?? start, body),
				body,
			),
		);
		const rects: VisibleContentRect[] = [];
		for (const item of items) {
			const rect = this.#toVisibleContentRect(item, options.includeNodeData ?? false);
			if (rect) {
				rects.push(rect);
			}
			await work.rest();
		}
		return rects;
	}

	async focusOnPosition(
		iframe: HTMLIFrameElement,
		position: DomPosition,
		options: FocusOptions,
	): Promise<void> {
		const body = getRenderedBody(iframe);
		if (options.focusOnPageContainer) {
			focusWithoutScrolling(iframe);
		}
		focusNearPoint(resolveDomPosition(position, body), body, options);
	}

	#toSourcePosition(point: DomPoint): DomPosition | null {
		return toSourcePosition(point, this.processedDocument.getDomMutationRecords());
	}

	#toVisibleContentRect(item: VisibleContentItem, includeNodeData: boolean): VisibleContentRect | null {
		const start = domPositionFromPoint(item.start.node, item.start.offset);
		const end = domPositionFromPoint(item.end.node, item.end.offset);
		if (!start || !end) {
			Logger.logError(new InternalError("Failed to create EpubContentLocation from content rect"));
			return null;
		}
		return new VisibleContentRect(
			item.rect,
			() => this.locatorContext.createContentLocationFromPreparedDom(start, end, this.processedDocument),
			includeNodeData ? (getItemNodeData(item) ?? undefined) : undefined,
			item.type,
		);
	}
}

function getBody(iframe: HTMLIFrameElement): Element | null {
	return iframe.contentDocument && contentRootOf(iframe.contentDocument);
}

/** Null when the document is no longer shown by then. */
async function measureBody(iframe: HTMLIFrameElement): Promise<Element | null> {
	const body = getBody(iframe);
	if (body) {
		await prepareAtomGroups(body);
	}
	return getBody(iframe);
}

function getRenderedBody(iframe: HTMLIFrameElement): Element {
	const body = getBody(iframe);
	if (!body) {
		throw new EpubFormatAdapterError(EpubFormatAdapterErrorType.DOCUMENT_NOT_RENDERED);
	}
	return body;
}
