/*
 * Shows a whole EPUB document in an iframe inside a target element and answers questions about
 * places in it. `renderTo` comes first; visibility, pausing and removal then act on the shared
 * target, iframe and published state, and `destroy` ends it for good. State and iframe are
 * separate, since a paused page may be attached or visible without having an iframe. The fetching
 * methods turn heights on the page into heights in the document, ask the view, and turn rectangles
 * back where the caller needs them. Locations must first resolve to prepared positions, and those
 * of another kind give none.
 */
import { InternalError } from "../../../core/errors/InternalError.ts";
import type { PageSpreadSlot } from "../../../core/publication/enumerations.ts";
import { RenderableState } from "../../../core/readingsystem/viewEnumerations.ts";
import type { IContentLocation } from "../../../engine/contracts/content.ts";
import { PageOverlays } from "../../../engine/view/PageOverlays.ts";
import { RenderablePageState } from "../../../engine/view/RenderablePageState.ts";
import type {
	ElementStyle,
	FocusOptions,
	IPageFragmentationContext,
	IRenderableDocumentPage,
	OverlayRects,
	PageStateListener,
	TopOffsets,
} from "../../../engine/view/renderableTypes.ts";
import type { NavigationContentRanges } from "../../../engine/view/rendererTypes.ts";
import { getBoundingRect, VisibleContentRects } from "../../../engine/view/VisibleContentRects.ts";
import type { IEpubLocatorContext, IEpubReaderDocument, IMediaOverlayHighlighter } from "../../contracts.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../EpubFormatAdapterError.ts";
import type { IframeDocumentView } from "./IframeDocumentView.ts";
import { getIframeReduction } from "./iframeHeight.ts";
import { PageIframe } from "./PageIframe.ts";
import { toOverlayRects, toReaderPageRects } from "./pageCoordinates.ts";
import { getPreparedPositions, type PreparedPositions } from "./preparedPositions.ts";

/** One whole document of an EPUB as a page. Pages cut from a document only say otherwise where they lie in it. */
export class EpubRenderableDocument implements IRenderableDocumentPage {
	readonly #view: IframeDocumentView;
	readonly #locatorContext: IEpubLocatorContext;
	readonly #state = new RenderablePageState(this);
	readonly #overlays = new PageOverlays();
	/**
	 * Set from `renderTo` until `remove` or `destroy`, also while paused, so that resuming knows
	 * where to render.
	 */
	#targetElement: HTMLElement | null = null;
	/** Missing while rendering is paused, whatever the page's state says. */
	#iframe: PageIframe | null = null;
	#renderingPaused = false;
	/**
	 * Made at the first request and kept, so that later callers get the same object.
	 */
	#rangeLocation: IContentLocation | null = null;

	constructor(view: IframeDocumentView, locatorContext: IEpubLocatorContext) {
		this.#view = view;
		this.#locatorContext = locatorContext;
	}

	renderTo(element: HTMLElement): void {
		// A destroyed page ignores this quietly; its view is gone and it cannot come back.
		if (this.getState() === RenderableState.DESTROYED) {
			return;
		}
		// The completion flag goes out as it was; `#takeDown` right after sets it to false.
		this.#state.publish(RenderableState.ATTACHED_TO_DOM, this.isRenderingCompleted());
		// Needed when the page is rendered a second time: without it the former iframe would stay
		// in the old target.
		this.#takeDown();
		this.#targetElement = element;
		// Done here as well as in `#render`, which does not run while paused, so that overlays
		// have their place even without an iframe.
		this.#overlays.attach(element);
		if (!this.#renderingPaused) {
			this.#render(element);
		}
	}

	setVisible(visible: boolean): void {
		// This also throws after `remove` or `destroy`, as both clear the target.
		if (!this.#targetElement) {
			throw new InternalError("setVisible() called before renderTo()");
		}
		const state = visible ? RenderableState.VISIBLE : RenderableState.ATTACHED_TO_DOM;
		// Published even while paused: resuming reads this state to know whether the iframe has to
		// be shown.
		this.#state.publish(state, this.isRenderingCompleted());
		// Hiding is not held back by a pause, only showing is.
		if (!visible) {
			this.#hide();
		} else if (!this.#renderingPaused) {
			this.#iframe?.show();
		}
	}

	/** Pausing takes nothing down; resuming catches up with what was asked for meanwhile. */
	setRenderingPaused(paused: boolean): void {
		// Has to be worked out before the next line overwrites the old value. Pausing twice, or
		// resuming when not paused, then does nothing more.
		const resumes = this.#renderingPaused && !paused;
		this.#renderingPaused = paused;
		if (!resumes || !this.#targetElement) {
			return;
		}
		// An iframe from before the pause is kept. One is missing if `renderTo` was called during
		// the pause.
		if (!this.#iframe) {
			this.#render(this.#targetElement);
		}
		// A new iframe needs this as well as an old one whose `setVisible(true)` fell into the
		// pause.
		if (this.getState() === RenderableState.VISIBLE) {
			this.#iframe?.show();
		}
	}

