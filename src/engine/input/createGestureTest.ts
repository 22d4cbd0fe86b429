import { BrowserDetector } from "../../core/platform/BrowserDetector.ts";
import type { ReaderView } from "../view/ReaderView.ts";
import type { RendererRuntime } from "../view/rendererTypes.ts";
import type { PointerTrackingOptions } from "./PointerTracking.ts";
import { findScrolling, isSideways } from "./scrollingBoxes.ts";

/**
 * Tells whether a finger that moves over a place is busy with pages, or would be if the browser left it alone. Undefined
 * where the browser pans: a listener that may prevent moves would delay it.
 */
export function createGestureTest(
	readerView: Pick<ReaderView, "getActiveGestureType" | "isNavigating">,
	runtime: Pick<RendererRuntime, "isNativePanXAllowed" | "isNativePanYAllowed">,
): PointerTrackingOptions["isGestureActive"] {
	const isPanning = runtime.isNativePanXAllowed() || runtime.isNativePanYAllowed();
	return BrowserDetector.isRenderingEngine("Blink") && !isPanning
		? (target, finger) =>
				readerView.getActiveGestureType() !== null ||
				readerView.isNavigating() ||
				// Whatever "touch-action" says around it, browsers take a finger in such a box for one that scrolls.
				findScrolling(target as Node | null, finger !== undefined && isSideways(finger)) === "idle"
		: undefined;
}
