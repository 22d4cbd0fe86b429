import type { Dimensions } from "../../engine/view/renderableTypes.ts";
import { createLinesLocation } from "../location/createLinesLocation.ts";
import { PdfContentLocation } from "../location/PdfContentLocation.ts";
import { isAtPageStart, type PdfPagePosition } from "../location/PdfPagePosition.ts";
import type { PdfRect } from "../PdfFragmentSelector.ts";
import type { PdfReaderDocument } from "../PdfReaderDocument.ts";
import type { PageGeometry } from "./pageGeometry.ts";

/** Turns places on a shown page into content locations, and back. */
export class PagePlaces {
	readonly #readerDocument: PdfReaderDocument;
	readonly #spine: readonly PdfReaderDocument[];
	readonly #geometry: PageGeometry;

	constructor(
		readerDocument: PdfReaderDocument,
		spine: readonly PdfReaderDocument[],
		geometry: PageGeometry,
	) {
		this.#readerDocument = readerDocument;
		this.#spine = spine;
		this.#geometry = geometry;
	}

	/** The rectangle is in pixels of the shown page; without width and height it gives a point. */
	createContentLocation(rect: PdfRect): PdfContentLocation {
		const { x, y, width, height } = this.#geometry.fromPixels(rect);
		const start = this.#createPosition(x, y);
		const end = width > 0 || height > 0 ? this.#createPosition(x + width, y + height) : null;
		const readerPublication = this.#readerDocument.getReaderPublication();
		const locator = readerPublication.getLocatorBuilder().createPositionLocator(start, end);
		return new PdfContentLocation(locator, readerPublication, this.#spine, start, end);
	}

	/** The lines are in pixels of the shown page; null without any. */
	createTextLocation(lines: readonly PdfRect[]): PdfContentLocation | null {
		const rects = lines.map((line) => this.#geometry.fromPixels(line));
		return rects.length > 0
			? createLinesLocation(this.#readerDocument, this.#geometry.pageSize, rects)
			: null;
	}

	/** One for each line of a text; empty when the location doesn't touch the page. */
	getRects(location: PdfContentLocation): PdfRect[] {
		const pageIndex = this.#readerDocument.getIndexInSpine();
		const lines = location.getStart().pageIndex === pageIndex ? location.getLines() : [];
		const rect = getCoveredRect(location, pageIndex, this.#spine.length, this.#geometry.pageSize);
		const rects = lines.length > 0 ? lines : rect ? [rect] : [];
		return rects.map((each) => this.#geometry.toPixels(each));
	}

	#createPosition(x: number, y: number): PdfPagePosition {
		return {
			pageIndex: this.#readerDocument.getIndexInSpine(),
			pageSize: this.#geometry.pageSize,
			point: { x, y },
		};
	}
}

/** What a location covers of one page, in position coordinates. */
function getCoveredRect(
	location: PdfContentLocation,
	pageIndex: number,
	pageCount: number,
	pageSize: Dimensions,
): PdfRect | null {
	const { pageIndex: firstPage, point } = location.getStart();
	const end = location.getEnd();
	if (pageIndex === firstPage) {
		const { x, y } = point;
		if (!end) {
			return { x, y, width: 0, height: 0 };
		}
		const corner = end.pageIndex === pageIndex ? end.point : { x: pageSize.width, y: pageSize.height };
		return { x, y, width: corner.x - x, height: corner.y - y };
	}
	if (!end || pageIndex < firstPage || pageIndex > end.pageIndex) {
		return null;
	}
	if (pageIndex < end.pageIndex) {
		return { x: 0, y: 0, ...pageSize };
	}
	return isAtPageStart(end) || end.pageIndex >= pageCount
		? null
		: { x: 0, y: 0, width: end.point.x, height: end.point.y };
}
