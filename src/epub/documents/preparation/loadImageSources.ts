import { getOrCreate } from "../../../core/collections/getOrCreate.ts";
import { isConnected, localNameOf, setAttribute } from "../../../core/dom/documentMembers.ts";
import { MediaType, MediaTypeCategory } from "../../../core/io/MediaType.ts";
import { logFailureAsWarning } from "../../../core/logging/logFailure.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";
import { countTags } from "../../../core/xml/countTags.ts";
import { BackgroundWork } from "../../../engine/support/BackgroundWork.ts";
import type { IProcessedDocument } from "./IProcessedDocument.ts";
import { CheapPixelCounter } from "./limits/CheapPixelCounter.ts";
import { chapterLimits } from "./limits/chapterLimits.ts";
import { countPixelsInUrl, holdsHugePicture } from "./limits/countPixels.ts";
import { readDrawingUrl } from "./limits/drawings/drawingMarkup.ts";
import { limitDrawingUrl } from "./limits/drawings/limitDrawingMarkup.ts";
import {
	cheapPixelsAttribute,
	drawingSizeAttribute,
	drawingTagsAttribute,
} from "./limits/limitPicturesOnPage.ts";
import type { MediaElementEntry, MediaSourceRecord } from "./MediaSourceProcessor.ts";
import { setPictureUrl } from "./pictureUrls.ts";
import { DrawingPostponement, postponedUrlAttribute } from "./postponedDrawings.ts";
import { PhotoPostponement } from "./postponedPhotos.ts";

/** More take too long without a rest. Few chapters have as many. */
const atOnce = 500;
/** Chapters can hold thousands of formulas, each as a drawing. */
const tagsOfFormula = 500;

interface ShownPictures {
	/** The bytes of each, with all its copies so far. */
	drawings: Map<string, number>;
	/** In data URLs, which can't be postponed, and whether there was room for each. */
	embeddedDrawings: Map<string, boolean>;
	roomForTags: number;
	pixels: CheapPixelCounter;
	postponement: DrawingPostponement;
	/** Null where photographs can't come later. */
	photos: PhotoPostponement | null;
}

interface LoadedImage {
	url: string | null;
	pixels?: number | undefined;
	cheapPixels?: number;
	/** Of a drawing in a file of its own. */
	tags?: number | undefined;
}

/**
 * Gives images and posters URLs that the web view can load: data URLs with `inline`, else object URLs. A picture that
 * fails is left without one. Call it once everything unwanted is out of the document. Where photographs may be postponed,
 * each page has to show its own.
 */
export async function loadImageSources(
	document: IProcessedDocument,
	inline: boolean,
	allowRemote: boolean,
	postponesPhotos = false,
): Promise<void> {
	const entries = document.getMediaElements();
	const shown: ShownPictures = {
		drawings: new Map(),
		embeddedDrawings: new Map(),
		roomForTags: chapterLimits.tagsOfDrawing,
		pixels: new CheapPixelCounter(),
		postponement: new DrawingPostponement(),
		photos: postponesPhotos ? new PhotoPostponement(document) : null,
	};
	const work = new BackgroundWork();
	const loads: Promise<void>[] = [];
	for (let start = 0; start < entries.length; start += atOnce) {
		if (start > 0) {
			await work.rest();
		}
		const next = entries.slice(start, start + atOnce);
		loads.push(...next.map((entry) => loadImageSource(document, entry, shown, inline, allowRemote)));
	}
	await Promise.all(loads);
}

