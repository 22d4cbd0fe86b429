/*
 * Turns the rectangles of a text's lines on one page into a resolved location. Each rectangle is
 * cut to the page; the range then runs from the top left corner of the first one to the end that
 * getLinesEnd finds for all of them. The locator is built from the same cut lines, so it agrees
 * with the positions.
 */
import { clamp } from "../../core/util/clamp.ts";
import type { Dimensions } from "../../engine/view/renderableTypes.ts";
import { edgesOf, type PdfRect } from "../PdfFragmentSelector.ts";
import type { PdfReaderDocument } from "../PdfReaderDocument.ts";
import { PdfContentLocation } from "./PdfContentLocation.ts";
import { getLinesEnd } from "./textLines.ts";

/** For a text on several lines: the next one may begin far to the left, or in another column. */
export function createLinesLocation(
	readerDocument: PdfReaderDocument,
	pageSize: Dimensions,
	lines: readonly PdfRect[],
): PdfContentLocation {
	const readerPublication = readerDocument.getReaderPublication();
	const pageIndex = readerDocument.getIndexInSpine();
	const pageNumber = readerDocument.getSourceContentDocument().getPageNumber();
	const shownLines = lines.map((line) => clipToPage(line, pageSize));
	// An empty list counts as a rectangle without size in the page's corner; the end is then null
	// and the location a single place.
	const [first = { x: 0, y: 0, width: 0, height: 0 }, ...others] = shownLines;
	const end = getLinesEnd(first, others);
	return new PdfContentLocation(
		readerPublication.getLocatorBuilder().createLinesLocator(pageNumber, shownLines),
		readerPublication,
		readerDocument.getSpine(),
		{ pageIndex, pageSize, point: { x: first.x, y: first.y } },
		end && { pageIndex, pageSize, point: end },
	);
}

/** Pages that were cropped still hold the text beside them. */
function clipToPage(line: PdfRect, { width, height }: Dimensions): PdfRect {
	const { left, top, right, bottom } = edgesOf(line);
	// Both edges are clamped before the size is taken. On a page 600 wide, a line from 550 to 650
	// gets x 550 and width 50, and one from 620 to 700 gets x 600 and width 0.
	const x = clamp(left, 0, width);
	const y = clamp(top, 0, height);
	return { x, y, width: clamp(right, 0, width) - x, height: clamp(bottom, 0, height) - y };
}
