/*
 * Fills a page's place with custom content and answers the questions of the page interface from
 * fixed values instead of measuring anything. renderTo() puts the content into the target,
 * setVisible() switches between attached and visible, remove() leads back to the created state,
 * and destroy() is final. Each of these steps is published through the shared page state, which
 * also holds the listeners. isFailureNotice() lets navigation tell a failed chapter from an
 * ordinary page.
 */
import { InternalError } from "../../../core/errors/InternalError.ts";
import type { PageSpreadSlot } from "../../../core/publication/enumerations.ts";
import { RenderableState } from "../../../core/readingsystem/viewEnumerations.ts";
import type { IContentLocation } from "../../contracts/content.ts";
import type { IReaderDocument } from "../../contracts/publication.ts";
import { EngineError, EngineErrorType } from "../../EngineError.ts";
import { applyStyles } from "../../support/elementUtilities.ts";
import type { CustomReaderViewContent } from "../CustomReaderViewContent.ts";
import { fillingStyle, PageOverlays } from "../PageOverlays.ts";
import { RenderablePageState } from "../RenderablePageState.ts";
import type {
	ElementStyle,
	IRenderableDocumentPage,
	OverlayRects,
	PageStateListener,
} from "../renderableTypes.ts";
import type { NavigationContentRanges } from "../rendererTypes.ts";
import { VisibleContentRects } from "../VisibleContentRects.ts";
import { unwrapSpreadSlotPage } from "./SpreadSlotPage.ts";

export interface CustomContentPageParts {
	content: CustomReaderViewContent;
	/** Only of a notice that loading failed: called whenever the reader gets to see it. */
	onFailureShown?: () => void;
	pageIndex: number;
	readerDocument: IReaderDocument;
	spreadSlot: PageSpreadSlot;
	/**
	 * Serves both as the start and as the whole range of the page.
	 */
	startContentLocation: IContentLocation;
}

/** A page without content of the publication: an empty side of a spread, or a notice that loading failed. */
export class CustomContentPage implements IRenderableDocumentPage {
	readonly #parts: CustomContentPageParts;
	readonly #state = new RenderablePageState(this);
	readonly #overlays = new PageOverlays();
	/**
	 * Set from renderTo() until the page is taken down, and null otherwise; setVisible() relies on
	 * this.
	 */
	#targetElement: HTMLElement | null = null;
	// The content gets an element of this page's own: other pages may show the same content in the same target.
	#contentElement: HTMLElement | null = null;
	#renderingPaused = false;

	constructor(parts: CustomContentPageParts) {
		this.#parts = parts;
	}

	/**
	 * The presence of the callback is the only mark of a notice, so an empty side of a spread must
	 * be made without one.
	 */
	isFailureNotice(): boolean {
		return this.#parts.onFailureShown !== undefined;
	}

	renderTo(element: HTMLElement): void {
		// A destroyed page can't come back: a late renderTo() is ignored without an error.
		if (this.getState() === RenderableState.DESTROYED) {
			return;
		}
		// Allows renderTo() to be called again without remove(): the page then moves to the new
		// target. It has to run before the target is stored, because it sets #targetElement to
		// null.
		this.#takeDown();
		this.#targetElement = element;
		// Created by the target's own document, which needn't be the global one.
		const contentElement = element.ownerDocument.createElement("div");
		applyStyles(contentElement, fillingStyle);
		element.append(contentElement);
		this.#overlays.attach(element);
		this.#contentElement = contentElement;
		this.#parts.content.renderTo(contentElement);
		// Nothing is awaited here, so rendering counts as completed as soon as the content is
		// attached.
		this.#state.publish(RenderableState.ATTACHED_TO_DOM, true);
	}

	remove(): void {
		if (this.getState() !== RenderableState.DESTROYED) {
			this.#takeDown();
			this.#state.publish(RenderableState.CREATED, false);
		}
	}

	destroy(): void {
		this.#takeDown();
		this.#overlays.destroy();
		// Passes on the last known completion: still true for a page destroyed while attached,
		// false after remove(). Listeners are cleared only afterwards, so that they hear of the
		// destruction.
		this.#state.publish(RenderableState.DESTROYED, this.isRenderingCompleted());
		this.#state.clearListeners();
	}