async function loadImageSource(
	document: IProcessedDocument,
	entry: MediaElementEntry,
	shown: ShownPictures,
	inline: boolean,
	allowRemote: boolean,
): Promise<void> {
	const { element, imgSource } = entry;
	if (!imgSource || !isConnected(element)) {
		return;
	}
	try {
		const {
			url,
			pixels = 0,
			cheapPixels = 0,
			tags = 0,
		} = await findImage(document, element, imgSource, shown, inline, allowRemote);
		if (url) {
			if (pixels > chapterLimits.pixelsAtOnce) {
				setAttribute(element, "decoding", "async");
			}
			if (cheapPixels > 0) {
				setAttribute(element, cheapPixelsAttribute, String(cheapPixels));
			}
			setPictureUrl(element, url);
			if (tags > 0) {
				setAttribute(element, drawingTagsAttribute, String(tags));
				await shown.postponement.postpone(element, tags, () => fetchFile(document, imgSource));
			}
		}
	} catch (error) {
		logFailureAsWarning(error);
	}
}

function fetchFile(document: IProcessedDocument, { src, type }: MediaSourceRecord): Promise<Blob> {
	const url = URLUtils.resolve(src, document.getContentUrl());
	const accept = [type ?? MediaTypeCategory.IMAGE];
	return document
		.getResourceCacheClient()
		.fetchBlob(url, accept)
		.then(({ data }) => data);
}

async function findImage(
	document: IProcessedDocument,
	element: Element,
	{ isDataUrl, src, type }: MediaSourceRecord,
	shown: ShownPictures,
	inline: boolean,
	allowRemote: boolean,
): Promise<LoadedImage> {
	if (isDataUrl) {
		if (!type?.startsWith("image/")) {
			return { url: null };
		}
		const pixels = countPixelsInUrl(src);
		if (type === MediaType.IMAGE_SVG) {
			setAttribute(element, drawingSizeAttribute, String(src.length));
			if (!hasRoomForEmbedded(src, shown)) {
				return { url: null };
			}
		} else if (pixels > chapterLimits.pixels && holdsHugePicture(src)) {
			return { url: null };
		}
		return {
			url: limitDrawingUrl(src),
			pixels,
			cheapPixels: shown.pixels.count(src, { url: src, pixels, size: src.length }),
		};
	}
	const url = URLUtils.resolve(src, document.getContentUrl());
	const provider = document.getPublicationResources().getResourceProvider();
	if (!provider.acceptsUrl(url)) {
		// Not the record's word: a book may write such an attribute itself.
		const isOnWeb = url.protocol === "http:" || url.protocol === "https:";
		return { url: allowRemote && isOnWeb ? url.href : null };
	}
	if (provider.isUrlSupportedByBrowser(url)) {
		return { url: url.href };
	}
	const accept = [type ?? MediaTypeCategory.IMAGE];
	const standIn = localNameOf(element) === "img" && !type ? await shown.photos?.findStandIn(url) : null;
	if (standIn) {
		const { pixels } = standIn.metadata;
		setAttribute(element, postponedUrlAttribute, url.href);
		return { url: standIn.url, pixels, cheapPixels: shown.pixels.count(url.href, standIn.metadata) };
	}
	const { data, metadata } = await document
		.getResourceCacheClient()
		.fetchBrowserNativeUrl(url, accept, inline);
	if (metadata.mediaType === MediaType.IMAGE_SVG) {
		const { size = 0 } = metadata;
		setAttribute(element, drawingSizeAttribute, String(size));
		shown.drawings.set(url.href, (shown.drawings.get(url.href) ?? 0) + size);
	}
	const isTooMuch = (shown.drawings.get(url.href) ?? 0) > chapterLimits.copiedDrawing;
	const cheapPixels = shown.pixels.count(url.href, metadata);
	return { url: isTooMuch ? null : data, pixels: metadata.pixels, cheapPixels, tags: metadata.tags };
}

function hasRoomForEmbedded(url: string, shown: ShownPictures): boolean {
	return getOrCreate(shown.embeddedDrawings, url, () => {
		const tags = countTags(readDrawingUrl(url) ?? "");
		const cost = tags > tagsOfFormula ? tags : 0;
		const hasRoom = cost <= shown.roomForTags;
		shown.roomForTags -= hasRoom ? cost : 0;
		return hasRoom;
	});
}
