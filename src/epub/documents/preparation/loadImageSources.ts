import { isConnected, setAttribute, setAttributeNS } from "../../../core/dom/documentMembers.ts";
import { XmlNamespace } from "../../../core/dom/XmlNamespace.ts";
import { MediaType, MediaTypeCategory } from "../../../core/io/MediaType.ts";
import { logFailureAsWarning } from "../../../core/logging/logFailure.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";
import { BackgroundWork } from "../../../engine/support/BackgroundWork.ts";
import { chapterLimits } from "./chapterLimits.ts";
import { countPixels } from "./countPixels.ts";
import type { IProcessedDocument } from "./IProcessedDocument.ts";
import { limitDrawingUrl } from "./limitDrawingMarkup.ts";
import { drawingSizeAttribute } from "./limitDrawingsOnPage.ts";
import type { MediaElementEntry, MediaSourceRecord } from "./MediaSourceProcessor.ts";

/** More take too long without a rest. Few chapters have as many. */
const atOnce = 500;

/**
 * Gives images and posters URLs that the web view can load: data URLs with `inline`, else object URLs. A picture
 * that fails is left without one. Call it once everything unwanted is out of the document.
 */
export async function loadImageSources(
	document: IProcessedDocument,
	inline: boolean,
	allowRemote: boolean,
): Promise<void> {
	const entries = document.getMediaElements();
	const drawings = new Map<string, number>();
	const work = new BackgroundWork();
	const loads: Promise<void>[] = [];
	for (let start = 0; start < entries.length; start += atOnce) {
		if (start > 0) {
			await work.rest();
		}
		const next = entries.slice(start, start + atOnce);
		loads.push(...next.map((entry) => loadImageSource(document, entry, drawings, inline, allowRemote)));
	}
	await Promise.all(loads);
}

async function loadImageSource(
	document: IProcessedDocument,
	entry: MediaElementEntry,
	drawings: Map<string, number>,
	inline: boolean,
	allowRemote: boolean,
): Promise<void> {
	const { element, imgSource, tagName } = entry;
	if (!imgSource || tagName === "audio" || tagName === "picture" || !isConnected(element)) {
		return;
	}
	try {
		const { url, pixels = 0 } = await findImage(document, element, imgSource, drawings, inline, allowRemote);
		if (url && pixels <= chapterLimits.pixels) {
			if (pixels > chapterLimits.pixelsAtOnce) {
				setAttribute(element, "decoding", "async");
			}
			setImageUrl(entry, url);
		}
	} catch (error) {
		logFailureAsWarning(error);
	}
}

async function findImage(
	document: IProcessedDocument,
	element: Element,
	{ isDataUrl, src, type }: MediaSourceRecord,
	/** The bytes of each, with all its copies so far. */
	drawings: Map<string, number>,
	inline: boolean,
	allowRemote: boolean,
): Promise<{ url: string | null; pixels?: number | undefined }> {
	if (isDataUrl) {
		if (type === MediaType.IMAGE_SVG) {
			setAttribute(element, drawingSizeAttribute, String(src.length));
			return { url: limitDrawingUrl(src) };
		}
		return type?.startsWith("image/") ? { url: src, pixels: countPixels(src) } : { url: null };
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
	const { data, metadata } = await document
		.getResourceCacheClient()
		.fetchBrowserNativeUrl(url, accept, inline);
	if (metadata.mediaType === MediaType.IMAGE_SVG) {
		const { size = 0 } = metadata;
		setAttribute(element, drawingSizeAttribute, String(size));
		drawings.set(url.href, (drawings.get(url.href) ?? 0) + size);
	}
	const isTooMuch = (drawings.get(url.href) ?? 0) > chapterLimits.copiedDrawing;
	return { url: isTooMuch ? null : data, pixels: metadata.pixels };
}

function setImageUrl({ element, tagName }: MediaElementEntry, url: string): void {
	if (tagName === "image") {
		setAttributeNS(element, XmlNamespace.XLINK, "xlink:href", url);
	} else {
		setAttribute(element, tagName === "img" ? "src" : "poster", url);
	}
}
