import { ReaderDocumentEventState } from "../../core/readingsystem/engineEventEnumerations.ts";
import { MouseEngineEvent } from "../events/inputEvents.ts";
import type { InputSource, InputSourceParts } from "./inputSources.ts";

/** A click that the page has dealt with is none of the reader view's. */
export class ClickInputSource implements InputSource {
	readonly #parts: InputSourceParts;

	constructor(parts: InputSourceParts) {
		this.#parts = parts;
	}

	enable(): void {
		this.#parts.listenerTarget.addEventListener("click", this);
		this.#parts.listenerTarget.addEventListener("dblclick", this);
	}

	disable(): void {
		this.#parts.listenerTarget.removeEventListener("click", this);
		this.#parts.listenerTarget.removeEventListener("dblclick", this);
	}

	handleEvent(event: Event): void {
		if (event.defaultPrevented) {
			return;
		}
		const { readerView, dispatcher } = this.#parts;
		const {
			buttons,
			cancelable,
			clientX,
			clientY,
			ctrlKey,
			isTrusted,
			metaKey,
			pageX,
			pageY,
			screenX,
			screenY,
		} = event as MouseEvent;
		const engineEvent = new MouseEngineEvent(
			event.type === "dblclick" ? "dblclick" : "click",
			{
				buttons,
				cancelable,
				clientX,
				clientY,
				ctrlKey,
				isTrusted,
				mediaResource: null,
				metaKey,
				pageX,
				pageY,
				readerDocumentEventState: ReaderDocumentEventState.NOT_PROCESSED,
				readerView,
				screenX,
				screenY,
				target: dispatcher.getEngineEventTargetForTopFrameEvent(event.target),
				userGenerated: isTrusted,
			},
			event,
		);
		readerView.getReadingSystemEngine().getEventBus().emit(engineEvent);
	}
}
