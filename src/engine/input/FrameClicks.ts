/*
 * Listens for clicks and double clicks on the root element of a frame from construction until
 * destroy(). Each one is located, turned into an engine event and emitted, and then handed to the
 * callback along with its DOM target.
 */
import { bodyOf, rootOf } from "../../core/dom/documentMembers.ts";
import { BrowserDetector } from "../../core/platform/BrowserDetector.ts";
import { MouseEngineEvent } from "../events/inputEvents.ts";
import {
	createFrameEventContext,
	emitEngineEvent,
	type FrameContent,
	type FrameListener,
} from "./frameContent.ts";
import { createFrameMouseEventRecord } from "./frameEventRecord.ts";
import { addIosClickListeners } from "./iosClickWorkaround.ts";

/** Reports clicks in a frame. */
export class FrameClicks implements FrameListener {
	readonly #content: FrameContent;
	readonly #onReported: (event: MouseEngineEvent, target: EventTarget | null) => void;
	/**
	 * Kept from the constructor, so that destroy() takes the listeners off the same element even
	 * if the document has another root by then. Null if there was no root, and then nothing is
	 * listened to.
	 */
	readonly #root: Element | null;
	readonly #removeIosListeners: (() => void) | null;

	/** `onReported` is called after every other listener has heard of the click. */
	constructor(
		content: FrameContent,
		onReported: (event: MouseEngineEvent, target: EventTarget | null) => void = () => {},
	) {
		this.#content = content;
		this.#onReported = onReported;
		const { document } = content.window;
		this.#root = rootOf(document);
		this.#root?.addEventListener("click", this);
		this.#root?.addEventListener("dblclick", this);
		const body = bodyOf(document);
		// Stays null without a body or on other platforms, and destroy() then has nothing to undo.
		this.#removeIosListeners =
			body && BrowserDetector.isIosDevice()
				? addIosClickListeners(body, BrowserDetector.getIosMajorVersion())
				: null;
	}

	destroy(): void {
		this.#root?.removeEventListener("click", this);
		this.#root?.removeEventListener("dblclick", this);
		this.#removeIosListeners?.();
	}

	handleEvent(event: Event): void {
		const click = event as MouseEvent;
		const context = createFrameEventContext(this.#content, click, this.#content.locate(click));
		const engineEvent = new MouseEngineEvent(
			event.type === "dblclick" ? "dblclick" : "click",
			createFrameMouseEventRecord(click, context),
		);
		emitEngineEvent(engineEvent, this.#content.context);
		// The DOM target is passed separately, as the node that was really hit in the frame.
		this.#onReported(engineEvent, event.target);
	}
}
