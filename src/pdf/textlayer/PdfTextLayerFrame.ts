/*
 * Lays a transparent text layer over a drawn page, inside an iframe, and ties the input listeners
 * to that frame. The frame's load event and the page's text may come in either order: text that
 * comes first is kept until the load. The PDF library then renders it, and onReady() is called
 * when that has succeeded. The caller has to put the element into the page, since an iframe does
 * not load before that. A frame takes one load and one filling, and destroy() ends both.
 */
import { LumestraErrorType } from "../../core/errors/LumestraError.ts";
import { logFailure } from "../../core/logging/logFailure.ts";
import { ContextMenuBlocker, DragStartBlocker } from "../../engine/input/blockingBehaviours.ts";
import { FrameClicks } from "../../engine/input/FrameClicks.ts";
import { FrameCopies } from "../../engine/input/FrameCopies.ts";
import { FrameKeys } from "../../engine/input/FrameKeys.ts";
import { FramePointers } from "../../engine/input/FramePointers.ts";
import { FrameSelection } from "../../engine/input/FrameSelection.ts";
import type { FrameListener, FrameWindow } from "../../engine/input/frameContent.ts";
import { applyTouchAction } from "../../engine/input/inputSources.ts";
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
import { createPageFrameContent } from "./pageFrameContent.ts";
import { SelectionFence } from "./SelectionFence.ts";
import { streamTextContent } from "./streamTextContent.ts";

/**
 * What the frame and its listeners share about one page. The same object is handed on to the
 * helpers that locate and report input.
 */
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

/** Invisible text over the page's picture, in a frame, for selecting, copying and reading aloud. */
export class PdfTextLayerFrame {
	readonly element: HTMLIFrameElement;
	readonly #parts: TextLayerParts;
	/**
	 * Set at the first load event and not cleared again. It decides whether text is rendered at
	 * once or kept in #pendingTextContent.
	 */
	#isLoaded = false;
	#isVisible = false;
	#isDestroyed = false;
	/**
	 * True once the library has finished. Until then the body keeps the aria-hidden that it has
	 * from the frame's markup.
	 */
	#isFilled = false;
	#pendingTextContent: PdfTextContent | null = null;
	/**
	 * Stays set when the rendering is over, so that #fill can refuse a second text.
	 */
	#task: PdfTextLayerTask | null = null;
	#listeners: FrameListener[] = [];

	constructor(document: Document, parts: TextLayerParts) {
		this.#parts = parts;
		const { width, height } = parts.viewport;
		this.element = document.createElement("iframe");
		// The size is rounded up so that the frame covers the whole viewport: a width of 612.4
		// gives 613px.
		Object.assign(this.element.style, {
			position: "absolute",
			left: "0",
			top: "0",
			width: `${Math.ceil(width)}px`,
			height: `${Math.ceil(height)}px`,
			border: "0",
			// Slow phones show the page before the frame listens: until then the page beneath hears the taps.
			pointerEvents: "none",
			visibility: "hidden",
		});
		this.element.srcdoc = createFrameMarkup();
		this.element.addEventListener("load", this, true);
	}

	/** Null until the frame's document is there. */
	getLoadedFrame(): HTMLIFrameElement | null {
		return this.#isLoaded && this.element.contentDocument ? this.element : null;
	}

	/**
	 * The listeners are told at each call with true, even if the frame was visible before. The
	 * accessibility attributes wait for the text; #fill sets them from #isVisible when it is done.
	 */
	setVisible(isVisible: boolean): void {
		this.element.style.visibility = isVisible ? "visible" : "hidden";
		this.#isVisible = isVisible;
		if (isVisible) {
			this.#tellShown();
		}
		if (this.#isFilled) {
			this.#updateAccessibility();
		}
	}

