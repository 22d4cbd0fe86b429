import type { VisibleContentRect } from "../../../engine/view/VisibleContentRects.ts";
import type { PageIframe } from "./PageIframe.ts";

/**
 * From the iframe's window to the overlay elements, which fill the page's slot. By layout, not by what is on the
 * screen: overlays are zoomed along with the page.
 */
export function toOverlayRects(rects: readonly DOMRectReadOnly[], iframe: PageIframe): DOMRectReadOnly[] {
	const { left, scale, top } = iframe.getPlace();
	return rects.map(
		(rect) =>
			new DOMRectReadOnly(
				left + rect.left * scale,
				top + rect.top * scale,
				rect.width * scale,
				rect.height * scale,
			),
	);
}

/** From the iframe's window to the reader page as it is on the screen. */
export function toReaderPageRects(
	rects: readonly VisibleContentRect[],
	iframe: HTMLIFrameElement,
): VisibleContentRect[] {
	const box = iframe.getBoundingClientRect();
	const scale = iframe.offsetWidth > 0 ? box.width / iframe.offsetWidth : 1;
	return rects.map((rect) =>
		rect.moveTo({
			x: rect.clientRect.x * scale + box.x,
			y: rect.clientRect.y * scale + box.y,
			width: rect.clientRect.width * scale,
			height: rect.clientRect.height * scale,
		}),
	);
}
