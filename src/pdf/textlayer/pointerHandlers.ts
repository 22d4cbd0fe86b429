/*
 * Follows the pointers on a page's frame and emits them as engine events. There are two ways to do
 * so, one with pointer events and one with touch and mouse events, and createPointerHandler()
 * chooses between them. Both end in emitPointerEvent(), which adds the place on the page and sends
 * the event to the bus. Tracking begins in the constructors and is switched off by destroy().
 */
import { BrowserDetector } from "../../core/platform/BrowserDetector.ts";
import { RuntimePlatform } from "../../core/platform/RuntimePlatform.ts";
import { PointerEngineEvent } from "../../engine/events/inputEvents.ts";
import { createFramePointerEventRecord } from "../../engine/input/frameEventRecord.ts";
import { addIosZoomPreventer } from "../../engine/input/iosZoomPreventer.ts";
import { type PointerReport, PointerTracking } from "../../engine/input/pointerTracking.ts";
import { touchActionValue } from "../../engine/input/touchAction.ts";
import { TouchMouseTracking } from "../../engine/input/touchMouseTracking.ts";
import { ReadingSystemUtils } from "../../engine/ReadingSystemUtils.ts";
import { createFrameEventContext, createPointerLocation, emitEngineEvent } from "./frameEvents.ts";
import type { FrameWindow, TextLayerParts } from "./PdfTextLayerFrame.ts";

const zoomPreventerZIndex = -10_000_000;

/** Follows the pointers on a page as long as its frame is there. */
export interface PdfTextLayerInputHandler {
	/** To be called whenever the page is shown. */
	show?(): void;
	destroy(): void;
}

/**
 * The choice is made once for a frame. The property on the window shows whether the browser knows
 * pointer events; if the engine forces touch events, the touch and mouse handler is taken all the
 * same.
 */
export function createPointerHandler(
	frameWindow: FrameWindow,
	parts: TextLayerParts,
): PdfTextLayerInputHandler {
	const engine = parts.context.getReaderView().getReadingSystemEngine();
	const usesPointerEvents = "onpointerdown" in frameWindow && !ReadingSystemUtils.isTouchEventsForced(engine);
	return usesPointerEvents
		? new PdfTextLayerPointerHandler(frameWindow, parts)
		: new PdfTextLayerTouchMouseHandler(frameWindow, parts);
}

/**
 * Has no show(), since the constructor does all the setting up. That is why show() is optional in
 * the interface.
 */
export class PdfTextLayerPointerHandler implements PdfTextLayerInputHandler {
	readonly #tracking: PointerTracking;

	constructor(frameWindow: FrameWindow, parts: TextLayerParts) {
		const { context } = parts;
		const runtime = context.getRendererRuntime();
		// Must be set before a touch begins, or the browser takes the touch for a pan of its own.
		frameWindow.document.documentElement.style.touchAction = touchActionValue(
			RuntimePlatform.isCssDeclarationSupported("touch-action", "pan-x"),
			runtime.isNativePanXAllowed(),
			runtime.isNativePanYAllowed(),
		);
		// The setting for swiping with the mouse is read here, when the handler is made, and not
		// again for each swipe.
		this.#tracking = new PointerTracking({
			startTarget: frameWindow,
			window: frameWindow,
			isMouseSwipeAllowed: context.getReaderViewOptions().gestureOptions.swipeNavigation.pointerTypes.mouse,
			report: (report) => emitPointerEvent(report, frameWindow, parts),
		});
		this.#tracking.enable();
	}

	destroy(): void {
		this.#tracking.disable();
	}
}

/**
 * For windows without pointer events, or where the engine sets them aside. Unlike the other
 * handler it depends on show() being called.
 */
export class PdfTextLayerTouchMouseHandler implements PdfTextLayerInputHandler {
	readonly #window: FrameWindow;
	/**
	 * Without touch there is no zoom preventer, and show() does nothing.
	 */
	readonly #hasTouch: boolean;
	readonly #tracking: TouchMouseTracking;
	readonly #removeZoomPreventer: (() => void) | null;

	constructor(frameWindow: FrameWindow, parts: TextLayerParts) {
		this.#window = frameWindow;
		this.#hasTouch = "ontouchstart" in frameWindow;
		this.#tracking = new TouchMouseTracking({
			startTarget: frameWindow,
			window: frameWindow,
			isContentFrame: true,
			report: (report) => emitPointerEvent(report, frameWindow, parts),
		});
		this.#tracking.enable();
		// Null unless the window has touch and the device runs iOS; destroy() then skips it.
		this.#removeZoomPreventer =
			this.#hasTouch && BrowserDetector.isIosDevice()
				? addIosZoomPreventer(frameWindow.document.body, zoomPreventerZIndex)
				: null;
	}

	show(): void {
		// The timeout lets the task that shows the page finish before the root gets its handler.
		// Each call replaces the empty function of the last one, so repeated calls do not pile up.
		if (this.#hasTouch) {
			// iOS sends touches to a frame only when its root has a handler, set after the frame was shown.
			this.#window.setTimeout(() => {
				this.#window.document.documentElement.ontouchstart = () => {};
			}, 0);
		}
	}

	destroy(): void {
		this.#tracking.disable();
		this.#removeZoomPreventer?.();
	}
}

/**
 * Presses and releases carry a location, and moves do if the publication's options ask for it. Any
 * other type goes out with a null location.
 */
function emitPointerEvent(report: PointerReport, frameWindow: FrameWindow, parts: TextLayerParts): void {
	const { type } = report;
	// Asked for at each report, so the choice for moves is not fixed when the handler is made.
	const options = parts.readerDocument.getReaderPublication().getCurrentOptions();
	const hasLocation =
		type === "pointerdown" ||
		type === "pointerup" ||
		(type === "pointermove" && options.includeContentLocationInPointerMoveEvents);
	const location = hasLocation ? createPointerLocation(report, frameWindow, parts) : null;
	// The target inside this context holds the location, so the location has to be settled first.
	const context = createFrameEventContext(frameWindow, parts, location);
	emitEngineEvent(new PointerEngineEvent(type, createFramePointerEventRecord(report, context)), parts);
}