	/** Puts the text in place, now or as soon as the frame is ready for it. */
	async setTextContent(textContent: PdfTextContent): Promise<void> {
		// Waiting here hands a failure to the caller. Text that is kept for later fails after the
		// caller's promise has resolved, so handleEvent logs that failure instead. A second text
		// before the load replaces the first.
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
			// The empty string removes the inline "none" of the constructor. This comes after the
			// listeners are in place, so that no tap goes to a frame that does not hear it yet.
			this.element.style.pointerEvents = "";
		}
		if (this.#pendingTextContent) {
			this.#fill(this.#pendingTextContent).catch(logFailure);
			// The call above already has the text as its argument, so the field can be emptied
			// while the rendering still runs.
			this.#pendingTextContent = null;
		}
	}

	destroy(): void {
		if (this.#isDestroyed) {
			return;
		}
		// Set before the task is cancelled, because #fill looks at it to tell a cancelled
		// rendering from a real failure.
		this.#isDestroyed = true;
		this.element.removeEventListener("load", this, true);
		for (const listener of this.#listeners) {
			listener.destroy();
		}
		this.#listeners = [];
		this.#task?.cancel();
		this.#pendingTextContent = null;
		this.element.remove();
	}

	/**
	 * The two options for blocking are read once, here: a later change does not reach a frame that
	 * has loaded. The copy listener gets a function instead, which reads the current options at
	 * each call.
	 */
	#listen(frameWindow: FrameWindow, { documentElement }: Document): void {
		const { context, readerDocument } = this.#parts;
		const getOptions = () => readerDocument.getReaderPublication().getCurrentOptions();
		const { preventDefaultContextMenu, preventDragAndDropActions } = getOptions();
		const content = createPageFrameContent(frameWindow, this.#parts);
		applyTouchAction(documentElement, context.getRendererRuntime());
		this.#listeners = [
			new FramePointers(content),
			new FrameClicks(content),
			new FrameKeys(content),
			new FrameCopies(frameWindow, () => getOptions().clipboardOptions),
			new FrameSelection(content),
			new SelectionFence(frameWindow.document),
			...(preventDefaultContextMenu ? [new ContextMenuBlocker(documentElement)] : []),
			...(preventDragAndDropActions ? [new DragStartBlocker(documentElement)] : []),
		];
		// setVisible(true) may have come before the load, when there was no listener to tell.
		if (this.#isVisible) {
			this.#tellShown();
		}
	}

	#tellShown(): void {
		for (const listener of this.#listeners) {
			listener.show?.();
		}
	}

	/**
	 * Rejects with ABORTED if the frame was filled before or is destroyed. If the frame has no
	 * document or no layer element, it returns quietly and onReady() is not called.
	 */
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
		// The font sizes in the frame's styles are calculated from this scale. A viewport scale of
		// 1.5 and a user unit of 2 give 3.
		setTextLayerScale(container, viewport, page.userUnit);
		const library = readerDocument.getReaderPublication().getSourcePublication().getPdfLibrary();
		this.#task = library.renderTextLayer({
			textContent: streamTextContent(textContent),
			container,
			viewport,
		});
		try {
			await this.#task.promise;
		} catch (error) {
			// After destroy() any failure counts as the cancelling; before it the library's own
			// error goes on unchanged.
			throw this.#isDestroyed ? new PdfFormatAdapterError(LumestraErrorType.ABORTED) : error;
		}
		// destroy() may have run during the wait, and then the owner must not hear that the text
		// is ready.
		if (!this.#isDestroyed) {
			this.#isFilled = true;
			this.#updateAccessibility();
			onReady();
		}
	}

	/** Screen readers must find the text of the shown page only. */
	#updateAccessibility(): void {
		const body = this.element.contentDocument?.body;
		// A tabindex of -1 lets a script focus the body without making it a stop for the tab key.
		if (this.#isVisible) {
			body?.removeAttribute("aria-hidden");
			body?.setAttribute("tabindex", "-1");
		} else {
			body?.setAttribute("aria-hidden", "true");
			body?.removeAttribute("tabindex");
		}
	}
}
