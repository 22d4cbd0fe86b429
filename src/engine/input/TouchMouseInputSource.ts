/*
 * Passes touch and mouse presses on the reader page to the engine's event bus. The tracker turns
 * them into reports, and each goes out at once as a pointer engine event.
 */
import {
	applyTouchAction,
	emitPointerEngineEvent,
	type InputSource,
	type InputSourceParts,
} from "./inputSources.ts";
import { TouchMouseTracking } from "./TouchMouseTracking.ts";

export class TouchMouseInputSource implements InputSource {
	readonly #tracking: TouchMouseTracking;

	constructor(parts: InputSourceParts) {
		applyTouchAction(parts.readerViewElement, parts.runtime);
		this.#tracking = new TouchMouseTracking({
			startTarget: parts.listenerTarget,
			window: parts.window,
			report: (report) => emitPointerEngineEvent(report, parts),
		});
	}

	enable(): void {
		this.#tracking.enable();
	}

	disable(): void {
		this.#tracking.disable();
	}
}
