/*
 * Turns the reader's questions about a scripted document, such as which position lies at a height
 * or which rectangles a range covers, into messages to its frame, and turns the answers into
 * locations and rectangles. A load builds a connection, waits until it has started and then makes
 * the frame visible. At most one connection is current, and reloading, navigation, removal and
 * destruction each end it. Questions keep the connection they began with, so the parts of one
 * answer don't come from two documents. Positions refer to the prepared DOM and are mapped back to
 * the source document before they become locations.
 */
import { getAttribute, setAttribute } from "../../../core/dom/documentMembers.ts";
import { InternalError } from "../../../core/errors/InternalError.ts";
import { LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import { logFailureAsWarning } from "../../../core/logging/logFailure.ts";
import { BrowserDetector } from "../../../core/platform/BrowserDetector.ts";
import { waitAtMost } from "../../../core/tasks/waitAtMost.ts";
import { Base64 } from "../../../core/util/Base64.ts";
import type { IContentLocation } from "../../../engine/contracts/content.ts";
import type { FocusOptions, TopOffsets } from "../../../engine/view/renderableTypes.ts";
import type { NavigationContentRanges } from "../../../engine/view/rendererTypes.ts";
import type { VisibleContentRect } from "../../../engine/view/VisibleContentRects.ts";
import type { DomPosition } from "../../contracts.ts";
import { mapDomPositionBackward } from "../dom/positionMapping.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../EpubFormatAdapterError.ts";
import { connectRanges } from "../geometry/contentRanges.ts";
import { focusWithoutScrolling } from "../geometry/focusTarget.ts";
import { getPalette } from "../night/getPalette.ts";
import { findInkGround } from "../night/inkGrounds.ts";
import { frameFeatures } from "../preparation/processors/IframeProcessor.ts";
import { type DocumentFile, IframeDocumentView } from "../view/IframeDocumentView.ts";
import { createChildIframeEntries } from "./childIframeEntries.ts";
import { createInitMessage, type ScriptedDocumentContent } from "./createInitMessage.ts";
import { readContentPosition, readContentRects, readOverlayRects } from "./geometryAnswers.ts";
import { IFrameMessageType, type PageRequest } from "./iframeMessages.ts";
import { ScriptedDocumentConnection } from "./ScriptedDocumentConnection.ts";
import { ScriptedSyncMediaProxy } from "./ScriptedSyncMediaProxy.ts";

/** After these the document is shown without its scripts, or they would take it away for ever. */
const maxDepartures = 2;

/**
 * However the wait for pictures ends, a failure becomes a logged warning, so it doesn't reach the
 * caller of waitForPictures.
 */
const pictureTimeoutMs = 4000;

/**
 * Shows a document that runs its scripts, in a frame that the reader page can't reach into. A script of the reader in
 * the document answers in its place.
 */
export class ScriptedDocumentView extends IframeDocumentView {
	/**
	 * Stays as it was given even when the scripts are given up: the load then works with a changed
	 * copy.
	 */
	readonly #content: ScriptedDocumentContent;
	/**
	 * Set by configureIframe and null after removal. Work that had to wait compares its own iframe
	 * with this one to learn whether it has been overtaken.
	 */
	#iframe: HTMLIFrameElement | null = null;
	/** Null while no document is loaded. */
	#connection: ScriptedDocumentConnection | null = null;
	/**
	 * Outlives the connections. It is detached when one ends and attached to the next, so whoever
	 * holds it can keep it across reloads.
	 */
	#highlighter: ScriptedSyncMediaProxy | null = null;
	/**
	 * True from onIframeShown until the connection ends, so each load needs a new call before
	 * visible rects can be asked for.
	 */
	#isShown = false;
	/** How often its scripts took the iframe elsewhere. */
	#departures = 0;

	constructor(content: ScriptedDocumentContent) {
		super(content.processedDocument, content.locatorContext);
		this.#content = content;
		hideUntilStarted(content.processedDocument.getRootElement());
	}

	override destroy(): void {
		this.#highlighter?.destroy();
		this.#endConnection();
		super.destroy();
	}

	override isAsHighAsContent(): boolean {
		return this.#content.isReflowable;
	}

	/** Null while the document was never shown. */
	override getMediaOverlayHighlighter(): ScriptedSyncMediaProxy | null {
		if (!this.#highlighter && this.wasShown()) {
			// May be created before or after the connection has started. The call below covers the
			// second case, and onIframeLoaded covers the first.
			this.#highlighter = new ScriptedSyncMediaProxy();
			this.#connectHighlighter();
		}
		return this.#highlighter;
	}

	/** Pages that keep their colours at night need paper to stand on. */
	override getBackgroundColor(): string | null {
		const { processedDocument, options } = this.#content;
		const context = processedDocument.getContext();
		const { palette } = context.getReaderViewOptions().publicationStyleOptions;
		const isRecoloured = getPalette(processedDocument.getReaderDocument(), context, options) !== null;
		// White is needed only when a palette is set, the document isn't recoloured by it and the
		// palette has an ink ground. In the other cases null leaves the background to the caller.
		return palette && !isRecoloured && findInkGround(palette) ? "#fff" : null;
	}

	override configureIframe(iframe: HTMLIFrameElement): void {
		// Without "allow-same-origin" the frame gets an opaque origin, so neither side can touch
		// the other's DOM. Adding it would let the document's scripts reach the reader page
		// wherever both share an origin.
		iframe.setAttribute("sandbox", "allow-scripts");
		iframe.setAttribute("allow", frameFeatures);
		iframe.setAttribute("scrolling", "no");
		iframe.setAttribute("nwdisable", "true");
		// Hidden until onIframeLoaded is through, which clears the visibility again.
		Object.assign(iframe.style, { display: "block", overflow: "hidden", visibility: "hidden" });
		this.#iframe = iframe;
	}

	override async onIframeLoaded(iframe: HTMLIFrameElement): Promise<void> {
		// The connection of an earlier load belongs to a document that is no longer in the frame.
		this.#endConnection();
		try {
			const content = this.#departures < maxDepartures ? this.#content : withoutScripts(this.#content);
			const { processedDocument, options, isReflowable } = content;
			const children = processedDocument.needsScriptingForIframes()
				? await processedDocument.fetchChildIframeDocuments()
				: [];
			// The iframe may have been removed or replaced while the child documents were fetched.
			// A connection made now would then belong to the wrong frame.
			if (iframe !== this.#iframe) {
				throw new EpubFormatAdapterError(LumestraErrorType.ABORTED);
			}
			const connection = new ScriptedDocumentConnection(
				{ ...content, iframe, children, isAsHighAsContent: isReflowable },
				{
					childIframes: children.length > 0 ? createChildIframeEntries(children, options) : null,
					createInitMessage: (...parts) => createInitMessage(content, ...parts),
				},
			);
			// Stored before it has started, so that onIframeShown can already notify it and
			// #endConnection can destroy it while the start is still awaited.
			this.#connection = connection;
			await connection.whenStarted();
			this.#connectHighlighter();
		} finally {
			// Also after a failed start, so the frame doesn't stay hidden. An iframe that is no
			// longer the current one is left alone.
			if (iframe === this.#iframe) {
				iframe.style.visibility = "";
			}
		}
	}

	/** The document's scripts begin to run when it is shown for the first time. */
	override onIframeShown(): void {
		this.#isShown = true;
		this.#connection?.notify({ type: IFrameMessageType.SHOWN });
	}

	override async waitForPictures(): Promise<void> {
		const pictures = this.#connection?.request({ type: IFrameMessageType.AWAIT_PICTURES });
		// A script can keep the answer back, and the reader page does other work only when its pages are complete.
		await waitAtMost(pictureTimeoutMs, pictures).catch(logFailureAsWarning);
	}

	override onIframeRemoved(): void {
		this.#iframe = null;
		this.#endConnection();
	}

	/** What came in the document's place could speak in its name. */
	override onIframeNavigated(): boolean {
		this.#endConnection();
		// Counted before the comparison. With a limit of 2, the first two departures return true
		// and the third false. The load after the second already goes without scripts, because
		// onIframeLoaded asks for fewer than 2.
		this.#departures++;
		return this.#departures <= maxDepartures;
	}

	protected override createFile(markup: string, contentType: string): DocumentFile {
		// Safari doesn't load object URLs of a secure page into sandboxed frames.
		const needsDataUrl =
			location.protocol === "https:" && BrowserDetector.isSupportedBrowser({ Safari: ">=14" });
		// Encoded as UTF-8 bytes first, so characters outside Latin-1 survive the Base64 step.
		return needsDataUrl
			? `data:${contentType};base64,${Base64.encode(new TextEncoder().encode(markup))}`
			: super.createFile(markup, contentType);
	}

	override async fetchContentLocationByTopOffset(
		_iframe: HTMLIFrameElement,
		y: number,
		chooseLocationAfterElement: boolean,
		findShallowestContentLocation: boolean,
	): Promise<IContentLocation> {
		const connection = this.#connection;
		const position =
			connection &&
			(await this.#fetchPosition(connection, y, chooseLocationAfterElement, findShallowestContentLocation));
		// Without a connection or a position the answer falls back to the location of the whole
		// reader document.
		return position
			? this.createContentLocation(position, null)
			: this.processedDocument.getReaderDocument().getContentLocation();
	}

	override async fetchContentRangeByTopOffsets(
		_iframe: HTMLIFrameElement,
		top: number,
		bottom: number,
	): Promise<IContentLocation> {
		const connection = this.#connection;
		if (connection?.isContentChanged()) {
			// No more can be said of a document whose scripts changed its content.
			return this.createEntireLocation();
		}
		// The top is asked for with chooseLocationAfterElement false and the bottom with true.
		// Both ends are needed: if either is null, no half range is made and the document's own
		// location is returned.
		const [start, end] = connection
			? await Promise.all([
					this.#fetchPosition(connection, top, false),
					this.#fetchPosition(connection, bottom, true),
				])
			: [null, null];
		return start && end
			? this.createContentLocation(start, end)
			: this.processedDocument.getReaderDocument().getContentLocation();
	}

	override async fetchContentRangesByTopOffsets(
		_iframe: HTMLIFrameElement,
		[previousTop, visibleTop, visibleBottom, nextBottom]: TopOffsets,
	): Promise<NavigationContentRanges> {
		const connection = this.#connection;
		if (!connection) {
			// Nothing is loaded, so nothing is visible. A document with changed content differs:
			// it counts as visible in its entirety, with no ranges before or after it.
			return { previous: null, visible: null, next: null };
		}
		if (connection.isContentChanged()) {
			return { previous: null, visible: this.createEntireLocation(), next: null };
		}
		// The four heights run from top to bottom. Both starts are asked for with false and both
		// ends with true, and the results keep this order whichever answer arrives first.
		const [previousStart, start, end, nextEnd] = await Promise.all([
			this.#fetchPosition(connection, previousTop, false),
			this.#fetchPosition(connection, visibleTop, false),
			this.#fetchPosition(connection, visibleBottom, true),
			this.#fetchPosition(connection, nextBottom, true),
		]);
		const edges = { previousStart, start, end, nextEnd };
		return this.createRangeLocations(connectRanges(this.processedDocument.getSourceDocument(), edges));
	}

	override async fetchOverlayRects(
		_iframe: HTMLIFrameElement,
		start: DomPosition,
		end: DomPosition | null,
	): Promise<readonly DOMRectReadOnly[]> {
		const answer = await this.#ask(this.#connection, {
			type: IFrameMessageType.FETCH_OVERLAY_RECTS,
			startContainerPath: start.path,
			startOffset: start.offset,
			endContainerPath: end?.path ?? null,
			endContainerOffset: end?.offset ?? null,
		});
		return readOverlayRects(answer);
	}

	override async fetchVisibleContentRects(
		_iframe: HTMLIFrameElement,
		start: DomPosition,
		end: DomPosition | null,
		{ includeNodeData = false }: { includeNodeData?: boolean | undefined } = {},
	): Promise<readonly VisibleContentRect[]> {
		// A connection isn't enough here, as the document must also have been shown since it was
		// loaded. Otherwise this throws, while fetchOverlayRects passes a missing connection on as
		// a null answer.
		const connection = this.#isShown ? this.#connection : null;
		if (!connection) {
			throw new InternalError("fetchVisibleContentRects failed: scripted document channel not available");
		}
		const answer = await this.#ask(connection, {
			type: IFrameMessageType.FETCH_VISIBLE_CONTENT_RECTS,
			startContainerPath: start.path,
			startOffset: start.offset,
			endContainerPath: end?.path,
			endOffset: end?.offset,
			includeNodeData,
		});
		// The ends of each rect go to the locator context as positions of the prepared DOM, so
		// they aren't mapped back as in #fetchPosition.
		return readContentRects(answer, (rectStart, rectEnd) =>
			this.locatorContext.createContentLocationFromPreparedDom(rectStart, rectEnd, this.processedDocument),
		);
	}

	override async focusOnPosition(
		iframe: HTMLIFrameElement,
		{ path, offset }: DomPosition,
		options: FocusOptions,
	): Promise<void> {
		if (!this.#connection) {
			throw new EpubFormatAdapterError(
				EpubFormatAdapterErrorType.DOCUMENT_NOT_RENDERED,
				"scripted document channel not available",
			);
		}
		// The frame element takes the focus in the reader page first, then the script inside is
		// told where to put it.
		if (options.focusOnPageContainer) {
			focusWithoutScrolling(iframe);
		}
		// Sent without #ask, so a failure reaches the caller even when the document has left.
		// Options that weren't given travel as false.
		await this.#connection.request({
			type: IFrameMessageType.FOCUS,
			containerPath: path,
			offset,
			focusNearContentLocation: options.focusNearContentLocation ?? false,
			focusOnPageContainer: options.focusOnPageContainer ?? false,
			focusOnPageBodyElement: options.focusOnPageBodyElement ?? false,
		});
	}

	/** Null when there is no document, or it left the iframe before it answered. */
	async #ask(connection: ScriptedDocumentConnection | null, message: PageRequest): Promise<unknown> {
		try {
			return (await connection?.request(message)) ?? null;
		} catch (error) {
			// The iframe is still there but its connection was ended or replaced, so the failure
			// only means that the document left. With the iframe gone, or the same connection
			// still current, it is a real failure.
			if (this.#iframe && connection !== this.#connection) {
				return null;
			}
			throw error;
		}
	}

	/** In the source document. Null when the document names none. */
	async #fetchPosition(
		connection: ScriptedDocumentConnection,
		y: number,
		chooseLocationAfterElement: boolean,
		findShallowestContentLocation = true,
	): Promise<DomPosition | null> {
		const answer = await this.#ask(connection, {
			type: IFrameMessageType.FETCH_CONTENT_POSITION,
			y,
			chooseLocationAfterElement,
			findShallowestContentLocation,
		});
		const position = readContentPosition(answer);
		// Preparation changed the DOM, so the recorded mutations are undone on the path to find
		// the place in the source.
		return position && mapDomPositionBackward(position, this.processedDocument.getDomMutationRecords());
	}

	#connectHighlighter(): void {
		const connection = this.#connection;
		// Does nothing before the start, so it can be called from both sides. The callback holds
		// this connection and not the field, and #endConnection takes it away.
		if (connection?.isStarted()) {
			this.#highlighter?.setConnection((message) => connection.notify(message));
		}
	}

	#endConnection(): void {
		// The highlighter is detached before the connection is destroyed, so it has no way to
		// notify a dead one. Calling this again without a connection does no harm.
		this.#isShown = false;
		this.#highlighter?.setConnection(null);
		this.#connection?.destroy();
		this.#connection = null;
	}
}

function withoutScripts(content: ScriptedDocumentContent): ScriptedDocumentContent {
	// Copies both levels, since the options object is shared with the content that the view keeps.
	return { ...content, options: { ...content.options, allowDocumentScripting: false } };
}

/** The script in the document gives the root its own style back when everything is in its place. */
function hideUntilStarted(root: Element): void {
	// The old style must be saved before the next line overwrites it. A root without a style saves
	// an empty text.
	setAttribute(root, "data-lumestra-org-style", getAttribute(root, "style") ?? "");
	setAttribute(root, "style", "display: none !important");
}
