/*
 * Turns clicks and double clicks on the listener target into engine events on the event bus, then
 * ends a selected range if the click was not on an annotation. It listens only between enable()
 * and disable().
 */
import {
	EngineEventTargetFrameworkComponent,
	ReaderDocumentEventState,
} from "../../core/readingsystem/engineEventEnumerations.ts";
import { MouseEngineEvent } from "../events/inputEvents.ts";
import type { InputSource, InputSourceParts } from "./inputSources.ts";
import { copyMousePosition } from "./PointerTracking.ts";

/** A click that the page has dealt with is none of the reader view's. */
export class ClickInputSource implements InputSource {
	readonly #parts: InputSourceParts;

	constructor(parts: InputSourceParts) {
		this.#parts = parts;
	}

	enable(): void {
		// The object itself is the listener, so disable() can remove exactly what was added here,
		// and a second enable() adds nothing.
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
		const { readerView, dispatcher, properties } = this.#parts;
		const { cancelable, isTrusted } = event;
		const target = dispatcher.getEngineEventTargetForTopFrameEvent(event.target);
		// A click made by a script, as with element.click(), is not trusted and so does not count
		// as user generated.
		const engineEvent = new MouseEngineEvent(
			event.type === "dblclick" ? "dblclick" : "click",
			{
				...copyMousePosition(event as MouseEvent),
				cancelable,
				isTrusted,
				mediaResource: null,
				readerDocumentEventState: ReaderDocumentEventState.NOT_PROCESSED,
				readerView,
				target,
				userGenerated: isTrusted,
			},
			event,
		);
		// Comes before the selection is ended, so a listener called during emit() still finds the
		// range.
		readerView.getReadingSystemEngine().getEventBus().emit(engineEvent);
		// Frames end their selection by themselves, but a click beside the text is not theirs.
		const isMark = target.frameworkComponent === EngineEventTargetFrameworkComponent.READER_VIEW_ANNOTATION;
		if (!isMark && properties.getSelection()?.isRange) {
			properties.reportSelection(null, null);
		}
	}
}