	/**
	 * Does no harm when nothing is attached, so renderTo(), remove() and destroy() can all begin
	 * with it. The content is removed from its element before that element leaves the target.
	 */
	#takeDown(): void {
		if (this.#contentElement) {
			this.#parts.content.removeFrom(this.#contentElement);
			this.#contentElement.remove();
			this.#contentElement = null;
		}
		this.#overlays.detach();
		this.#targetElement = null;
	}

	setVisible(visible: boolean): void {
		// Also throws after remove() or destroy(), since both clear the target.
		if (!this.#targetElement) {
			throw new InternalError("setVisible() called before renderTo()");
		}
		// Hiding leaves the content in the DOM, so showing it again needs no new renderTo().
		const state = visible ? RenderableState.VISIBLE : RenderableState.ATTACHED_TO_DOM;
		this.#state.publish(state, this.isRenderingCompleted());
		if (visible) {
			// Runs on each setVisible(true), even if the page was visible already, and after the
			// state was published.
			this.#parts.onFailureShown?.();
		}
	}

	/** There is nothing to hold back here, but the flag is part of what listeners watch. */
	setRenderingPaused(paused: boolean): void {
		if (paused !== this.#renderingPaused) {
			this.#renderingPaused = paused;
			this.#state.notify();
		}
	}

	isRenderingPaused(): boolean {
		return this.#renderingPaused;
	}

	isRenderingCompleted(): boolean {
		return this.#state.isRenderingCompleted();
	}

	getState(): RenderableState {
		return this.#state.getState();
	}

	addStateChangeListener(listener: PageStateListener): void {
		this.#state.addListener(listener);
	}

	removeStateChangeListener(listener: PageStateListener): void {
		this.#state.removeListener(listener);
	}

	createOverlayElement(style: ElementStyle): HTMLElement {
		// Before renderTo() there is no target to take a document from, so the global one is used.
		return this.#overlays.create(this.#targetElement?.ownerDocument ?? document, style);
	}

	destroyOverlayElement(element: HTMLElement): void {
		this.#overlays.destroyElement(element);
	}

	// The whole page stands for one location, so every height on it is that location.

	async fetchContentLocationByTopOffset(): Promise<IContentLocation | null> {
		return this.getStartContentLocation();
	}

	async fetchContentRangeByTopOffsets(): Promise<IContentLocation | null> {
		return this.getRangeContentLocation();
	}

	async fetchContentRangesByTopOffsets(): Promise<NavigationContentRanges> {
		// The page knows nothing of its neighbours, so only the visible range is filled.
		return { previous: null, visible: this.getRangeContentLocation(), next: null };
	}

	async fetchOverlayRectsForContentLocation(): Promise<OverlayRects> {
		return { collapsed: true, rects: [] };
	}

	async fetchRectsForVisibleContent(location: IContentLocation): Promise<VisibleContentRects> {
		return new VisibleContentRects(null, location, []);
	}

	async focusOnContentLocation(): Promise<void> {
		// Being async, this rejects the returned promise rather than throwing at the call.
		throw new EngineError(EngineErrorType.NO_FOCUSABLE_CONTENT_FOUND);
	}

	getPageFragmentationContext(): null {
		return null;
	}

	getPageIndex(): number {
		return this.#parts.pageIndex;
	}

	getRangeContentLocation(): IContentLocation {
		return this.#parts.startContentLocation;
	}

	getReaderDocument(): IReaderDocument {
		return this.#parts.readerDocument;
	}

	getSpreadSlot(): PageSpreadSlot {
		return this.#parts.spreadSlot;
	}

	getStartContentLocation(): IContentLocation {
		return this.#parts.startContentLocation;
	}

	getTargetElement(): HTMLElement | null {
		return this.#targetElement;
	}
}

export function isFailureNotice(page: IRenderableDocumentPage): boolean {
	// The page may sit inside a spread slot page, where instanceof alone would miss it. The class
	// isn't enough either, as empty sides of a spread share it; hence the second check.
	const documentPage = unwrapSpreadSlotPage(page);
	return documentPage instanceof CustomContentPage && documentPage.isFailureNotice();
}
