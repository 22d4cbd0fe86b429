/*
 * Stands in for a rendered page without laying anything out: it puts a paragraph with its name
 * into the target element and publishes state changes. Rendering begins when the page has a target
 * and isn't paused, and completes at once, after a timer or by a call of `completeRendering`, as
 * the document's options say. Taking the page down ends the current rendering, so the page can be
 * rendered again elsewhere. Vertical offsets turn into locations by dividing them by a fixed page
 * height.
 */
import { PageFlowDirection, RenderableState } from "../../src/core/readingsystem/viewEnumerations.ts";
import type { IContentLocation } from "../../src/engine/contracts/content.ts";
import { RenderablePageState } from "../../src/engine/view/RenderablePageState.ts";
import type {
	ElementStyle,
	IRenderableDocumentPage,
	OverlayRects,
	PageStateListener,
} from "../../src/engine/view/renderableTypes.ts";
import { VisibleContentRects } from "../../src/engine/view/VisibleContentRects.ts";
import { FakeContentLocation } from "./FakeContentLocation.ts";
import type { FakeReaderDocument } from "./FakeReaderDocument.ts";

/**
 * Offsets divide by this to give pages. `fetchEstimatedHeight` of the document counts the same 800
 * for each page, so the two must change together.
 */
const pageHeight = 800;

/** Shows its own name, such as "1:2" for the third page of the second document. */
export class FakePage implements IRenderableDocumentPage {
	readonly #document: FakeReaderDocument;
	readonly #index: number;
	/**
	 * Exclusive, in pages. It is the index plus one for a page from an iterator, but the number of
	 * all pages for one that holds the whole document.
	 */
	readonly #end: number;
	readonly #state = new RenderablePageState(this);
	#targetElement: HTMLElement | null = null;
	#contentElement: HTMLElement | null = null;
	readonly #overlayElements = new Set<HTMLElement>();
	#paused = false;
	/**
	 * Stays true once rendering has completed, until the page is taken down, so that pausing and
	 * resuming doesn't render a second time.
	 */
	#rendering = false;
	#timer: ReturnType<typeof setTimeout> | undefined;

	constructor(document: FakeReaderDocument, index: number, end: number) {
		this.#document = document;
		this.#index = index;
		this.#end = end;
	}

	/**
	 * Keeps the current state and only marks it as completed. Without a target it does nothing, so
	 * a late call after `remove` is harmless.
	 */
	completeRendering(): void {
		if (this.#targetElement) {
			this.#state.publish(this.getState(), true);
		}
	}

