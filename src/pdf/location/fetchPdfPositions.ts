/*
 * Turns a locator's selectors into a start and an optional end, each with a page index counted
 * from 0 and, where known, a point. The first PdfFragmentSelector decides if there is one;
 * otherwise the first RangeSelector that has such a selector at both ends does. Both ways look up
 * the page by number or named destination, check it against the page count and take the points
 * from the highlights.
 */
import type { Locator } from "../../core/locators/Locator.ts";
import { RangeSelector } from "../../core/locators/RangeSelector.ts";
import type { PdfDocumentProxy } from "../library/pdfLibraryTypes.ts";
import { PdfFormatAdapterError, PdfFormatAdapterErrorType } from "../PdfFormatAdapterError.ts";
import { edgesOf, PdfFragmentSelector, type PdfRect } from "../PdfFragmentSelector.ts";
import { fetchDestinationPageIndex, type PdfUnresolvedPosition } from "./PdfPagePosition.ts";
import { getLinesEnd, getTextLines } from "./textLines.ts";

const missingTarget = "Invalid pdf fragment selector. page or nameddest required";

export interface PdfPositions {
	start: PdfUnresolvedPosition;
	end: PdfUnresolvedPosition | null;
}

/** Looks up the pages that a locator names. */
export async function fetchPdfPositions(
	locator: Locator,
	document: PdfDocumentProxy,
	pageCount: number,
): Promise<PdfPositions> {
	const selectors = locator.getSelectors();
	const selector = selectors.find((candidate) => candidate instanceof PdfFragmentSelector);
	if (selector) {
		// All selectors go along, because a text on several lines has one for each line and the
		// search above finds only the first.
		return fetchPagePositions(selector, getTextLines(selectors), document, pageCount);
	}
	for (const range of selectors) {
		if (range instanceof RangeSelector) {
			const start = range.getStartSelector();
			const end = range.getEndSelector();
			if (start instanceof PdfFragmentSelector && end instanceof PdfFragmentSelector) {
				return fetchRangePositions(start, end, range.toString(), document, pageCount);
			}
		}
	}
	throw new PdfFormatAdapterError(PdfFormatAdapterErrorType.UNSUPPORTED_PDF_SELECTOR, missingTarget);
}

async function fetchPagePositions(
	selector: PdfFragmentSelector,
	lines: readonly PdfRect[],
	document: PdfDocumentProxy,
	pageCount: number,
): Promise<PdfPositions> {
	const pageIndex = await fetchPageIndex(selector, document);
	// Page number 0 gives index -1 and is refused. So is the index behind the last page, which
	// only the end of a range may have.
	if (pageIndex < 0 || pageIndex >= pageCount) {
		throw invalidLocator("Page number out of range", selector.getValue());
	}
	const highlight = selector.getHighlight();
	if (!highlight) {
		return { start: { pageIndex, point: null }, end: null };
	}
	const { left, top } = edgesOf(highlight);
	// Without further lines the end comes from the highlight alone, and a highlight without width
	// and height gives no end.
	const end = getLinesEnd(highlight, lines);
	return { start: { pageIndex, point: { x: left, y: top } }, end: end && { pageIndex, point: end } };
}

async function fetchRangePositions(
	startSelector: PdfFragmentSelector,
	endSelector: PdfFragmentSelector,
	rangeText: string,
	document: PdfDocumentProxy,
	pageCount: number,
): Promise<PdfPositions> {
	const [startIndex, endIndex] = await Promise.all([
		fetchPageIndex(startSelector, document),
		fetchPageIndex(endSelector, document),
	]);
	if (startIndex < 0 || startIndex >= pageCount) {
		throw invalidLocator("Start page number out of range", rangeText);
	}
	// Equal indices pass, since a range may lie within one page.
	if (endIndex < startIndex) {
		throw invalidLocator("End page number must be greater than start number", rangeText);
	}
	// The page behind the last one stands for the end of the publication.
	if (endIndex > pageCount) {
		throw invalidLocator("End page number out of range", rangeText);
	}
	const startHighlight = startSelector.getHighlight();
	const startEdges = startHighlight && edgesOf(startHighlight);
	const startPoint = { x: startEdges?.left ?? 0, y: startEdges?.top ?? 0 };
	const start = { pageIndex: startIndex, point: startPoint };
	const endHighlight = endSelector.getHighlight();
	const endEdges = endHighlight && edgesOf(endHighlight);
	if (endIndex > startIndex) {
		// Without a highlight the point stays null, and the range later stops before this page:
		// from page 3 to page 5 it covers pages 3 and 4.
		const point = endEdges && { x: endEdges.right, y: endEdges.bottom };
		return { start, end: { pageIndex: endIndex, point } };
	}
	// On one page the end may not lie left of or above the start. With the start at 100, 200 and
	// an end corner at 80, 250, the end becomes 100, 250. A corner at 80, 150 would give the start
	// again, so there is no range and end is null.
	const x = Math.max(startPoint.x, endEdges?.right ?? 0);
	const y = Math.max(startPoint.y, endEdges?.bottom ?? 0);
	const isRange = x > startPoint.x || y > startPoint.y;
	return { start, end: isRange ? { pageIndex: endIndex, point: { x, y } } : null };
}

async function fetchPageIndex(selector: PdfFragmentSelector, document: PdfDocumentProxy): Promise<number> {
	const pageNumber = selector.getPageNumber();
	const namedDest = selector.getNamedDest();
	// The page number wins when the selector has a named destination too. Numbers count from 1,
	// indices from 0.
	if (pageNumber !== null) {
		return pageNumber - 1;
	}
	if (namedDest !== null) {
		return fetchDestinationPageIndex(document, namedDest);
	}
	throw new PdfFormatAdapterError(
		PdfFormatAdapterErrorType.UNSUPPORTED_PDF_SELECTOR,
		`${missingTarget}: ${selector.getValue()}`,
	);
}

function invalidLocator(reason: string, selectorText: string): PdfFormatAdapterError {
	return new PdfFormatAdapterError(PdfFormatAdapterErrorType.INVALID_LOCATOR, `${reason}: ${selectorText}`);
}
