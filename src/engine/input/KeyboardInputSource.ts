/*
 * Passes keydown and keyup from the runtime's listener target to the engine's dispatcher, together
 * with the engine target, the default-prevented state and the trusted flag.
 */
import { getReaderDocumentEventState, type InputSource, type InputSourceParts } from "./inputSources.ts";

export class KeyboardInputSource implements InputSource {
	readonly #parts: InputSourceParts;

	constructor(parts: InputSourceParts) {
		this.#parts = parts;
	}

	enable(): void {
		// The object itself is the listener, so disable can remove exactly what was added here.
		this.#parts.listenerTarget.addEventListener("keyup", this);
		this.#parts.listenerTarget.addEventListener("keydown", this);
	}

	disable(): void {
		this.#parts.listenerTarget.removeEventListener("keyup", this);
		this.#parts.listenerTarget.removeEventListener("keydown", this);
	}

	handleEvent(event: Event): void {
		const { dispatcher } = this.#parts;
		dispatcher.dispatchKeyboardEvent(
			event as KeyboardEvent,
			event.target && dispatcher.getEngineEventTargetForTopFrameEvent(event.target),
			getReaderDocumentEventState(event.defaultPrevented),
			event.isTrusted,
		);
	}
}
