import { isElement } from "../../../../core/dom/documentMembers.ts";
import { addIosZoomPreventer, preventTwoFingerMove } from "../../../../engine/input/iosZoomPreventer.ts";
import type { DocumentEventInterceptor } from "./DocumentEventInterceptor.ts";

const zoomPreventerZIndex = -100_000_000;

/** Two taps within this time would zoom the frame. */
const doubleTapMs = 400;

/** Keeps iOS from zooming the document by itself, for two fingers and for a double tap. */
export function guardAgainstIosZoom(body: HTMLElement, interceptor: DocumentEventInterceptor): void {
	interceptor.runUnobserved(() => addIosZoomPreventer(body, zoomPreventerZIndex));
	new MutationObserver((records) => {
		interceptor.runUnobserved(() => {
			for (const node of records.flatMap(({ addedNodes }) => [...addedNodes])) {
				if (isElement(node)) {
					node.addEventListener("touchmove", preventTwoFingerMove, { passive: false });
				}
			}
		});
	}).observe(body, { childList: true });
	interceptor.addHandler("touchmove", preventTwoFingerMove, "capture");
	let lastTouchEnd = Number.NEGATIVE_INFINITY;
	interceptor.addHandler(
		"touchend",
		(event) => {
			const now = Date.now();
			if (event.cancelable && now - lastTouchEnd <= doubleTapMs) {
				event.preventDefault();
			}
			lastTouchEnd = now;
		},
		"capture",
	);
}
