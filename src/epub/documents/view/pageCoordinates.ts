import { type Rect, VisibleContentRect } from "../../../engine/view/VisibleContentRects.ts";
import { getIframeReduction } from "./iframeHeight.ts";
import type { PageFrame } from "./pageFrame.ts";

/**
 * From the iframe's window to the overlay elements, which fill the page's slot. By layout, not by what is on the
 * screen: overlays are zoomed along with the page.
 */
export function toOverlayRects(
	rects: readonly DOMRectReadOnly[],
	iframe: HTMLIFrameElement,
	{ container, scale }: PageFrame,
): DOMRectReadOnly[] {
	const reduction = getIframeReduction(iframe);
	const total = scale * reduction;
	// What was made smaller stays in the middle of the page.
	const left = container.offsetLeft + iframe.offsetLeft + (iframe.offsetWidth * (1 - reduction)) / 2;
	const top = container.offsetTop + iframe.offsetTop;
	return rects.map(
		(rect) =>
			new DOMRectReadOnly(
				left + rect.left * total,
				top + rect.top * total,
				rect.width * total,
				rect.height * total,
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
	return rects.map(
		({ clientRect, contentLocation, nodeData, type }) =>
			new VisibleContentRect(
				{
					x: clientRect.x * scale + box.x,
					y: clientRect.y * scale + box.y,
					width: clientRect.width * scale,
					height: clientRect.height * scale,
				},
				contentLocation,
				nodeData,
				type,
			),
	);
}

/** Null without rectangles. */
export function getBoundingRect(rects: readonly Rect[]): Rect | null {
	if (rects.length === 0) {
		return null;
	}
	const left = Math.min(...rects.map(({ x }) => x));
	const top = Math.min(...rects.map(({ y }) => y));
	const right = Math.max(...rects.map(({ x, width }) => x + width));
	const bottom = Math.max(...rects.map(({ y, height }) => y + height));
	return { x: left, y: top, width: right - left, height: bottom - top };
}
