import { createHtmlElement, getAttribute, setAttribute } from "../../../../core/dom/documentMembers.ts";
import { logFailure } from "../../../../core/logging/logFailure.ts";
import { createBlankSvgImageDataUri, waitUntilImageLoaded } from "../../../../core/media/shownImages.ts";
import { restAfterLongWork } from "../../../../core/tasks/restAfterLongWork.ts";
import { waitAtMost } from "../../../../core/tasks/waitAtMost.ts";
import type { Dimensions } from "../../../../engine/view/renderableTypes.ts";
import type { IDocumentProcessor } from "../../preparation/ContentDocumentTransformer.ts";
import { viewOf } from "../elementStyles.ts";

const metadataTimeout = 1000;
const placeholderDelay = 16;
const defaultVideoRatio = 16 / 9;

/** A size attribute, null where it is missing. */
type SizeAttribute = number | null;

/** Answers what writes the size down. */
type MeasureSize = () => () => void;

/** Waits until the sizes of images and videos are known, and writes them down: the layout then stays as it is. */
export class MediaLoadWaiter implements IDocumentProcessor {
	readonly #waits: Promise<MeasureSize>[] = [];
	readonly #onLoaded: (document: Document) => void;

	/** The listener may still change sizes. */
	constructor(onLoaded: (document: Document) => void = () => {}) {
		this.#onLoaded = onLoaded;
	}

	leaveElement(element: Element, localName: string): void {
		if (localName === "img") {
			this.#waits.push(waitForImage(element as HTMLImageElement));
		} else if (localName === "video") {
			this.#waits.push(waitForVideo(element as HTMLVideoElement));
		}
	}

	async finish(document: Document): Promise<void> {
		const measures = await Promise.all(this.#waits);
		const start = performance.now();
		this.#onLoaded(document);
		await restAfterLongWork(start);
		writeSizes(measures);
	}
}

/** The same for videos only. */
export async function fixVideoSizes(videos: readonly HTMLVideoElement[]): Promise<void> {
	writeSizes(await Promise.all(videos.map(waitForVideo)));
}

/** All sizes are read before the first is written: each change would cost another layout. */
function writeSizes(measures: readonly MeasureSize[]): void {
	for (const write of measures.map((measure) => measure())) {
		write();
	}
}

async function waitForImage(image: HTMLImageElement): Promise<MeasureSize> {
	const width = readSizeAttribute(image, "width");
	const height = readSizeAttribute(image, "height");
	if (width !== null && height !== null) {
		return () => () => {};
	}
	await waitUntilLoaded(image);
	return () => {
		const { offsetWidth, offsetHeight, naturalWidth, naturalHeight } = image;
		const isShown = offsetWidth > 0 && offsetHeight > 0;
		// Shown, a part of the column's width counts as the pixels that it makes.
		const size = isShown ? image : { width: naturalWidth, height: naturalHeight };
		return completeSize(image, width, height, { width: size.width, height: size.height });
	};
}

function waitUntilLoaded(image: HTMLImageElement): Promise<void> {
	return waitUntilImageLoaded(image).catch((reason) => logFailure(reason, "Image not loaded"));
}

async function waitForVideo(video: HTMLVideoElement): Promise<MeasureSize> {
	const width = readSizeAttribute(video, "width");
	const height = readSizeAttribute(video, "height");
	const [posterSize] = await Promise.all([preparePoster(video), waitForMetadata(video)]);
	const { videoWidth, videoHeight } = video;
	const size = videoWidth && videoHeight ? { width: videoWidth, height: videoHeight } : posterSize;
	return () => completeSize(video, width, height, size);
}

async function waitForMetadata(video: HTMLVideoElement): Promise<void> {
	if (video.readyState < HTMLMediaElement.HAVE_METADATA) {
		const loading = new Promise((resolve) => {
			video.addEventListener("loadedmetadata", resolve, { once: true });
		});
		await waitAtMost(metadataTimeout, loading);
	}
}

/** Gives a video without a poster a black one, so that it takes its place before it plays. */
async function preparePoster(video: HTMLVideoElement): Promise<Dimensions> {
	const poster = getAttribute(video, "poster");
	if (poster) {
		// In the video's document, whose security policy it has to obey.
		const image = createHtmlElement(video.ownerDocument, "img") as HTMLImageElement;
		image.src = poster;
		await waitUntilLoaded(image);
		return { width: image.naturalWidth, height: image.naturalHeight };
	}
	const size = getPlaceholderSize(video);
	setAttribute(video, "poster", createBlankSvgImageDataUri(size.width, size.height, "#000"));
	await new Promise((resolve) => setTimeout(resolve, placeholderDelay));
	return size;
}

function getPlaceholderSize(video: HTMLVideoElement): Dimensions {
	const width = Number.parseInt(getAttribute(video, "data-lumestra-video-width") ?? "", 10) || 0;
	const height = Number.parseInt(getAttribute(video, "data-lumestra-video-height") ?? "", 10) || 0;
	if (width && height) {
		return { width, height };
	}
	const defaultHeight = 0.25 * viewOf(video).innerHeight;
	return { width: defaultHeight * defaultVideoRatio, height: defaultHeight };
}

/** Null for what is no length in pixels. */
function readSizeAttribute(element: Element, name: "width" | "height"): SizeAttribute {
	const value = getAttribute(element, name);
	if (value === null) {
		return null;
	}
	const size = Number.parseFloat(value);
	return size >= 0 && !value.trim().endsWith("%") ? size : null;
}

/** What is missing follows from the other side and the proportions. */
function completeSize(
	element: Element,
	width: SizeAttribute,
	height: SizeAttribute,
	size: Dimensions,
): () => void {
	return () => {
		if (height === null) {
			const scale = width !== null && size.width ? width / size.width : 1;
			setAttribute(element, "height", String(scale * size.height));
		}
		if (width === null) {
			const scale = height !== null && size.height ? height / size.height : 1;
			setAttribute(element, "width", String(scale * size.width));
		}
	};
}
