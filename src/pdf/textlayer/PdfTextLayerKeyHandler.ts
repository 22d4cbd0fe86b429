/*
 * Passes the keydown and keyup events of a page's frame window to the engine's keyboard
 * dispatcher, from the constructor until destroy(). A key has no position, so the event's target
 * carries the reader document's own location. The dispatcher is also told whether the default
 * action was already prevented and whether the event is trusted.
 */
import { getReaderDocumentEventState } from "../../engine/input/inputSources.ts";
import { createPageEventTarget } from "./frameEvents.ts";
import type { FrameWindow, TextLayerParts } from "./PdfTextLayerFrame.ts";

/** Reports keys that are pressed while the page has the focus. */
export class PdfTextLayerKeyHandler {
	readonly #window: FrameWindow;
	readonly #parts: TextLayerParts;

	constructor(frameWindow: FrameWindow, parts: TextLayerParts) {
		this.#window = frameWindow;
		this.#parts = parts;
		frameWindow.addEventListener("keydown", this);
		frameWindow.addEventListener("keyup", this);
	}

	destroy(): void {
		this.#window.removeEventListener("keydown", this);
		this.#window.removeEventListener("keyup", this);
	}

	handleEvent(event: Event): void {
		const { context, readerDocument } = this.#parts;
		context
			.getEngineEventDispatcher()
			.dispatchKeyboardEvent(
				event as KeyboardEvent,
				createPageEventTarget(readerDocument.getContentLocation()),
				getReaderDocumentEventState(event.defaultPrevented),
				event.isTrusted,
			);
	}
}
