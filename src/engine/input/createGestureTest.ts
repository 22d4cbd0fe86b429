import {
	clientHeightOf,
	clientWidthOf,
	isElement,
	parentOf,
	scrollHeightOf,
	scrollWidthOf,
} from "../../core/dom/documentMembers.ts";
import { BrowserDetector } from "../../core/platform/BrowserDetector.ts";
import type { ReaderView } from "../view/ReaderView.ts";
import type { RendererRuntime } from "../view/rendererTypes.ts";
import type { ActivePointer, PointerTrackingOptions } from "./pointerTracking.ts";

const scrolls = /auto|scroll/;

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
				isInIdleBox(target as Node | null, finger !== undefined && isSideways(finger))
		: undefined;
}

function isSideways({ last, startX, startY }: ActivePointer): boolean {
	return Math.abs(last.screenX - startX) > Math.abs(last.screenY - startY);
}

/**
 * Books set "overflow: auto" on boxes that hold all they show. Whatever "touch-action" says around them, browsers take
 * the finger there for one that scrolls, and the page doesn't turn.
 */
function isInIdleBox(target: Node | null, isAcross: boolean): boolean {
	let isInBox = false;
	for (let element = target; isElement(element); element = parentOf(element)) {
		const { overflowX, overflowY } = getComputedStyle(element);
		if (scrolls.test(isAcross ? overflowX : overflowY)) {
			const hidden = isAcross
				? scrollWidthOf(element) - clientWidthOf(element)
				: scrollHeightOf(element) - clientHeightOf(element);
			if (hidden > 0) {
				return false;
			}
		}
		isInBox ||= scrolls.test(overflowX + overflowY);
	}
	return isInBox;
}
