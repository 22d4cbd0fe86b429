import { LumestraErrorType } from "../../core/errors/LumestraError.ts";
import { logFailure } from "../../core/logging/logFailure.ts";
import { ContextMenuBlocker, DragStartBlocker } from "../../engine/input/blockingBehaviours.ts";
import type { IRenderableDocumentContext } from "../../engine/view/renderableTypes.ts";
import type {
	PdfPageProxy,
	PdfTextContent,
	PdfTextLayerTask,
	PdfViewport,
} from "../library/pdfLibraryTypes.ts";
import { PdfFormatAdapterError } from "../PdfFormatAdapterError.ts";
import type { PdfReaderDocument } from "../PdfReaderDocument.ts";
import type { PagePlaces } from "../page/PagePlaces.ts";
import { createFrameMarkup, setTextLayerScale, textLayerClass } from "./frameDocument.ts";
import { PdfTextLayerClickHandler } from "./PdfTextLayerClickHandler.ts";
import { PdfTextLayerCopyHandler } from "./PdfTextLayerCopyHandler.ts";
import { PdfTextLayerKeyHandler } from "./PdfTextLayerKeyHandler.ts";
import { PdfTextLayerSelectionHandler } from "./PdfTextLayerSelectionHandler.ts";
import { createPointerHandler, type PdfTextLayerInputHandler } from "./pointerHandlers.ts";

export interface TextLayerParts {
	context: IRenderableDocumentContext;
	page: PdfPageProxy;
	places: PagePlaces;
	readerDocument: PdfReaderDocument;
	/** Its pixels are those of the frame. */
	viewport: PdfViewport;
	/** The text is in place. */
	onReady(): void;
}

export type FrameWindow = NonNullable<Document["defaultView"]>;

/** Invisible text over the page's picture, in a frame, for selecting, copying and reading aloud. */
export class PdfTextLayerFrame {
	readonly element: HTMLIFrameElement;
	readonly #parts: TextLayerParts;
	#isLoaded = false;
	#isVisible = false;
	#isDestroyed = false;
	#isFilled = false;
	#pendingTextContent: PdfTextContent | null = null;
	#task: PdfTextLayerTask | null = null;
	#pointerHandler: PdfTextLayerInputHandler | null = null;
	/** What else listens inside the frame. */
	#handlers: { destroy(): void }[] = [];

	constructor(document: Document, parts: TextLayerParts) {
		this.#parts = parts;
		const { width, height } = parts.viewport;
		this.element = document.createElement("iframe");
		Object.assign(this.element.style, {
			position: "absolute",
			left: "0",
			top: "0",
			width: `${Math.ceil(width)}px`,
			height: `${Math.ceil(height)}px`,
			border: "0",
			visibility: "hidden",
		});
		this.element.srcdoc = createFrameMarkup();
		this.element.addEventListener("load", this, true);
	}

	/** Null until the frame's document is there. */
	getLoadedFrame(): HTMLIFrameElement | null {
		return this.#isLoaded && this.element.contentDocument ? this.element : null;
	}

	setVisible(isVisible: boolean): void {
		this.element.style.visibility = isVisible ? "visible" : "hidden";
		this.#isVisible = isVisible;
		if (isVisible) {
			this.#pointerHandler?.show?.();
		}
		if (this.#isFilled) {
			this.#updateAccessibility();
		}
	}

	/** Puts the text in place, now or as soon as the frame is ready for it. */
	async setTextContent(textContent: PdfTextContent): Promise<void> {
		if (this.#isLoaded) {
			await this.#fill(textContent);
		} else {
			this.#pendingTextContent = textContent;
		}
	}

	handleEvent(): void {
		// A frame that is moved in the page loads again, without its text.
		this.element.removeEventListener("load", this, true);
		this.#isLoaded = true;
		const { contentWindow, contentDocument } = this.element;
		if (contentWindow && contentDocument) {
			this.#listen(contentDocument.defaultView ?? window, contentDocument);
		}
		if (this.#pendingTextContent) {
			this.#fill(this.#pendingTextContent).catch(logFailure);
			this.#pendingTextContent = null;
		}
	}

	destroy(): void {
		if (this.#isDestroyed) {
			return;
		}
		this.#isDestroyed = true;
		this.element.removeEventListener("load", this, true);
		this.#pointerHandler?.destroy();
		for (const handler of this.#handlers) {
			handler.destroy();
		}
		this.#handlers = [];
		this.#task?.cancel();
		this.#pendingTextContent = null;
		this.element.remove();
	}

	#listen(frameWindow: FrameWindow, document: Document): void {
		const options = this.#parts.readerDocument.getReaderPublication().getCurrentOptions();
		this.#pointerHandler = createPointerHandler(frameWindow, this.#parts);
		if (this.#isVisible) {
			this.#pointerHandler.show?.();
		}
		this.#handlers = [
			new PdfTextLayerClickHandler(frameWindow, this.#parts),
			new PdfTextLayerKeyHandler(frameWindow, this.#parts),
			new PdfTextLayerCopyHandler(document, this.#parts.readerDocument),
		];
		if (options.preventDefaultContextMenu) {
			this.#handlers.push(new ContextMenuBlocker(document.documentElement));
		}
		if (options.preventDragAndDropActions) {
			this.#handlers.push(new DragStartBlocker(document.documentElement));
		}
	}

	async #fill(textContent: PdfTextContent): Promise<void> {
		const document = this.element.contentDocument;
		if (this.#task || this.#isDestroyed) {
			throw new PdfFormatAdapterError(LumestraErrorType.ABORTED);
		}
		const container = document?.querySelector<HTMLElement>(`.${textLayerClass}`);
		if (!document || !container) {
			return;
		}
		const { page, readerDocument, viewport, onReady } = this.#parts;
		this.#handlers.push(new PdfTextLayerSelectionHandler(document, this.#parts));
		setTextLayerScale(container, viewport, page.userUnit);
		const library = readerDocument.getReaderPublication().getSourcePublication().getPdfLibrary();
		this.#task = library.renderTextLayer({ textContent, container, viewport });
		try {
			await this.#task.promise;
		} catch (error) {
			throw this.#isDestroyed ? new PdfFormatAdapterError(LumestraErrorType.ABORTED) : error;
		}
		if (!this.#isDestroyed) {
			this.#isFilled = true;
			this.#updateAccessibility();
			onReady();
		}
	}

	/** Screen readers must find the text of the shown page only. */
	#updateAccessibility(): void {
		const body = this.element.contentDocument?.body;
		if (this.#isVisible) {
			body?.removeAttribute("aria-hidden");
			body?.setAttribute("tabindex", "-1");
		} else {
			body?.setAttribute("aria-hidden", "true");
			body?.removeAttribute("tabindex");
		}
	}
}
