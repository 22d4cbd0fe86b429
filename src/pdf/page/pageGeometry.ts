import type { Dimensions } from "../../engine/view/renderableTypes.ts";
import type { PdfPageProxy, PdfViewport } from "../library/pdfLibraryTypes.ts";
import type { PdfPoint } from "../location/PdfPagePosition.ts";
import { edgesOf, type PdfRect } from "../PdfFragmentSelector.ts";

// Positions that locators carry are measured in points from one corner of the page as it is stored. On pages
// rotated by 0 or 180 degrees this is the upper left corner, with y growing downward; on the others it is the
// lower left one, with y growing upward. Stored locators rely on it, so every conversion goes through this file.

/** CSS pixels for each point. */
export const PDF_CSS_PIXELS_PER_POINT = 96 / 72;

export type PageBox = Pick<PdfPageProxy, "rotate" | "view">;

function readViewBox({ view: [x0 = 0, y0 = 0, x1 = 0, y1 = 0] }: PageBox) {
	return { x0, y0, x1, y1 };
}

/** The size of the stored page, within which positions lie. */
export function getPageSize(page: PageBox): Dimensions {
	const { x0, y0, x1, y1 } = readViewBox(page);
	return { width: x1 - x0, height: y1 - y0 };
}

function isLyingOnItsSide({ rotate }: PageBox): boolean {
	return rotate % 180 !== 0;
}

/** The size of the page as it is shown. */
export function getShownPageSize(page: PageBox): Dimensions {
	const { width, height } = getPageSize(page);
	return isLyingOnItsSide(page) ? { width: height, height: width } : { width, height };
}

/** A point of the stored page, in points with y upward, as a position. */
export function toPosition(x: number, y: number, page: PageBox): PdfPoint {
	const { x0, y0, y1 } = readViewBox(page);
	return { x: x - x0, y: isLyingOnItsSide(page) ? y - y0 : y1 - y };
}

/** Converts between position coordinates and the pixels of a page shown at one scale. */
export class PageGeometry {
	readonly pageSize: Dimensions;
	readonly #page: PageBox;
	readonly #viewport: PdfViewport;

	/** The viewport is the one that the page's text is laid out with. */
	constructor(page: PageBox, textViewport: PdfViewport) {
		this.#page = page;
		this.pageSize = getPageSize(page);
		this.#viewport = textViewport.clone({ scale: textViewport.scale, dontFlip: !isLyingOnItsSide(page) });
	}

	toPixels(rect: PdfRect): PdfRect {
		const { x0, y0 } = readViewBox(this.#page);
		const [ax = 0, ay = 0] = this.#viewport.convertToViewportPoint(rect.x + x0, rect.y + y0);
		const [bx = 0, by = 0] = this.#viewport.convertToViewportPoint(
			rect.x + rect.width + x0,
			rect.y + rect.height + y0,
		);
		return toOrderedRect({ x: ax, y: ay, width: bx - ax, height: by - ay });
	}

	/** In whole points, as locators keep them. */
	fromPixels(rect: PdfRect): PdfRect {
		const a = this.#pointFromPixels(rect.x, rect.y);
		const b = this.#pointFromPixels(rect.x + rect.width, rect.y + rect.height);
		return toOrderedRect({ x: a.x, y: a.y, width: b.x - a.x, height: b.y - a.y });
	}

	#pointFromPixels(pixelX: number, pixelY: number): PdfPoint {
		const { x0, y0 } = readViewBox(this.#page);
		const [x = 0, y = 0] = this.#viewport.convertToPdfPoint(pixelX, pixelY);
		return { x: Math.round(x - x0), y: Math.round(y - y0) };
	}
}

/** A rotation swaps the corners. */
function toOrderedRect(rect: PdfRect): PdfRect {
	const { left, top, right, bottom } = edgesOf(rect);
	return { x: left, y: top, width: right - left, height: bottom - top };
}
