/*
 * Finds the SVG drawings among a document's pictures and takes the source attribute off those
 * beyond the limits for a page or a chapter. Sizes are measured first, for each distinct source;
 * the costlier tag count, which needs the text of the drawings, follows only when the sizes add up
 * to more than the harmless amount. Both results are then joined to the elements again, and
 * findSurplus chooses among these.
 */
import { removeAttribute } from "../../../core/dom/documentMembers.ts";
import { MediaType } from "../../../core/io/MediaType.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";
import { countTags } from "../../../core/xml/countTags.ts";
import type { IProcessedDocument } from "../preparation/IProcessedDocument.ts";
import { chapterLimits } from "../preparation/limits/chapterLimits.ts";
import { readDrawingUrl } from "../preparation/limits/drawings/drawingMarkup.ts";
import { findSurplus } from "../preparation/limits/limitPicturesOnPage.ts";
import type { MediaSourceRecord } from "../preparation/MediaSourceProcessor.ts";
import { measureDrawingFile } from "../resources/measureDrawingFile.ts";

/** In bytes, of all drawings together: they can't have too many tags. */
const harmlessSize = 1_000_000;

/** The frame asks for its pictures by itself, so those that would take too long to draw are taken out before. */
export async function limitLoadedDrawings(
	document: IProcessedDocument,
	isReflowable: boolean,
): Promise<void> {
	const pictures = document
		.getMediaElements()
		.flatMap(({ element, imgSource }) => (imgSource ? [{ element, imgSource }] : []));
	// Elements that share a source are measured once, yet each stays an entry of its own in the
	// list of drawings below.
	const sources = Array.from(new Map(pictures.map(({ imgSource }) => [imgSource.src, imgSource])).values());
	const sizes = await measureAll(sources, (source) => measureDrawing(document, source));
	// Two drawings of 400,000 and 600,000 add up to exactly the limit and still pass: no text is
	// fetched and their tags count as 0. The limits are applied to them all the same.
	const isHarmless = Array.from(sizes.values()).reduce((sum, size) => sum + size, 0) <= harmlessSize;
	const counted = isHarmless ? [] : sources.filter(({ src }) => sizes.get(src));
	const tags = await measureAll(counted, (source) => countTagsOfDrawing(document, source));
	const drawings = pictures
		.map(({ element, imgSource: { src } }) => ({
			element,
			src,
			size: sizes.get(src) ?? 0,
			tags: tags.get(src) ?? 0,
		}))
		.filter(({ size }) => size > 0);
	// A flowing document is held to the limit for a chapter, any other to that for a single page.
	const most = isReflowable ? chapterLimits.drawingsInChapter : chapterLimits.drawingsOnPage;
	for (const { element } of findSurplus(drawings, most)) {
		removeAttribute(element, "data-lumestra-image-src");
	}
}

/**
 * All sources are measured at the same time, and the result is keyed by their address. One
 * rejected measurement rejects the whole.
 */
async function measureAll(
	sources: readonly MediaSourceRecord[],
	measure: (source: MediaSourceRecord) => Promise<number>,
): Promise<Map<string, number>> {
	return new Map(
		await Promise.all(sources.map(async (source) => [source.src, await measure(source)] as const)),
	);
}

/** In bytes; 0 for pictures of other kinds. */
async function measureDrawing(document: IProcessedDocument, source: MediaSourceRecord): Promise<number> {
	if (source.isDataUrl) {
		// The length of the whole data URL, prefix and encoding included, stands in for the size
		// of the drawing.
		return source.type === MediaType.IMAGE_SVG ? source.src.length : 0;
	}
	const provider = document.getPublicationResources().getResourceProvider();
	return measureDrawingFile(provider, URLUtils.resolve(source.src, document.getContentUrl()));
}

async function countTagsOfDrawing(document: IProcessedDocument, source: MediaSourceRecord): Promise<number> {
	if (source.isDataUrl) {
		return countTags(readDrawingUrl(source.src) ?? "");
	}
	const url = URLUtils.resolve(source.src, document.getContentUrl());
	try {
		// A text that can't be fetched counts as 0 tags instead of failing the whole document. The
		// drawing stays in the list, since its size is above 0.
		return countTags((await document.getResourceCacheClient().fetchText(url)).data);
	} catch {
		// The frame will hear of it, too.
		return 0;
	}
}
