/*
 * Ties a frame view to the place that its page has in a chapter. The document answers questions
 * about index, spread slot, locations and fragmentation from one place object, handed over when it
 * is created. The fragmentation context, which is part of that place, holds the size of a document
 * and the offsets where a page starts and ends. Nothing is computed or checked here, so whoever
 * creates these objects has to supply values that fit together.
 */
import type { PageSpreadSlot } from "../../../core/publication/enumerations.ts";
import { PageFlowDirection } from "../../../core/readingsystem/viewEnumerations.ts";
import type { IContentLocation } from "../../../engine/contracts/content.ts";
import type { IPageFragmentationContext } from "../../../engine/view/renderableTypes.ts";
import type { IEpubLocatorContext } from "../../contracts.ts";
import { EpubRenderableDocument } from "../../documents/view/EpubRenderableDocument.ts";
import type { IframeDocumentView } from "../../documents/view/IframeDocumentView.ts";

/** Where a page lies in its chapter. */
export interface ReflowedPagePlace {
	readonly pageIndex: number;
	readonly spreadSlot: PageSpreadSlot;
	readonly startLocation: IContentLocation;
	readonly rangeLocation: IContentLocation;
	readonly fragmentationContext: IPageFragmentationContext;
}

/** A page that was cut from a chapter. */
export class EpubReflowedRenderableDocument extends EpubRenderableDocument {
	readonly #place: ReflowedPagePlace;

	constructor(view: IframeDocumentView, locatorContext: IEpubLocatorContext, place: ReflowedPagePlace) {
		// The private field exists only after this call returns. If the base constructor called
		// one of the getters overridden below, reading the field would throw a TypeError.
		super(view, locatorContext);
		this.#place = place;
	}

	override getPageFragmentationContext(): IPageFragmentationContext {
		return this.#place.fragmentationContext;
	}

	override getPageIndex(): number {
		return this.#place.pageIndex;
	}

	override getRangeContentLocation(): IContentLocation {
		return this.#place.rangeLocation;
	}

	override getSpreadSlot(): PageSpreadSlot {
		return this.#place.spreadSlot;
	}

	override getStartContentLocation(): IContentLocation {
		return this.#place.startLocation;
	}
}

export class EpubPageFragmentationContext implements IPageFragmentationContext {
	readonly #documentWidth: number;
	readonly #documentHeight: number;
	readonly #startOffset: number;
	readonly #endOffset: number;

	/**
	 * All four are plain numbers, so the compiler won't notice when two of them are swapped.
	 */
	constructor(documentWidth: number, documentHeight: number, startOffset: number, endOffset: number) {
		this.#documentWidth = documentWidth;
		this.#documentHeight = documentHeight;
		this.#startOffset = startOffset;
		this.#endOffset = endOffset;
	}

	getDocumentHeight(): number {
		return this.#documentHeight;
	}

	getDocumentWidth(): number {
		return this.#documentWidth;
	}

	getEndOffset(): number {
		return this.#endOffset;
	}

	getPageFlowDirection(): PageFlowDirection {
		// The same for every page, whatever its size and offsets.
		return PageFlowDirection.TB;
	}

	getStartOffset(): number {
		return this.#startOffset;
	}
}
