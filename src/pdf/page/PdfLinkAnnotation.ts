/*
 * Lays a box with an anchor over the rectangle of an annotation and turns a click on it into two
 * engine events: the mouse event at once, then a navigation intent that refers to it. The intent
 * may come later, since a destination inside the file has to be looked up asynchronously first,
 * while a URL only goes through the locator factory's parser. Nothing here moves the view itself,
 * and a failed lookup ends in the log.
 */
import type { Locator } from "../../core/locators/Locator.ts";
import { logFailure } from "../../core/logging/logFailure.ts";
import { ReaderDocumentEventState } from "../../core/readingsystem/engineEventEnumerations.ts";
import { NavigationIntentEngineEvent } from "../../engine/events/documentEvents.ts";
import { MouseEngineEvent } from "../../engine/events/inputEvents.ts";
import { emitEngineEvent } from "../../engine/input/frameContent.ts";
import type { IRenderableDocumentContext } from "../../engine/view/renderableTypes.ts";
import type {
	PdfAnnotation,
	PdfDocumentProxy,
	PdfPageProxy,
	PdfViewport,
} from "../library/pdfLibraryTypes.ts";
import { fetchDestinationPageIndex } from "../location/PdfPagePosition.ts";
import { edgesOf } from "../PdfFragmentSelector.ts";
import type { PdfReaderDocument } from "../PdfReaderDocument.ts";
import { createPageEventTarget } from "../textlayer/pageFrameContent.ts";

export interface PdfLinkParts {
	context: IRenderableDocumentContext;
	document: PdfDocumentProxy;
	page: PdfPageProxy;
	readerDocument: PdfReaderDocument;
	/** The one that the page's text is laid out with. */
	textViewport: PdfViewport;
}

/** A link: an invisible element over its text that tells where the reader wants to go. */
export class PdfLinkAnnotation {
	readonly #annotation: PdfAnnotation;
	readonly #parts: PdfLinkParts;
	readonly #box: HTMLElement;

	constructor(annotation: PdfAnnotation, parts: PdfLinkParts, layer: HTMLElement) {
		this.#annotation = annotation;
		this.#parts = parts;
		this.#box = layer.ownerDocument.createElement("div");
		placeOver(this.#box, annotation, parts.textViewport);
		const link = layer.ownerDocument.createElement("a");
		// The engine decides where to go; the platform must not.
		link.href = "javascript:void(0)";
		link.setAttribute("aria-label", annotation.overlaidText ?? "");
		Object.assign(link.style, { display: "block", width: "100%", height: "100%" });
		// The object itself is the listener, so destroy() can remove it without having kept a
		// bound function.
		this.#box.addEventListener("click", this);
		this.#box.append(link);
		layer.append(this.#box);
	}

	/**
	 * Only stops listening. The box stays in the layer, which PageLinks removes as a whole.
	 */
	destroy(): void {
		this.#box.removeEventListener("click", this);
	}

	handleEvent(event: Event): void {
		const click = event as MouseEvent;
		const mouseEvent = this.#createMouseEvent(click);
		// The event goes out already prevented, in line with the DEFAULT_PREVENTED state it is
		// created with.
		mouseEvent.preventDefault();
		emitEngineEvent(mouseEvent, this.#parts.context);
		this.#navigate(mouseEvent, click.isTrusted).catch(logFailure);
	}

	#createMouseEvent(click: MouseEvent): MouseEngineEvent {
		const { buttons, clientX, clientY, ctrlKey, isTrusted, metaKey, screenX, screenY } = click;
		return new MouseEngineEvent(
			"click",
			{
				buttons,
				cancelable: true,
				clientX,
				clientY,
				ctrlKey,
				isTrusted,
				mediaResource: null,
				metaKey,
				pageX: clientX + window.scrollX,
				pageY: clientY + window.scrollY,
				readerDocumentEventState: ReaderDocumentEventState.DEFAULT_PREVENTED,
				readerView: this.#parts.context.getReaderView(),
				screenX,
				screenY,
				target: createPageEventTarget(this.#parts.readerDocument.getContentLocation()),
				userGenerated: isTrusted,
			},
			click,
		);
	}

	async #navigate(relatedEvent: MouseEngineEvent, isTrusted: boolean): Promise<void> {
		const { dest, url } = this.#annotation;
		const readerPublication = this.#parts.readerDocument.getReaderPublication();
		const locatorBuilder = readerPublication.getLocatorBuilder();
		// An annotation with both goes by dest; one with neither emits no intent.
		if (dest) {
			// A string names a destination. Anything else is resolved to a page index counted from
			// 0, while the locator takes a number counted from 1: index 4 gives 5.
			const locator =
				typeof dest === "string"
					? locatorBuilder.createNamedDestinationLocator(dest)
					: locatorBuilder.createHighlightLocator(
							(await fetchDestinationPageIndex(this.#parts.document, dest)) + 1,
						);
			const location = await readerPublication.fetchUnresolvedContentLocation(locator);
			this.#emitIntent(locator, location.getReaderDocuments()[0] ?? null, relatedEvent, false);
		} else if (url) {
			const locator = locatorBuilder.getLocatorFactory().parseLink(url);
			// A URL that the parser makes nothing of is dropped, and the click has then only sent
			// its mouse event.
			if (locator) {
				this.#emitIntent(locator, null, relatedEvent, isTrusted);
			}
		}
	}

	#emitIntent(
		locator: Locator,
		readerDocument: PdfReaderDocument | null,
		relatedEvent: MouseEngineEvent,
		isTrusted: boolean,
	): void {
		emitEngineEvent(
			new NavigationIntentEngineEvent({
				cancelable: true,
				isTrusted,
				locator,
				readerDocument,
				readerView: this.#parts.context.getReaderView(),
				relatedEvent,
				sourceReaderDocument: this.#parts.readerDocument,
			}),
			this.#parts.context,
		);
	}
}

/**
 * The two corners are converted one by one. PDF coordinates grow upward and the viewport may be
 * rotated, so the second corner can land above or left of the first; edgesOf() puts the edges in
 * order. Corners at (10, 90) and (60, 70) in the viewport give a width of 50 and a height of -20,
 * which become left 10, top 70, width 50 and height 20.
 */
function placeOver(element: HTMLElement, { rect }: PdfAnnotation, viewport: PdfViewport): void {
	const [ax = 0, ay = 0, bx = 0, by = 0] = rect;
	const [x = 0, y = 0] = viewport.convertToViewportPoint(ax, ay);
	const [x2 = 0, y2 = 0] = viewport.convertToViewportPoint(bx, by);
	const { left, top, right, bottom } = edgesOf({ x, y, width: x2 - x, height: y2 - y });
	// The layer lets pointer events through, so each box has to claim them for itself.
	Object.assign(element.style, {
		position: "absolute",
		left: `${left}px`,
		top: `${top}px`,
		width: `${right - left}px`,
		height: `${bottom - top}px`,
		pointerEvents: "auto",
	});
}
