import type { Dimensions } from "../../engine/view/renderableTypes.ts";

/** How many pixels a canvas gets, and how the page is drawn to fill them. */
export interface CanvasPlan {
	readonly width: number;
	readonly height: number;
	/** Before rounding up: what the drawing really takes. */
	readonly exactWidth: number;
	/** For drawing with the viewport of a page at 100 %. */
	readonly transform: readonly number[];
	/** Whether the page would need more pixels to be sharp. */
	readonly isCapped: boolean;
}

/**
 * `base` is the size of the page at 100 %, `fit` how much it is enlarged or reduced to be shown. A canvas for a
 * page that is zoomed takes all the pixels it may have.
 */
export function planCanvas(
	base: Dimensions,
	fit: number,
	pixelRatio: number,
	maxPixels: number,
	isForZoom: boolean,
): CanvasPlan {
	const scale = fit * pixelRatio;
	const pixels = base.width * scale * base.height * scale;
	const isCapped = pixels >= maxPixels;
	const change = isCapped || isForZoom ? Math.sqrt(maxPixels / pixels) : 1;
	const exactWidth = base.width * scale * change;
	const width = Math.ceil(exactWidth);
	const height = Math.ceil(base.height * scale * change);
	return {
		width,
		height,
		exactWidth,
		transform: [width / base.width, 0, 0, height / base.height, 0, 0],
		isCapped,
	};
}
