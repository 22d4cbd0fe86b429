import type { FrameContent, FrameListener } from "./frameContent.ts";
import { getReaderDocumentEventState } from "./inputSources.ts";

/** Reports keys. A frame that has the focus may be hidden, and its keys are still meant for the reader. */
export class FrameKeys implements FrameListener {
	readonly #content: FrameContent;

	constructor(content: FrameContent) {
		this.#content = content;
		content.window.addEventListener("keydown", this);
		content.window.addEventListener("keyup", this);
	}

	destroy(): void {
		this.#content.window.removeEventListener("keydown", this);
		this.#content.window.removeEventListener("keyup", this);
	}

	handleEvent(event: Event): void {
		const content = this.#content;
		content.context
			.getEngineEventDispatcher()
			.dispatchKeyboardEvent(
				event as KeyboardEvent,
				content.identify(event, content.locate(event)).target,
				getReaderDocumentEventState(event.defaultPrevented),
				event.isTrusted,
			);
	}
}
