/*
 * Listens for both key events on the frame's window and passes them to the engine's dispatcher,
 * together with a target and location built from the element that the key was aimed at. There is
 * no show or hide here, so keys are reported from attach to detach.
 */
import { getReaderDocumentEventState } from "../../../engine/input/inputSources.ts";
import type { DocumentEngineEvents } from "./documentEngineEvents.ts";
import type { IElementBehaviour } from "./ElementBehaviourRegistry.ts";

/** Reports keys. A frame that has the focus may be hidden, and its keys are still meant for the reader. */
export class KeyboardBehaviour implements IElementBehaviour {
	readonly #window: Window;
	readonly #events: DocumentEngineEvents;

	constructor(frameWindow: Window, events: DocumentEngineEvents) {
		this.#window = frameWindow;
		this.#events = events;
	}

	attach(): void {
		// In the bubble phase, so `defaultPrevented` already tells what listeners deeper in the
		// document decided.
		this.#window.addEventListener("keydown", this);
		this.#window.addEventListener("keyup", this);
	}

	detach(): void {
		this.#window.removeEventListener("keydown", this);
		this.#window.removeEventListener("keyup", this);
	}

	handleEvent(event: Event): void {
		const { target, defaultPrevented, isTrusted } = event;
		this.#events.context
			.getEngineEventDispatcher()
			.dispatchKeyboardEvent(
				event as KeyboardEvent,
				this.#events.createTarget(target, this.#events.createLocation(target)),
				getReaderDocumentEventState(defaultPrevented),
				isTrusted,
			);
	}
}
