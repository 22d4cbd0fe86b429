/*
 * Turns the click and dblclick events of a page's text frame into engine events on the reading
 * system's event bus. Listening starts in the constructor, on the frame's root element, and lasts
 * until destroy(). For each click the handler first works out the place on the page, then wraps it
 * in an event context, and emits the finished event last.
 */
import { BrowserDetector } from "../../core/platform/BrowserDetector.ts";
import { MouseEngineEvent } from "../../engine/events/inputEvents.ts";
import { createFrameMouseEventRecord } from "../../engine/input/frameEventRecord.ts";
import { addIosClickListeners } from "../../engine/input/iosClickWorkaround.ts";
import { createFrameEventContext, createPointerLocation, emitEngineEvent } from "./frameEvents.ts";
import type { FrameWindow, TextLayerParts } from "./PdfTextLayerFrame.ts";

/** Reports clicks on the page. */
export class PdfTextLayerClickHandler {
	readonly #window: FrameWindow;
	readonly #parts: TextLayerParts;
	readonly #removeIosListeners: (() => void) | null;

	constructor(frameWindow: FrameWindow, parts: TextLayerParts) {
		this.#window = frameWindow;
		this.#parts = parts;
		const { body, documentElement } = frameWindow.document;
		documentElement.addEventListener("click", this);
		documentElement.addEventListener("dblclick", this);
		// Null on other platforms, where destroy() then has nothing more to undo. The iOS
		// listeners go on the body, not on the root that the two listeners above use.
		this.#removeIosListeners = BrowserDetector.isIosDevice()
			? addIosClickListeners(body, BrowserDetector.getIosMajorVersion())
			: null;
	}

	destroy(): void {
		const { documentElement } = this.#window.document;
		documentElement?.removeEventListener("click", this);
		documentElement?.removeEventListener("dblclick", this);
		this.#removeIosListeners?.();
	}

	handleEvent(event: Event): void {
		const { type } = event;
		if (type === "click" || type === "dblclick") {
			const click = event as MouseEvent;
			const location = createPointerLocation(click, this.#window, this.#parts);
			const context = createFrameEventContext(this.#window, this.#parts, location);
			emitEngineEvent(new MouseEngineEvent(type, createFrameMouseEventRecord(click, context)), this.#parts);
		}
	}
}
