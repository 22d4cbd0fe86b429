/*
 * Assembles one PDF page in a sheet and carries that sheet from container to container. The state
 * goes from CREATED over ATTACHED_TO_DOM to VISIBLE and back, until DESTROYED ends it. The picture
 * and the text arrive asynchronously and report through #publish() as well, which works out anew
 * whether the page is complete and whether the reader is waiting for it. A drawing order shared
 * with the other pages can hold both back. Canvas, links, overlays and fetched text outlive a
 * container, while the text frame is built anew for each.
 */
import { LumestraErrorType } from "../../core/errors/LumestraError.ts";
import { Logger } from "../../core/logging/Logger.ts";
import { logFailure } from "../../core/logging/logFailure.ts";
import { ContentDocumentFlowMode, type PageSpreadSlot } from "../../core/publication/enumerations.ts";
import { RenderableState } from "../../core/readingsystem/viewEnumerations.ts";
import type { IContentLocation } from "../../engine/contracts/content.ts";
import { ReadingSystemUtils } from "../../engine/ReadingSystemUtils.ts";
import { PageOverlays } from "../../engine/view/PageOverlays.ts";
import { RenderablePageState } from "../../engine/view/RenderablePageState.ts";
import type {
	ElementStyle,
	FocusOptions,
	IRenderableDocumentContext,
	IRenderableDocumentPage,
	OverlayRects,
	PageStateListener,
	ReaderViewProperties,
	ReaderViewPropertyListener,
	ReaderViewPropertyName,
} from "../../engine/view/renderableTypes.ts";
import type { ActiveTransformData, NavigationContentRanges } from "../../engine/view/rendererTypes.ts";
import type { VisibleContentRects } from "../../engine/view/VisibleContentRects.ts";
import { fetchTextContent } from "../library/fetchTextContent.ts";
import type {
	PdfDocumentProxy,
	PdfPageProxy,
	PdfTextContent,
	PdfViewport,
} from "../library/pdfLibraryTypes.ts";
import { PdfContentLocation } from "../location/PdfContentLocation.ts";
import { PdfFormatAdapterError, PdfFormatAdapterErrorType } from "../PdfFormatAdapterError.ts";
import type { PdfReaderDocument } from "../PdfReaderDocument.ts";
import { focusTextLayer } from "../textlayer/focusTextLayer.ts";
import { PdfTextLayerFrame } from "../textlayer/PdfTextLayerFrame.ts";
import { createPageSheet } from "./createPageSheet.ts";
import type { DrawingOrder } from "./DrawingOrder.ts";
import { PageCanvas } from "./PageCanvas.ts";
import { PageLinks } from "./PageLinks.ts";
import { PagePlaces } from "./PagePlaces.ts";
import { PageGeometry, PDF_CSS_PIXELS_PER_POINT } from "./pageGeometry.ts";
import { findVisibleRects } from "./visibleRects.ts";
import { WaitingSign } from "./WaitingSign.ts";

export interface PdfRenderableDocumentParts {
	context: IRenderableDocumentContext;
	document: PdfDocumentProxy;
	/** Of all pages of the file. */
	order: DrawingOrder;
	page: PdfPageProxy;
	rangeContentLocation: PdfContentLocation;
	readerDocument: PdfReaderDocument;
	spine: readonly PdfReaderDocument[];
	/** Gives the library's page back. */
	onDestroyed(): void;
}

/** A page in a reader view: its picture, invisible text to select, links, and what others lay over it. */
export class PdfRenderableDocument implements IRenderableDocumentPage, ReaderViewPropertyListener {
	readonly #parts: PdfRenderableDocumentParts;
	readonly #state = new RenderablePageState(this);
	readonly #textViewport: PdfViewport;
	readonly #places: PagePlaces;
	readonly #canvas: PageCanvas;
	readonly #overlays = new PageOverlays();
	readonly #isScrolled: boolean;
	#links: PageLinks | null = null;
	/**
	 * Kept across containers, so the text is fetched once. A failed fetch is kept too and not
	 * repeated.
	 */
	#textContent: Promise<PdfTextContent> | null = null;
	#textFrame: PdfTextLayerFrame | null = null;
	/** Nobody has begun to fill it. */
	#isTextFrameEmpty = false;
	/**
	 * Belongs to the current frame: remove() resets it, since the next frame has to be filled
	 * again.
	 */
	#isTextReady = false;
	/** The page is then done with its picture alone. */
	#isTextMissing = false;
	#container: HTMLElement | null = null;
	/** Holds all that the page shows. */
	#sheet: HTMLElement | null = null;
	#waitingSign: WaitingSign | null = null;
	/**
	 * The caller's own wish; the drawing order can make the page wait besides.
	 */
	#isPaused = false;

