import { clamp } from "../../core/util/clamp.ts";
import type { IContentLocation } from "../../engine/contracts/content.ts";
import type { IRenderableDocumentPage } from "../../engine/view/renderableTypes.ts";
import { getScrollBand, type ReadingAreaOffsets } from "./readingArea.ts";

export interface KeepInViewRequest {
	page: IRenderableDocumentPage;
	/** A place in the page's document. */
	target: IContentLocation;
	/** What is being read aloud around the target. */
	range: IContentLocation | undefined;
	/** The range was kept in view last time too: now only the target counts. */
	isSameRange: boolean;
	visibleRange: IContentLocation;
	/** Whether the reading position moved on by itself, or the reader went somewhere. */
	followsReading: boolean;
	clientHeight: number;
	offsets: ReadingAreaOffsets;
}

/** Where to scroll so that the target, and as much as possible of the range, can be read. Null to stay. */
export async function findScrollTopToKeepInView(request: KeepInViewRequest): Promise<number | null> {
	const { clientHeight, offsets, page, target, range, visibleRange } = request;
	if (!range || !isInDocumentOf(page, range) || !range.contains(target)) {
		return visibleRange.contains(target) ? null : findScrollTopForTarget(request);
	}
	const passesEnd = range.isAfter(visibleRange) || range.intersects(visibleRange.collapseToEnd());
	if (request.followsReading ? !passesEnd : visibleRange.contains(range)) {
		return null;
	}
	if (request.isSameRange) {
		return findScrollTopForTarget(request);
	}
	const [targetRects, rangeRects] = await Promise.all([
		page.fetchOverlayRectsForContentLocation(target),
		page.fetchOverlayRectsForContentLocation(range),
	]);
	const [targetRect] = targetRects.rects;
	if (!targetRect || rangeRects.rects.length === 0) {
		return findScrollTopForTarget(request);
	}
	const band = getScrollBand(targetRect.top, clientHeight, offsets);
	const top = Math.min(...rangeRects.rects.map((rect) => rect.top));
	const bottom = Math.max(...rangeRects.rects.map((rect) => rect.bottom));
	const wanted = passesEnd ? bottom - clientHeight + offsets.bottom : top - offsets.top;
	return clamp(wanted, band.lower, band.upper);
}

async function findScrollTopForTarget(request: KeepInViewRequest): Promise<number | null> {
	const { clientHeight, offsets, page, target, visibleRange } = request;
	const { rects } = await page.fetchOverlayRectsForContentLocation(target);
	const [rect] = rects;
	if (!rect) {
		return null;
	}
	const band = getScrollBand(rect.top, clientHeight, offsets);
	if (target.isBefore(visibleRange)) {
		return band.upper;
	}
	return target.isAfter(visibleRange) ? band.lower : null;
}

function isInDocumentOf(page: IRenderableDocumentPage, range: IContentLocation): boolean {
	const index = page.getReaderDocument().getIndexInSpine();
	return range.getReaderDocuments().every((document) => document.getIndexInSpine() === index);
}
