import { type Length, LengthUtils } from "../../../core/util/LengthUtils.ts";
import type { IReaderViewOptions } from "../readerViewOptions.ts";
import { type IBox, TransformMatrix } from "./TransformMatrix.ts";

const leastVisiblePx = 0.01;

/** What a transform must respect; all boxes are in coordinates of the renderer element. */
export interface TransformLimits {
	/** The renderer element itself. */
	rendererBox: IBox;
	/** The container that clips the zoomed content. */
	bounds: IBox;
	/** The area that shows pages. */
	displayRect: IBox;
	/** How far the content's edge may be pulled into the container. */
	maxPanOffsetX: number;
	maxPanOffsetY: number;
	maxScaleFactor: number;
}

export interface RendererGeometry {
	rendererElement: HTMLElement;
	containerElement: HTMLElement;
	/** In coordinates of the container. */
	displayRect: IBox;
}

export function measureTransformLimits(
	{ rendererElement, containerElement, displayRect }: RendererGeometry,
	{ transformManagerOptions, gestureOptions: { panZoom } }: IReaderViewOptions,
): TransformLimits {
	const { offsetLeft, offsetTop, offsetWidth, offsetHeight } = rendererElement;
	const { offsetWidth: width, offsetHeight: height } = containerElement;
	return {
		rendererBox: { x: 0, y: 0, width: offsetWidth, height: offsetHeight },
		bounds: { x: -offsetLeft, y: -offsetTop, width, height },
		displayRect: {
			x: displayRect.x - offsetLeft,
			y: displayRect.y - offsetTop,
			width: displayRect.width,
			height: displayRect.height,
		},
		maxPanOffsetX: maxPanOffset(
			transformManagerOptions.maxPanOffsetHorizontal,
			panZoom.maxPanOffsetHorizontal,
			width,
		),
		maxPanOffsetY: maxPanOffset(
			transformManagerOptions.maxPanOffsetVertical,
			panZoom.maxPanOffsetVertical,
			height,
		),
		maxScaleFactor: transformManagerOptions.maxScaleFactor ?? panZoom.maxScaleFactor,
	};
}

/** The length wins over the text; what neither tells clearly is half the size. Hosts may write anything. */
export function maxPanOffset(length: Length | null, given: unknown, size: number): number {
	const text = String(given);
	let pixels: number | undefined;
	if (length) {
		pixels = LengthUtils.getLengthAsCssPixels(length, size);
	} else if (text.includes("%")) {
		pixels = (Number.parseFloat(text) / 100) * size;
	} else if (text.includes("px")) {
		pixels = Number.parseFloat(text);
	}
	return pixels !== undefined && Number.isFinite(pixels) ? pixels : size / 2;
}

/** The nearest transform within the scale range that keeps the content over the container, or centred in it. */
export function clampTransform(wanted: TransformMatrix, limits: TransformLimits): TransformMatrix {
	const { rendererBox, bounds, displayRect, maxPanOffsetX, maxPanOffsetY } = limits;
	const matrix = clampScale(wanted, limits);
	const content = matrix.mapBox(displayRect);
	const renderer = matrix.mapBox(rendererBox);
	const dx = panCorrection(
		{ start: content.x - maxPanOffsetX, size: content.width + 2 * maxPanOffsetX },
		{ start: bounds.x, size: bounds.width },
		(rendererBox.width - renderer.width) / 2 - matrix.e,
	);
	const dy = panCorrection(
		{ start: content.y - maxPanOffsetY, size: content.height + 2 * maxPanOffsetY },
		{ start: bounds.y, size: bounds.height },
		(rendererBox.height - renderer.height) / 2 - matrix.f,
	);
	const result = dx === 0 && dy === 0 ? matrix : matrix.translate(dx / matrix.a, dy / matrix.d);
	return isVisible(result, rendererBox) ? result : TransformMatrix.identity;
}

/** Rounding leaves a trace of every zoom that was taken back, and over pages with any transform a swipe turns none. */
function isVisible(matrix: TransformMatrix, box: IBox): boolean {
	const { x, y, width, height } = matrix.mapBox(box);
	return [x - box.x, y - box.y, width - box.width, height - box.height].some(
		(change) => Math.abs(change) > leastVisiblePx,
	);
}

/** Rescales about the content shown at the renderer's centre. */
function clampScale(
	matrix: TransformMatrix,
	{ rendererBox, maxScaleFactor }: TransformLimits,
): TransformMatrix {
	let factor = 1;
	// A hair inside the range, so that rounding never leaves it.
	if (matrix.a > maxScaleFactor) {
		factor = maxScaleFactor / matrix.a - Number.EPSILON;
	} else if (matrix.a < 1) {
		factor = 1 / matrix.a + Number.EPSILON;
	}
	if (factor === 1) {
		return matrix;
	}
	const centre = { x: rendererBox.width / 2, y: rendererBox.height / 2 };
	return matrix.scaleAbout(matrix.inverse().mapPoint(centre), factor);
}

interface Extent {
	start: number;
	size: number;
}

/** How far to move on one axis; content that does not fill the container is centred. */
function panCorrection(content: Extent, container: Extent, toCentre: number): number {
	if (content.size <= container.size) {
		return toCentre;
	}
	const startGap = container.start - content.start;
	const endGap = container.start + container.size - (content.start + content.size);
	return startGap < 0 ? startGap : Math.max(0, endGap);
}
