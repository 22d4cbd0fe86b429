/*
 * Builds the input sources of one runtime and switches them on and off together. The constructor
 * gathers the elements, the window and the model's services into one object that the sources
 * share, and nothing is enabled until enable is called.
 */
import { ReadingSystemUtils } from "../ReadingSystemUtils.ts";
import type { IReaderViewModel, RendererRuntimeEntry } from "../view/readerViewModelTypes.ts";
import { ClickInputSource } from "./ClickInputSource.ts";
import type { InputSource, InputSourceParts } from "./inputSources.ts";
import { KeyboardInputSource } from "./KeyboardInputSource.ts";
import { PointerInputSource } from "./PointerInputSource.ts";
import { TouchMouseInputSource } from "./TouchMouseInputSource.ts";

/** Listens to the reader's input on one runtime. Documents in frames report their own. */
export class ReaderViewInputManager {
	readonly #sources: readonly InputSource[];

	constructor(model: IReaderViewModel, { host, runtime }: RendererRuntimeEntry) {
		const readerViewElement = host.getReaderViewElement();
		const { documentElement } = readerViewElement.ownerDocument;
		// Without the constraint, input anywhere in the host document counts, not just input on
		// the view. A document without a window of its own falls back to the global one.
		const parts: InputSourceParts = {
			readerViewElement,
			listenerTarget: model.getOptions().constrainEngineEventsToReaderView
				? readerViewElement
				: documentElement,
			window: readerViewElement.ownerDocument.defaultView ?? window,
			readerView: model.getReaderView(),
			runtime,
			dispatcher: model.getEngineEventDispatcher(),
			properties: model.getPropertyStore(),
		};
		// Just one of the two sources is built, since browsers may tell of one touch through both
		// kinds of events.
		const usesPointerEvents =
			"onpointerdown" in parts.window && !ReadingSystemUtils.isTouchEventsForced(model.getEngine());
		this.#sources = [
			usesPointerEvents ? new PointerInputSource(parts) : new TouchMouseInputSource(parts),
			new ClickInputSource(parts),
			new KeyboardInputSource(parts),
		];
	}

	enable(): void {
		for (const source of this.#sources) {
			source.enable();
		}
	}

	disable(): void {
		for (const source of this.#sources) {
			source.disable();
		}
	}
}