	/**
	 * Unlike after `destroy`, the page can be rendered again: the view, the overlays and the
	 * listeners are kept.
	 */
	remove(): void {
		if (this.getState() !== RenderableState.DESTROYED) {
			this.#state.publish(RenderableState.CREATED, false);
			this.#takeDown();
			this.#targetElement = null;
		}
	}

	destroy(): void {
		if (this.getState() === RenderableState.DESTROYED) {
			return;
		}
		// Comes before the listeners are cleared, or they would not learn of the end. `#takeDown`
		// publishes once more, with completion false, and by then the state is already the
		// destroyed one.
		this.#state.publish(RenderableState.DESTROYED, this.isRenderingCompleted());
		this.#takeDown();
		this.#targetElement = null;
		this.#overlays.destroy();
		this.#state.clearListeners();
		this.#view.destroy();
	}

	#render(target: HTMLElement): void {
		// The callback reads the state when it runs, not when the iframe is made, so a page shown
		// while loading is not reported as merely attached.
		const iframe = new PageIframe(target, this.#view, (isReady) =>
			this.#state.publish(this.getState(), isReady),
		);
		this.#iframe = iframe;
		// Once more, to lie over the iframe.
		this.#overlays.attach(target);
	}

	#hide(): void {
		// Only a plain `false` from the iframe leads to a new one in its place; with no iframe the
		// result is undefined and nothing happens. The target is checked because `#render` needs
		// it.
		if (this.#iframe?.hide() === false && this.#targetElement) {
			this.#takeDown();
			this.#render(this.#targetElement);
		}
	}

	#takeDown(): void {
		this.#overlays.detach();
		// The field is cleared before the iframe is removed, so that whatever runs during the
		// removal finds no iframe through this page.
		const iframe = this.#iframe;
		this.#iframe = null;
		iframe?.remove();
		// The state stays as it is; only completion falls back, since nothing is rendered now.
		this.#state.publish(this.getState(), false);
	}

	getState(): RenderableState {
		return this.#state.getState();
	}

	isRenderingCompleted(): boolean {
		return this.#state.isRenderingCompleted();
	}

	isRenderingPaused(): boolean {
		return this.#renderingPaused;
	}

	addStateChangeListener(listener: PageStateListener): void {
		this.#state.addListener(listener);
	}

	removeStateChangeListener(listener: PageStateListener): void {
		this.#state.removeListener(listener);
	}

	getTargetElement(): HTMLElement | null {
		return this.#targetElement;
	}

	/** Null while nothing is rendered. */
	getIframeElement(): HTMLIFrameElement | null {
		return this.#iframe?.element ?? null;
	}

	getMediaOverlayHighlighter(): IMediaOverlayHighlighter | null {
		return this.#view.getMediaOverlayHighlighter();
	}

	createOverlayElement(style: ElementStyle): HTMLElement {
		// The element is created in the document that holds the reader's view, which need not be
		// the global one. The global one serves while the view has no element.
		const viewElement = this.#view.getProcessedDocument().getContext().getReaderView().getElement();
		return this.#overlays.create(viewElement?.ownerDocument ?? document, style);
	}

	destroyOverlayElement(element: HTMLElement): void {
		this.#overlays.destroyElement(element);
	}

	async fetchContentLocationByTopOffset(
		top: number,
		chooseLocationAfterElement = false,
		findShallowestContentLocation = false,
	): Promise<IContentLocation | null> {
		return this.#iframe
			? this.#view.fetchContentLocationByTopOffset(
					this.#iframe.element,
					toDocumentOffset(top, this.#iframe),
					chooseLocationAfterElement,
					findShallowestContentLocation,
				)
			: null;
	}

	async fetchContentRangeByTopOffsets(top: number, bottom: number): Promise<IContentLocation | null> {
		return this.#iframe
			? this.#view.fetchContentRangeByTopOffsets(
					this.#iframe.element,
					toDocumentOffset(top, this.#iframe),
					toDocumentOffset(bottom, this.#iframe),
				)
			: null;
	}

	async fetchContentRangesByTopOffsets(offsets: TopOffsets): Promise<NavigationContentRanges> {
		// Held in a local, so that all four offsets are measured against the same iframe that is
		// passed on. Without one, each range is null.
		const iframe = this.#iframe;
		if (!iframe) {
			return { previous: null, visible: null, next: null };
		}
		const [previousStart, start, end, nextEnd] = offsets;
		return this.#view.fetchContentRangesByTopOffsets(iframe.element, [
			toDocumentOffset(previousStart, iframe),
			toDocumentOffset(start, iframe),
			toDocumentOffset(end, iframe),
			toDocumentOffset(nextEnd, iframe),
		]);
	}

	async fetchOverlayRectsForContentLocation(location: IContentLocation): Promise<OverlayRects> {
		const iframe = this.#iframe;
		// Without an iframe the location is not even resolved. Either lack gives an empty,
		// collapsed answer instead of an error.
		const positions = iframe && this.#getPreparedPositions(location);
		if (!iframe || !positions) {
			return { collapsed: true, rects: [] };
		}
		const { start, end } = positions;
		const rects = await this.#view.fetchOverlayRects(iframe.element, start, end);
		// A location without an end is a point, hence collapsed, though it may still have
		// rectangles. The conversion uses the iframe held since before the wait, even if the page
		// has another by now.
		return { collapsed: end === null, rects: toOverlayRects(rects, iframe) };
	}

	async fetchRectsForVisibleContent(
		location: IContentLocation,
		options: { includeNodeData?: boolean | undefined } = {},
	): Promise<VisibleContentRects> {
		const iframe = this.#iframe;
		// Unlike the overlay rectangles, this rejects when nothing is rendered, and does so before
		// it looks at the location.
		if (!iframe) {
			throw new EpubFormatAdapterError(EpubFormatAdapterErrorType.DOCUMENT_NOT_RENDERED);
		}
		const positions = this.#getPreparedPositions(location);
		if (!positions) {
			throw incompatibleLocation("Passed ContentLocation is not intended for EPUB");
		}
		const { start, end } = positions;
		const found = await this.#view.fetchVisibleContentRects(iframe.element, start, end, options);
		// The bounding rectangle below is taken from these converted ones, so that the whole and
		// its parts share one system of coordinates.
		const rects = toReaderPageRects(found, iframe.element);
		return new VisibleContentRects(
			getBoundingRect(rects.map(({ clientRect }) => clientRect)),
			location,
			rects,
		);
	}

	async focusOnContentLocation(location: IContentLocation, options: FocusOptions): Promise<void> {
		// The location is checked first, so one of the wrong kind is reported as such even on a
		// page that is not rendered.
		const positions = this.#getPreparedPositions(location);
		if (!positions) {
			throw incompatibleLocation("focusOnContentLocation(): Wrong instance type");
		}
		// An iframe alone is not enough: it may still be loading, or be hidden.
		if (!this.#iframe || !this.isRenderingCompleted() || this.getState() !== RenderableState.VISIBLE) {
			throw new EpubFormatAdapterError(
				EpubFormatAdapterErrorType.DOCUMENT_NOT_RENDERED,
				"focusOnContentLocation() not rendered",
			);
		}
		// Only the start counts here; the end of a range plays no part.
		return this.#view.focusOnPosition(this.#iframe.element, positions.start, options);
	}

	getPageFragmentationContext(): IPageFragmentationContext | null {
		// A whole document is not cut into pages, so there is no context, and its page index is 0.
		return null;
	}

	getPageIndex(): number {
		return 0;
	}

	getRangeContentLocation(): IContentLocation {
		this.#rangeLocation ??= this.#view.createEntireLocation();
		return this.#rangeLocation;
	}

	getReaderDocument(): IEpubReaderDocument {
		return this.#view.getProcessedDocument().getReaderDocument();
	}

	getSpreadSlot(): PageSpreadSlot {
		return this.getReaderDocument().getSourceContentDocument().getPageSpreadSlot();
	}

	getStartContentLocation(): IContentLocation {
		return this.getReaderDocument().getContentLocation();
	}

	#getPreparedPositions(location: IContentLocation): PreparedPositions | null {
		return getPreparedPositions(location, this.#view.getProcessedDocument(), this.#locatorContext);
	}
}

/** From a height on the page to one in the document. */
function toDocumentOffset(top: number, { element, frame }: PageIframe): number {
	// The padding is not scaled and goes off first; the rest is divided by both reductions. With a
	// top of 130, a padding of 10, a scale of 0.8 and an iframe reduction of 0.5, that is 120 /
	// 0.4 = 300. Heights within the padding come out negative: a top of 0 gives -25. Neither
	// factor may be 0.
	return (top - frame.paddingTop) / (frame.scale * getIframeReduction(element));
}

function incompatibleLocation(message: string): EpubFormatAdapterError {
	return new EpubFormatAdapterError(EpubFormatAdapterErrorType.INCOMPATIBLE_LOCATION, message);
}
