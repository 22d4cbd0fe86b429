import { BrowserDetector } from "../../core/platform/BrowserDetector.ts";
import type { ReaderView } from "../view/ReaderView.ts";
import type { RendererRuntime } from "../view/rendererTypes.ts";

/**
 * Tells whether a finger that moves is busy with pages. Undefined where the browser pans: a listener that may prevent
 * moves would delay it.
 */
export function createGestureTest(
	readerView: Pick<ReaderView, "getActiveGestureType" | "isNavigating">,
	runtime: Pick<RendererRuntime, "isNativePanXAllowed" | "isNativePanYAllowed">,
): (() => boolean) | undefined {
	const isPanning = runtime.isNativePanXAllowed() || runtime.isNativePanYAllowed();
	return BrowserDetector.isRenderingEngine("Blink") && !isPanning
		? () => readerView.getActiveGestureType() !== null || readerView.isNavigating()
		: undefined;
}
