import { removeAttribute } from "../../../core/dom/documentMembers.ts";
import { MediaType } from "../../../core/io/MediaType.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";
import { chapterLimits } from "../preparation/chapterLimits.ts";
import type { IProcessedDocument } from "../preparation/IProcessedDocument.ts";
import { findSurplus } from "../preparation/limitPicturesOnPage.ts";
import type { MediaSourceRecord } from "../preparation/MediaSourceProcessor.ts";
import { measureDrawingFile } from "../resources/measureDrawingFile.ts";

/** The frame asks for its pictures by itself, so those that would take too long to draw are taken out before. */
export async function limitLoadedDrawings(
	document: IProcessedDocument,
	isReflowable: boolean,
): Promise<void> {
	const pictures = document
		.getMediaElements()
		.flatMap(({ element, imgSource }) => (imgSource ? [{ element, imgSource }] : []));
	const sources = new Map(pictures.map(({ imgSource }) => [imgSource.src, imgSource]));
	const sizes = new Map<string, number>();
	await Promise.all(
		[...sources].map(async ([src, source]) => sizes.set(src, await measureDrawing(document, source))),
	);
	const drawings = pictures
		.map(({ element, imgSource: { src } }) => ({ element, src, size: sizes.get(src) ?? 0 }))
		.filter(({ size }) => size > 0);
	const most = isReflowable ? chapterLimits.drawingsInChapter : chapterLimits.drawingsOnPage;
	for (const { element } of findSurplus(drawings, most)) {
		removeAttribute(element, "data-lumestra-image-src");
	}
}

/** In bytes; 0 for pictures of other kinds. */
async function measureDrawing(document: IProcessedDocument, source: MediaSourceRecord): Promise<number> {
	if (source.isDataUrl) {
		return source.type === MediaType.IMAGE_SVG ? source.src.length : 0;
	}
	const provider = document.getPublicationResources().getResourceProvider();
	return measureDrawingFile(provider, URLUtils.resolve(source.src, document.getContentUrl()));
}
