import { isConnected, localNameOf, setAttribute } from "../../../core/dom/documentMembers.ts";
import { MediaTypeCategory } from "../../../core/io/MediaType.ts";
import { logFailureAsWarning } from "../../../core/logging/logFailure.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";
import { BackgroundWork } from "../../../engine/support/BackgroundWork.ts";
import { DrawingPostponement, postponedUrlAttribute } from "../longChapters/postponedDrawings.ts";
import { PhotoPostponement } from "../longChapters/postponedPhotos.ts";
import type { IProcessedDocument } from "./IProcessedDocument.ts";
import { setPictureUrl } from "./pictureUrls.ts";
import type { MediaElementEntry, MediaSourceRecord } from "./processors/MediaSourceProcessor.ts";

/** More take too long without a rest. Few chapters have as many. */
const atOnce = 500;
/** Decoded while the page waits. Those of cameras take seconds. */
const pixelsAtOnce = 2 ** 23;

interface PictureLoading {
	/** As data URLs. */
	inline: boolean;
	allowRemote: boolean;
	drawings: DrawingPostponement;
	/** Null where photographs can't come later. */
	photos: PhotoPostponement | null;
}

interface LoadedImage {
	url: string | null;
	pixels?: number | undefined;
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
	const loading: PictureLoading = {
		inline,
		allowRemote,
		drawings: new DrawingPostponement(),
		photos: postponesPhotos ? new PhotoPostponement(document) : null,
	};
	const work = new BackgroundWork();
	const loads: Promise<void>[] = [];
	for (let start = 0; start < entries.length; start += atOnce) {
		if (start > 0) {
			await work.rest();
		}
		const next = entries.slice(start, start + atOnce);
		loads.push(...next.map((entry) => loadImageSource(document, entry, loading)));
	}
	await Promise.all(loads);
}

async function loadImageSource(
	document: IProcessedDocument,
	{ element, imgSource }: MediaElementEntry,
	loading: PictureLoading,
): Promise<void> {
	if (!imgSource || !isConnected(element)) {
		return;
	}
	try {
		const { url, pixels = 0, tags = 0 } = await findImage(document, element, imgSource, loading);
		if (url) {
			if (pixels > pixelsAtOnce) {
				setAttribute(element, "decoding", "async");
			}
			setPictureUrl(element, url);
			if (tags > 0) {
				await loading.drawings.postpone(element, tags, () => fetchFile(document, imgSource));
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
	{ inline, allowRemote, photos }: PictureLoading,
): Promise<LoadedImage> {
	if (isDataUrl) {
		return { url: type?.startsWith("image/") ? src : null };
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
	const standIn = localNameOf(element) === "img" && !type ? await photos?.findStandIn(url) : null;
	if (standIn) {
		setAttribute(element, postponedUrlAttribute, url.href);
		return { url: standIn.url, pixels: standIn.pixels };
	}
	const { data, metadata } = await document
		.getResourceCacheClient()
		.fetchBrowserNativeUrl(url, accept, inline);
	return { url: data, pixels: metadata.pixels, tags: metadata.tags };
}
