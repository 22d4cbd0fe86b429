import {
	findAll,
	findAllInDocument,
	getAttribute,
	ownerDocumentOf,
	removeAttribute,
	windowOf,
} from "../../../core/dom/documentMembers.ts";
import { MediaType, MediaTypeCategory } from "../../../core/io/MediaType.ts";
import { MediaTypeDetector } from "../../../core/io/MediaTypeDetector.ts";
import { logFailureAsWarning } from "../../../core/logging/logFailure.ts";
import { ImageUtils } from "../../../core/media/ImageUtils.ts";
import { readPlainDimensions } from "../../../core/media/plainDimensions.ts";
import { waitUntilImageLoaded } from "../../../core/media/shownImages.ts";
import type { URL } from "../../../core/url/URL.ts";
import { Base64 } from "../../../core/util/Base64.ts";
import type { IProcessedDocument } from "../preparation/IProcessedDocument.ts";
import { chapterLimits } from "../preparation/limits/chapterLimits.ts";
import { setPictureUrl } from "../preparation/pictureUrls.ts";
import { postponedUrlAttribute } from "./postponedDrawings.ts";

/** Those of drawings are object URLs. */
const postponedPhotos = `img[${postponedUrlAttribute}]:not([${postponedUrlAttribute}^="blob:"])`;
const acceptedTypes = [MediaTypeCategory.IMAGE];
/** Others don't tell enough at their beginning. */
const photoTypes: readonly (string | null)[] = [MediaType.IMAGE_JPEG, MediaType.IMAGE_PNG];
/** In bytes. The first page shows some of them. */
const loadedAtOnce = 500_000;
/** In bytes. What is smaller is loaded as fast as its beginning. */
const smallestPhoto = 50_000;
/** In bytes. Cameras put up to 64 KB before the size, among them a small picture. */
const longestHeader = 70_000;

/** Stands for a photograph while the chapter is laid out. */
interface StandIn {
	url: string;
	/** Of the photograph. */
	pixels: number;
}

/**
 * A chapter of a travel book holds dozens of megabytes of photographs, and its layout asks for nothing but their sizes.
 * So those behind the first ones are loaded with their pages.
 */
export class PhotoPostponement {
	readonly #document: IProcessedDocument;
	readonly #standIns = new Map<string, Promise<StandIn | null> | null>();
	#room = loadedAtOnce;

	constructor(document: IProcessedDocument) {
		this.#document = document;
	}

	/** To be called in the order of the chapter. Null for what is to be loaded at once. */
	findStandIn(url: URL): Promise<StandIn | null> | null {
		let standIn = this.#standIns.get(url.href);
		if (standIn === undefined) {
			const provider = this.#document.getPublicationResources().getResourceProvider();
			const size = provider.getDivisibleSize?.(url, { accept: acceptedTypes }) ?? 0;
			const isPhoto = photoTypes.includes(MediaTypeDetector.getMediaTypeByExtension(url.pathname));
			standIn = isPhoto && size > smallestPhoto && this.#room <= 0 ? this.#createStandIn(url) : null;
			this.#room -= size;
			this.#standIns.set(url.href, standIn);
		}
		return standIn;
	}

	/** Null when the beginning doesn't tell enough. */
	async #createStandIn(url: URL): Promise<StandIn | null> {
		const provider = this.#document.getPublicationResources().getResourceProvider();
		const response = await provider.fetch(url, { accept: acceptedTypes, longestStart: longestHeader });
		const size = readPlainDimensions(await response.asUint8Array());
		const pixels = size ? size.width * size.height : Number.POSITIVE_INFINITY;
		if (!size || Math.max(size.width, size.height) > 0xffff || pixels > chapterLimits.pixels) {
			return null;
		}
		const bytes = ImageUtils.createBlankGifImageData(size.width, size.height);
		return {
			url: `data:${MediaType.IMAGE_GIF};base64,${Base64.encode(bytes)}`,
			pixels,
		};
	}
}

/** Begins to load those of a page that is about to be shown: they come while its frame does. */
export function loadPostponedPhotos(page: Element, chapter: IProcessedDocument): void {
	for (const image of findAll(page, postponedPhotos)) {
		// Who shows it asks again, and tells of the failure.
		fetchPhoto(image, chapter).catch(() => {});
	}
}

/** Null for a page without any. Never fails: the place of a photograph that doesn't come stays empty. */
export function showPostponedPhotos(page: Document, chapter: IProcessedDocument): Promise<unknown> | null {
	const images = findAllInDocument(page, postponedPhotos) as HTMLImageElement[];
	return images.length > 0 ? Promise.all(images.map((image) => showPhoto(image, chapter))) : null;
}

async function showPhoto(image: HTMLImageElement, chapter: IProcessedDocument): Promise<void> {
	const url = await fetchPhoto(image, chapter).catch((error) => {
		logFailureAsWarning(error);
		return null;
	});
	// In a page that is gone, nothing loads any more.
	if (windowOf(ownerDocumentOf(image))) {
		if (url) {
			setPictureUrl(image, url);
		}
		removeAttribute(image, postponedUrlAttribute);
		await waitUntilImageLoaded(image).catch(() => {});
	}
}

async function fetchPhoto(image: Element, chapter: IProcessedDocument): Promise<string> {
	const url = getAttribute(image, postponedUrlAttribute) ?? "";
	return (await chapter.getResourceCacheClient().fetchBrowserNativeUrl(url, acceptedTypes)).data;
}
