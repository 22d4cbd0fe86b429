import type { Dimensions } from "../../engine/view/renderableTypes.ts";
import type { PdfDestination, PdfDocumentProxy } from "../library/pdfLibraryTypes.ts";
import { PdfFormatAdapterError, PdfFormatAdapterErrorType } from "../PdfFormatAdapterError.ts";

/** In PDF units, from the corner of the page where its positions begin. */
export interface PdfPoint {
	readonly x: number;
	readonly y: number;
}

/** A place whose page was not looked at yet. Without a point it is the start of the page. */
export interface PdfUnresolvedPosition {
	/** In the spine. */
	readonly pageIndex: number;
	readonly point: PdfPoint | null;
}

export interface PdfPagePosition extends PdfUnresolvedPosition {
	/** Null when it was not needed: nobody wants to open a page to say where it begins. */
	readonly pageSize: Dimensions | null;
	readonly point: PdfPoint;
}

/** Positions are ordered by page, then from top to bottom, then from left to right. */
export function comparePdfPagePositions(a: PdfPagePosition, b: PdfPagePosition): number {
	return a.pageIndex - b.pageIndex || a.point.y - b.point.y || a.point.x - b.point.x;
}

/** A range that ends at the corner where a page begins covers nothing of that page. */
export function isAtPageStart({ point }: PdfUnresolvedPosition): boolean {
	return !point || (point.x === 0 && point.y === 0);
}

/** The entries of a publication's pages that a place or range touches, at least that of its start. */
export function selectCoveredPages<Page>(
	pages: readonly Page[],
	{ pageIndex }: PdfUnresolvedPosition,
	end: PdfUnresolvedPosition | null,
): readonly Page[] {
	const behindLast = end ? end.pageIndex + (isAtPageStart(end) ? 0 : 1) : 0;
	return pages.slice(pageIndex, Math.max(pageIndex + 1, behindLast));
}

/** The page, counted from 0, that a destination leads to. */
export async function fetchDestinationPageIndex(
	document: PdfDocumentProxy,
	destination: PdfDestination,
): Promise<number> {
	const explicit = typeof destination === "string" ? await document.getDestination(destination) : destination;
	const page: unknown = explicit?.length ? explicit[0] : explicit;
	if (typeof page === "object" && page !== null && !Array.isArray(page)) {
		return document.getPageIndex(page);
	}
	// Files that are parts of others still have the numbers of missing pages.
	if (typeof page === "number" && page >= 0 && page < document.numPages) {
		return page;
	}
	throw new PdfFormatAdapterError(
		PdfFormatAdapterErrorType.UNKNOWN_DEST_ARRAY_FORMAT,
		`Invalid destination: ${JSON.stringify(page)}`,
	);
}
