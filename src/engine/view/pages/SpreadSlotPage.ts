/*
 * Wraps a document page so that it can tell which place of the spread it takes, and passes the
 * other calls on to that page. The wrapper adds work of its own at three points: state listeners
 * are replaced by functions that report the wrapper, rendering first aligns the target element for
 * the slot, and destroying also empties the listener map. Code that needs the inner object has to
 * unwrap it, because the wrapper is not an instance of the inner page's class.
 */
import type { PageSpreadSlot } from "../../../core/publication/enumerations.ts";
import type { RenderableState } from "../../../core/readingsystem/viewEnumerations.ts";
import type { IContentLocation } from "../../contracts/content.ts";
import type { IReaderDocument } from "../../contracts/publication.ts";
import type {
	ElementStyle,
	FocusOptions,
	IPageFragmentationContext,
	IRenderableDocumentPage,
	OverlayRects,
	PageStateListener,
	TopOffsets,
} from "../renderableTypes.ts";
import type { NavigationContentRanges } from "../rendererTypes.ts";
import { setSpreadAlignment } from "../spreadAlignment.ts";
import type { VisibleContentRects } from "../VisibleContentRects.ts";

/** A page in the place of the spread that the page stream gave it. */
export class SpreadSlotPage implements IRenderableDocumentPage {
	readonly page: IRenderableDocumentPage;
	/**
	 * Called again for each request and not cached here, so two calls may give different slots if
	 * what it depends on has changed.
	 */
	readonly #decideSpreadSlot: () => PageSpreadSlot;
	/** The page calls its listeners with itself; those of the wrapper must hear of the wrapper. */
	readonly #listeners = new Map<PageStateListener, PageStateListener>();

	/** The slot is decided when somebody asks for it: pages are also loaded only to be counted. */
	constructor(page: IRenderableDocumentPage, decideSpreadSlot: () => PageSpreadSlot) {
		this.page = page;
		this.#decideSpreadSlot = decideSpreadSlot;
	}

	getSpreadSlot(): PageSpreadSlot {
		return this.#decideSpreadSlot();
	}

	/**
	 * Adding a listener twice has no effect the second time. Without the check, a second inner
	 * function would overwrite the first in the map, and the first could no longer be removed from
	 * the page.
	 */
	addStateChangeListener(listener: PageStateListener): void {
		if (!this.#listeners.has(listener)) {
			// Ignores the page that the inner page passes and hands over the wrapper instead, so
			// listeners can compare it with the object they registered on.
			const inner = () => listener(this);
			this.#listeners.set(listener, inner);
			this.page.addStateChangeListener(inner);
		}
	}

	removeStateChangeListener(listener: PageStateListener): void {
		// The page knows the inner function and not the listener itself, so the map has to supply
		// the function to remove. A listener that was never added is ignored.
		const inner = this.#listeners.get(listener);
		if (inner) {
			this.#listeners.delete(listener);
			this.page.removeStateChangeListener(inner);
		}
	}

	createOverlayElement(style: ElementStyle): HTMLElement {
		return this.page.createOverlayElement(style);
	}

	destroy(): void {
		// The map is cleared last, so a listener that removes itself while the page is being
		// destroyed is still found.
		this.page.destroy();
		this.#listeners.clear();
	}

	destroyOverlayElement(element: HTMLElement): void {
		this.page.destroyOverlayElement(element);
	}

	fetchContentLocationByTopOffset(
		top: number,
		chooseLocationAfterElement?: boolean,
		findShallowestContentLocation?: boolean,
	): Promise<IContentLocation | null> {
		return this.page.fetchContentLocationByTopOffset(
			top,
			chooseLocationAfterElement,
			findShallowestContentLocation,
		);
	}

	fetchContentRangeByTopOffsets(top: number, bottom: number): Promise<IContentLocation | null> {
		return this.page.fetchContentRangeByTopOffsets(top, bottom);
	}

	fetchContentRangesByTopOffsets(offsets: TopOffsets): Promise<NavigationContentRanges> {
		return this.page.fetchContentRangesByTopOffsets(offsets);
	}

	fetchOverlayRectsForContentLocation(location: IContentLocation): Promise<OverlayRects> {
		return this.page.fetchOverlayRectsForContentLocation(location);
	}

	fetchRectsForVisibleContent(
		location: IContentLocation,
		options?: { includeNodeData?: boolean | undefined },
	): Promise<VisibleContentRects> {
		return this.page.fetchRectsForVisibleContent(location, options);
	}

	focusOnContentLocation(location: IContentLocation, options: FocusOptions): Promise<void> {
		return this.page.focusOnContentLocation(location, options);
	}

	getPageFragmentationContext(): IPageFragmentationContext | null {
		return this.page.getPageFragmentationContext();
	}

	getPageIndex(): number {
		return this.page.getPageIndex();
	}

	getRangeContentLocation(): IContentLocation {
		return this.page.getRangeContentLocation();
	}

	getReaderDocument(): IReaderDocument {
		return this.page.getReaderDocument();
	}

	getStartContentLocation(): IContentLocation {
		return this.page.getStartContentLocation();
	}

	getState(): RenderableState {
		return this.page.getState();
	}

	getTargetElement(): HTMLElement | null {
		return this.page.getTargetElement();
	}

	isRenderingCompleted(): boolean {
		return this.page.isRenderingCompleted();
	}

	isRenderingPaused(): boolean {
		return this.page.isRenderingPaused();
	}

	remove(): void {
		this.page.remove();
	}

	renderTo(element: HTMLElement): void {
		// The slot is decided here at the latest, and the element is aligned before the page puts
		// its content there.
		setSpreadAlignment(element, this.getSpreadSlot());
		this.page.renderTo(element);
	}

	setRenderingPaused(paused: boolean): void {
		this.page.setRenderingPaused(paused);
	}

	setVisible(visible: boolean): void {
		this.page.setVisible(visible);
	}
}

/** The document's own page, for those who need what only its class offers. */
export function unwrapSpreadSlotPage(page: IRenderableDocumentPage): IRenderableDocumentPage {
	// Takes off one layer. A page that isn't wrapped comes back as it is, so callers needn't check
	// first.
	return page instanceof SpreadSlotPage ? page.page : page;
}
