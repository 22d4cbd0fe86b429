/*
 * Connects pointer tracking on one runtime's listener target to the engine's pointer events; the
 * touch action is applied on construction, but listening waits for enable.
 */
import { createGestureTest } from "./createGestureTest.ts";
import {
	applyTouchAction,
	emitPointerEngineEvent,
	type InputSource,
	type InputSourceParts,
} from "./inputSources.ts";
import { PointerTracking } from "./PointerTracking.ts";

export class PointerInputSource implements InputSource {
	readonly #tracking: PointerTracking;

	constructor(parts: InputSourceParts) {
		applyTouchAction(parts.readerViewElement, parts.runtime);
		this.#tracking = new PointerTracking({
			startTarget: parts.listenerTarget,
			window: parts.window,
			isMouseSwipeAllowed: parts.readerView.getOptions().gestureOptions.swipeNavigation.pointerTypes.mouse,
			dragTarget: parts.listenerTarget,
			isGestureActive: createGestureTest(parts.readerView, parts.runtime),
			report: (report) => emitPointerEngineEvent(report, parts),
		});
	}

	enable(): void {
		this.#tracking.enable();
	}

	/**
	 * Pointers still down are reported as cancelled, so gesture handlers don't wait for a lift
	 * that would no longer be heard.
	 */
	disable(): void {
		this.#tracking.disable();
	}
}