	/** Like a real page, it begins nothing while it is paused, but ends what it has begun. */
	#render(): void {
		if (!this.#targetElement || this.#paused || this.#rendering) {
			return;
		}
		this.#rendering = true;
		const { renderingTimeMs = 0 } = this.#document.options;
		// Infinity must not reach `setTimeout`, which would fire almost at once. Such a page waits
		// for a call from outside.
		if (renderingTimeMs === 0) {
			this.completeRendering();
		} else if (renderingTimeMs < Number.POSITIVE_INFINITY) {
			this.#timer = setTimeout(() => this.completeRendering(), renderingTimeMs);
		}
	}

	/**
	 * Stops the timer, else an earlier rendering could complete in the name of the next one. The
	 * overlay elements leave the DOM but stay in the set, and `renderTo` appends them again.
	 */
	#takeDown(): void {
		clearTimeout(this.#timer);
		this.#rendering = false;
		this.#contentElement?.remove();
		for (const element of this.#overlayElements) {
			element.remove();
		}
		this.#targetElement = null;
	}

	renderTo(element: HTMLElement): void {
		this.#takeDown();
		this.#targetElement = element;
		// Tests without a page of the browser pass an empty record.
		this.#contentElement = element.ownerDocument?.createElement("p") ?? null;
		if (this.#contentElement) {
			this.#contentElement.textContent = String(this);
			element.append(this.#contentElement, ...this.#overlayElements);
		}
		// Comes before rendering, which may complete within the same call: the incomplete state
		// has to be published first.
		this.#state.publish(RenderableState.ATTACHED_TO_DOM, false);
		this.#render();
	}

	remove(): void {
		if (this.getState() !== RenderableState.DESTROYED) {
			this.#takeDown();
			this.#state.publish(RenderableState.CREATED, false);
		}
	}

	destroy(): void {
		// Takes the page down first, so CREATED is published before DESTROYED. The listeners are
		// cleared last, else they would miss both.
		this.remove();
		this.#state.publish(RenderableState.DESTROYED, false);
		this.#state.clearListeners();
	}

	setVisible(visible: boolean): void {
		if (!this.#targetElement) {
			throw new Error("The page is not rendered.");
		}
		const state = visible ? RenderableState.VISIBLE : RenderableState.ATTACHED_TO_DOM;
		// Visibility and completion are independent, so the completed flag is passed on as it was.
		this.#state.publish(state, this.isRenderingCompleted());
	}

	/**
	 * Resuming starts a rendering that was held back. Pausing leaves a running timer alone.
	 */
	setRenderingPaused(paused: boolean): void {
		this.#paused = paused;
		this.#render();
	}

	createOverlayElement = (style: ElementStyle): HTMLElement => {
		const element = globalThis.document.createElement("div");
		Object.assign(element.style, style);
		// Remembered even without a target, so an overlay made before rendering appears with the
		// next `renderTo`.
		this.#overlayElements.add(element);
		this.#targetElement?.append(element);
		return element;
	};
	destroyOverlayElement = (element: HTMLElement) => {
		this.#overlayElements.delete(element);
		element.remove();
	};
	/**
	 * The offset counts from the top of this page: 400 on the page with index 2 gives page 2.5.
	 */
	fetchContentLocationByTopOffset = async (top: number) =>
		FakeContentLocation.create(this.#document, this.#index + top / pageHeight);
	/**
	 * The offsets count from the top of the document: 800 to 1600 gives the range from page 1 to
	 * page 2.
	 */
	fetchContentRangeByTopOffsets = async (top: number, bottom: number) =>
		FakeContentLocation.create(this.#document, top / pageHeight, bottom / pageHeight);
	fetchContentRangesByTopOffsets = async ([a, b, c, d]: readonly [number, number, number, number]) => ({
		previous: await this.fetchContentRangeByTopOffsets(a, b),
		visible: await this.fetchContentRangeByTopOffsets(b, c),
		next: await this.fetchContentRangeByTopOffsets(c, d),
	});
	fetchOverlayRectsForContentLocation = async (location: IContentLocation): Promise<OverlayRects> =>
		this.#document.options.measure?.(String(location)) ?? { collapsed: false, rects: [] };
	fetchRectsForVisibleContent = async (location: IContentLocation) =>
		new VisibleContentRects(null, location, []);
	focusOnContentLocation = async () => {};
	getPageFragmentationContext = () => {
		const end = this.#document.options.pages ?? 1;
		// Offsets are in the document: the page with index 2 reaches from 1600 to 2400. A fixed
		// page has no such context.
		return this.#document.isReflowable()
			? {
					getDocumentHeight: () => end * pageHeight,
					getDocumentWidth: () => 600,
					getEndOffset: () => this.#end * pageHeight,
					getPageFlowDirection: () => PageFlowDirection.TB,
					getStartOffset: () => this.#index * pageHeight,
				}
			: null;
	};
	getPageIndex = () => this.#index;
	getRangeContentLocation = () => FakeContentLocation.create(this.#document, this.#index, this.#end);
	getReaderDocument = () => this.#document;
	getSpreadSlot = () => this.#document.getSourceContentDocument().getPageSpreadSlot();
	getStartContentLocation = () => FakeContentLocation.create(this.#document, this.#index);
	getState = () => this.#state.getState();
	getTargetElement = () => this.#targetElement;
	isRenderingCompleted = () => this.#state.isRenderingCompleted();
	isRenderingPaused = () => this.#paused;
	addStateChangeListener = (listener: PageStateListener) => this.#state.addListener(listener);
	removeStateChangeListener = (listener: PageStateListener) => this.#state.removeListener(listener);
	toString = () => String(this.getStartContentLocation());
}