	constructor(parts: PdfRenderableDocumentParts) {
		this.#parts = parts;
		const { context, page, readerDocument, spine } = parts;
		const viewport = page.getViewport({ scale: PDF_CSS_PIXELS_PER_POINT });
		this.#isScrolled = !context
			.getRenderer()
			.getSupportedFlowModes()
			.includes(ContentDocumentFlowMode.PAGINATED);
		const room = context.getConstrainedPageDimensions();
		// The largest scale at which the whole page fits the room; it may also enlarge. A page of
		// 612 by 792 points has 816 by 1056 pixels at 100 %. In a room of 408 by 600 the ratios
		// are 0.5 and about 0.57, so fit is 0.5 and the text viewport 408 by 528.
		const fit = Math.min(room.width / viewport.width, room.height / viewport.height);
		this.#textViewport = viewport.clone({ scale: PDF_CSS_PIXELS_PER_POINT * fit });
		this.#places = new PagePlaces(readerDocument, spine, new PageGeometry(page, this.#textViewport));
		this.#canvas = new PageCanvas({
			page,
			viewport,
			fit,
			shownSize: this.#textViewport,
			getOptions: () => readerDocument.getReaderPublication().getCurrentOptions(),
			// Publishes the same state again, because the progress of the canvas can change
			// completion, waiting and whether the links may be filled.
			onChange: () => this.#publish(this.getState()),
		});
		// onOrderChanged() uses the canvas, so the page joins the order only once that exists.
		parts.order.add(this);
		this.#canvas.setPaused(this.#mustWait());
	}

	renderTo(container: HTMLElement): void {
		if (this.getState() === RenderableState.DESTROYED) {
			return;
		}
		// A page that moves leaves its old container first, so listeners hear CREATED before
		// ATTACHED_TO_DOM. It is not visible afterwards until setVisible(true) is called again.
		this.remove();
		this.#sheet ??= createPageSheet(
			container.ownerDocument,
			this.#textViewport,
			this.#parts.context.getConstrainedPageDimensions(),
			this.#isScrolled,
		);
		// First, since it throws when the platform has no memory for another canvas.
		this.#canvas.attach(this.#sheet);
		// Set only now, so that after a throw above the page still counts as detached and its
		// state is unchanged.
		this.#container = container;
		container.append(this.#sheet);
		this.#waitingSign ??= new WaitingSign(this.#sheet);
		// The order of these calls is the order in the sheet: links come after the text, overlays
		// after both.
		this.#attachTextFrame(this.#sheet);
		this.#attachLinks(this.#sheet);
		this.#overlays.attach(this.#sheet);
		this.#publish(RenderableState.ATTACHED_TO_DOM);
	}

	/** What was drawn stays for the next container. */
	remove(): void {
		if (!this.#container) {
			return;
		}
		// Must come while the state is still VISIBLE and the text frame exists; otherwise the
		// transform listener would stay registered.
		this.setVisible(false);
		this.#container = null;
		this.#canvas.detach();
		this.#textFrame?.destroy();
		// This also tells a #fillTextFrame() that is still waiting for the text that its frame is
		// out of date.
		this.#textFrame = null;
		this.#isTextReady = false;
		// Only taken out of the DOM. The links made so far serve the next container.
		this.#links?.element.remove();
		this.#overlays.detach();
		this.#sheet?.remove();
		this.#publish(RenderableState.CREATED);
	}

	/**
	 * Acts only on a real change between attached and visible. A repeated call does nothing, nor
	 * does a call on a page that is detached or destroyed.
	 */
	setVisible(isVisible: boolean): void {
		const { context } = this.#parts;
		const state = this.getState();
		if (isVisible && state === RenderableState.ATTACHED_TO_DOM) {
			this.#publish(RenderableState.VISIBLE);
			this.#canvas.setShown(true);
			this.#textFrame?.setVisible(true);
			// Scrolled pages are never zoomed, though the view may have a transform for when they are paginated again.
			if (!this.#isScrolled) {
				context.addReaderViewPropertyChangedListener("activeTransform", this);
				// A transform may already be in force when the page appears, so the current value
				// is applied without waiting for a change.
				this.#canvas.setTransform(context.getReaderViewProperty("activeTransform"));
			}
		} else if (!isVisible && state === RenderableState.VISIBLE) {
			context.removeReaderViewPropertyChangedListener("activeTransform", this);
			this.#canvas.setShown(false);
			this.#textFrame?.setVisible(false);
			this.#publish(RenderableState.ATTACHED_TO_DOM);
		}
	}

	onReaderViewPropertyChanged<Name extends ReaderViewPropertyName>(
		name: Name,
		value: ReaderViewProperties[Name],
	): void {
		if (name === "activeTransform") {
			// TypeScript doesn't narrow the value by the test of the name, hence the cast.
			this.#canvas.setTransform(value as ActiveTransformData | null);
		}
	}

	destroy(): void {
		if (this.getState() === RenderableState.DESTROYED) {
			return;
		}
		this.remove();
		// Goes past #publish(), which would involve the links, the sign and the order once more.
		// Listeners are cleared only afterwards, so they still hear of the end.
		this.#state.publish(RenderableState.DESTROYED, false);
		this.#state.clearListeners();
		this.#parts.order.remove(this);
		this.#overlays.destroy();
		this.#canvas.destroy();
		this.#links?.destroy();
		this.#textContent = null;
		// Last, when the canvas and the links have been destroyed and the page can be given back.
		this.#parts.onDestroyed();
	}

	addStateChangeListener(listener: PageStateListener): void {
		this.#state.addListener(listener);
	}

	removeStateChangeListener(listener: PageStateListener): void {
		this.#state.removeListener(listener);
	}

	getState(): RenderableState {
		return this.#state.getState();
	}

	isRenderingCompleted(): boolean {
		return this.#state.isRenderingCompleted();
	}

	/**
	 * Tells only what the caller asked for, not whether the order holds the page back.
	 */
	isRenderingPaused(): boolean {
		return this.#isPaused;
	}

	/** Takes effect when the drawing comes to its next resting point. What has not begun waits. */
	setRenderingPaused(isPaused: boolean): void {
		this.#isPaused = isPaused;
		this.onOrderChanged();
	}

	/**
	 * Also runs after a change of the pause. Besides the canvas it tries the text again, which is
	 * how a frame that had to wait gets filled.
	 */
	onOrderChanged(): void {
		this.#canvas.setPaused(this.#mustWait());
		void this.#fillTextFrame();
	}

	createOverlayElement(style: ElementStyle): HTMLElement {
		const viewElement = this.#parts.context.getReaderView().getElement();
		return this.#overlays.create(viewElement?.ownerDocument ?? document, style);
	}

	destroyOverlayElement(element: HTMLElement): void {
		this.#overlays.destroyElement(element);
	}

	getPageFragmentationContext(): null {
		return null;
	}

	/**
	 * Each page of the file is a reader document of its own, so the index within it is 0.
	 */
	getPageIndex(): number {
		return 0;
	}

	getRangeContentLocation(): PdfContentLocation {
		return this.#parts.rangeContentLocation;
	}

	getReaderDocument(): PdfReaderDocument {
		return this.#parts.readerDocument;
	}

	getSpreadSlot(): PageSpreadSlot {
		return this.#parts.readerDocument.getSourceContentDocument().getPageSpreadSlot();
	}

	getStartContentLocation(): PdfContentLocation {
		return this.#parts.readerDocument.getContentLocation();
	}

	getTargetElement(): HTMLElement | null {
		return this.#container;
	}

	/**
	 * Offsets make no difference here and in the next two methods: the answer is the page as a
	 * whole.
	 */
	async fetchContentLocationByTopOffset(): Promise<PdfContentLocation> {
		return this.getStartContentLocation();
	}

	async fetchContentRangeByTopOffsets(): Promise<PdfContentLocation> {
		return this.getRangeContentLocation();
	}

	async fetchContentRangesByTopOffsets(): Promise<NavigationContentRanges> {
		return { previous: null, visible: this.getRangeContentLocation(), next: null };
	}

	async fetchOverlayRectsForContentLocation(location: IContentLocation): Promise<OverlayRects> {
		const resolved = ReadingSystemUtils.isUnresolvedContentLocation(location)
			? await location.resolve()
			: location;
		const rects = resolved instanceof PdfContentLocation ? this.#places.getRects(resolved) : [];
		// The test of the length is needed because every() is true for an empty list. A location
		// that is a mere point gives one rectangle of 0 by 0 and is collapsed; one that misses the
		// page gives none and is not.
		return {
			collapsed: rects.length > 0 && rects.every(({ width, height }) => width === 0 || height === 0),
			rects: rects.map(({ x, y, width, height }) => new DOMRect(x, y, width, height)),
		};
	}

	async fetchRectsForVisibleContent(location: IContentLocation): Promise<VisibleContentRects> {
		const frame = this.#textFrame?.getLoadedFrame();
		const targets = location instanceof PdfContentLocation ? this.#places.getRects(location) : [];
		// Without a loaded text frame, or when the location doesn't touch this page, there is
		// nothing to measure and the call rejects as aborted.
		if (!frame || targets.length === 0) {
			throw new PdfFormatAdapterError(LumestraErrorType.ABORTED);
		}
		return findVisibleRects(location, targets, frame, this.#places);
	}

	/** The page as a whole: it has no places of its own that could take the focus. */
	async focusOnContentLocation(location: IContentLocation, options: FocusOptions): Promise<void> {
		if (!(location instanceof PdfContentLocation)) {
			throw new PdfFormatAdapterError(
				PdfFormatAdapterErrorType.INVALID_LOCATION,
				"focusOnContentLocation(): Wrong instance type",
			);
		}
		const frame = this.#textFrame;
		if (!frame || !this.#isTextReady || this.getState() !== RenderableState.VISIBLE) {
			throw new PdfFormatAdapterError(PdfFormatAdapterErrorType.DOCUMENT_NOT_RENDERED);
		}
		focusTextLayer(frame.element, options);
	}

	#mustWait(): boolean {
		return this.#isPaused || this.#parts.order.mustWait(this);
	}

	/**
	 * Every change but the destruction comes through here, also when only the picture or the text
	 * has moved on and the state is the same. Calling it repeatedly is fine for the links, since
	 * fill() does its work once.
	 */
	#publish(state: RenderableState): void {
		if (this.#canvas.isReady()) {
			this.#links?.fill();
		}
		// Only a visible page without a picture is awaited. Hiding it or getting a picture ends
		// that for both the sign and the order.
		const isAwaited = state === RenderableState.VISIBLE && !this.#canvas.hasPicture();
		this.#waitingSign?.setWaiting(isAwaited);
		this.#parts.order.setAwaited(this, isAwaited);
		// Complete means that the canvas is ready and the text is settled, be it ready or missing.
		// A ready canvas with text still loading is not complete.
		this.#state.publish(state, this.#canvas.isReady() && (this.#isTextReady || this.#isTextMissing));
	}

	#attachTextFrame(sheet: HTMLElement): void {
		const { context, page, readerDocument } = this.#parts;
		const frame = new PdfTextLayerFrame(sheet.ownerDocument, {
			context,
			page,
			places: this.#places,
			readerDocument,
			viewport: this.#textViewport,
			onReady: () => {
				this.#isTextReady = true;
				this.#publish(this.getState());
			},
		});
		this.#textFrame = frame;
		sheet.append(frame.element);
		// Raised before the call below, which would otherwise return at once.
		this.#isTextFrameEmpty = true;
		void this.#fillTextFrame();
	}

	async #fillTextFrame(): Promise<void> {
		const frame = this.#textFrame;
		// Waiting holds back only the first fetch. Once the text has been requested, a new frame
		// is filled even while the page is paused.
		if (!frame || !this.#isTextFrameEmpty || (!this.#textContent && this.#mustWait())) {
			return;
		}
		// Lowered before the first await, so that a call from onOrderChanged() in the meantime
		// doesn't fill the same frame twice.
		this.#isTextFrameEmpty = false;
		this.#textContent ??= fetchTextContent(this.#parts.page);
		let textContent: PdfTextContent;
		try {
			textContent = await this.#textContent;
		} catch (error) {
			// A page whose text can't be had must still be able to complete, so the failure counts
			// as settled. After destruction there is nobody left to tell.
			if (this.getState() !== RenderableState.DESTROYED) {
				if (!this.#parts.page.destroyed) {
					Logger.logWarning(error);
				}
				this.#isTextMissing = true;
				this.#publish(this.getState());
			}
			return;
		}
		// The page may have changed its container during the wait. The new frame then has its own
		// call, which awaits the same promise, and this one must leave the old frame alone.
		if (frame === this.#textFrame) {
			await frame.setTextContent(textContent).catch(logFailure);
		}
	}

	#attachLinks(sheet: HTMLElement): void {
		this.#links ??= new PageLinks(sheet.ownerDocument, {
			...this.#parts,
			textViewport: this.#textViewport,
		});
		// Read at each attachment, but a block once set stays, and blockContextMenu() doesn't add
		// a second one.
		if (this.#parts.readerDocument.getReaderPublication().getCurrentOptions().preventDefaultContextMenu) {
			this.#links.blockContextMenu();
		}
		sheet.append(this.#links.element);
	}
}
