/*
 * Follows pointers in a frame and emits them as engine events. The constructor picks one of two
 * trackers, pointer events or touch and mouse events, and starts it at once. Either tracker calls
 * #report(), which adds the location where it is wanted and sends the event on. After the frame is
 * shown, show() has to be called for touch input on iOS to arrive.
 */
import { bodyOf, rootOf } from "../../core/dom/documentMembers.ts";
import { BrowserDetector } from "../../core/platform/BrowserDetector.ts";
import { PointerEngineEvent } from "../events/inputEvents.ts";
import { ReadingSystemUtils } from "../ReadingSystemUtils.ts";
import { createGestureTest } from "./createGestureTest.ts";
import {
	createFrameEventContext,
	emitEngineEvent,
	type FrameContent,
	type FrameListener,
} from "./frameContent.ts";
import { createFramePointerEventRecord } from "./frameEventRecord.ts";
import { addIosZoomPreventer } from "./iosZoomPreventer.ts";
import { type PointerReport, PointerTracking } from "./PointerTracking.ts";
import { TouchMouseTracking } from "./TouchMouseTracking.ts";

const zoomPreventerZIndex = -10_000_000;

/** Reports the pointers that go down in a frame, until they are lifted. */
export class FramePointers implements FrameListener {
	readonly #content: FrameContent;
	readonly #tracking: PointerTracking | TouchMouseTracking;
	readonly #hasTouchEvents: boolean;
	#removeZoomPreventer: (() => void) | null = null;

	constructor(content: FrameContent) {
		const { context, window } = content;
		this.#content = content;
		const parts = {
			startTarget: window,
			window,
			report: (report: PointerReport) => this.#report(report),
		};
		const engine = context.getReaderView().getReadingSystemEngine();
		// Support alone does not decide: the engine can force touch events even where the window
		// knows pointer events.
		const usesPointerEvents = "onpointerdown" in window && !ReadingSystemUtils.isTouchEventsForced(engine);
		// True only if touch events are really in use. With pointer events it is false even on a
		// touch screen, so show() then does nothing.
		this.#hasTouchEvents = !usesPointerEvents && "ontouchstart" in window;
		if (usesPointerEvents) {
			const { pointerTypes } = context.getReaderViewOptions().gestureOptions.swipeNavigation;
			this.#tracking = new PointerTracking({
				...parts,
				isGestureActive: createGestureTest(context.getReaderView(), context.getRendererRuntime()),
				isMouseSwipeAllowed: pointerTypes.mouse,
			});
		} else {
			this.#tracking = new TouchMouseTracking({ ...parts, isContentFrame: true });
			const body = bodyOf(window.document);
			if (body && this.#hasTouchEvents && BrowserDetector.isIosDevice()) {
				this.#removeZoomPreventer = addIosZoomPreventer(body, zoomPreventerZIndex);
			}
		}
		// Comes last, so that everything #report() and destroy() rely on is set before the first
		// pointer can arrive.
		this.#tracking.enable();
	}

	show(): void {
		if (this.#hasTouchEvents) {
			const { window } = this.#content;
			// iOS sends touches to a frame only when its root has a handler, set after the frame was shown.
			window.setTimeout(() => {
				const root = rootOf(window.document) as HTMLElement | null;
				if (root) {
					root.ontouchstart = () => {};
				}
			}, 0);
		}
	}

	destroy(): void {
		this.#tracking.disable();
		this.#removeZoomPreventer?.();
		// Forgotten after use, so a second destroy() does not remove the preventer twice.
		this.#removeZoomPreventer = null;
	}

	#report(report: PointerReport): void {
		const { type } = report;
		// Finding the location is skipped where it is not needed, above all for the many moves.
		// With locatesMoves false, a press, ten moves and a release call locate() twice and not
		// twelve times; the moves, like a cancelled pointer, go out with a null location.
		const isLocated =
			type === "pointerdown" ||
			type === "pointerup" ||
			(type === "pointermove" && this.#content.locatesMoves);
		const location = isLocated ? this.#content.locate(report) : null;
		const record = createFramePointerEventRecord(
			report,
			createFrameEventContext(this.#content, report, location),
		);
		emitEngineEvent(new PointerEngineEvent(type, record), this.#content.context);
	}
}
