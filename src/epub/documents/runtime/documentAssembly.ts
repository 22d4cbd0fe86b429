import {
	findAllInDocument,
	fontsOf,
	getAttribute,
	insertNode,
	localNameOf,
	removeAttribute,
	removeNode,
	setAttribute,
} from "../../../core/dom/documentMembers.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import { waitUntilImageLoaded } from "../../../core/media/shownImages.ts";
import { waitAtMost } from "../../../core/tasks/waitAtMost.ts";
import { finishUrgentWork } from "../../../engine/support/BackgroundWork.ts";
import { readImageSource } from "../behaviours/mediaSources.ts";
import { contentRootOf } from "../dom/domPositions.ts";
import { interactiveMends } from "../layout/interactiveMends.ts";
import { mendChapter } from "../layout/mendLayout.ts";
import { fixVideoSizes } from "../layout/pictures/MediaLoadWaiter.ts";
import type { SerializedDomNode } from "../preparation/scripts/serializedDomNodes.ts";
import { createNode } from "./domRecords.ts";
import type { ImageSourceProxy } from "./sources/ImageSourceProxy.ts";
import type { MediaElementProxy } from "./sources/MediaElementProxy.ts";

const posterTimeoutMs = 4000;
const fontTimeoutMs = 2000;

/** The book's scripts should find the document as its author wrote it. */
export function removeRuntimeScript(): void {
	findAllInDocument(document, "[data-lumestra-iframe-runtime]").forEach(removeNode);
}

/** Takes the text of a record whose children belong into the body. */
export function appendToBody(text: string): void {
	const body = contentRootOf(document);
	const { childNodes }: SerializedDomNode = JSON.parse(text);
	for (const child of childNodes) {
		if (body) {
			insertNode(body, createNode(child), null);
		}
	}
}

/**
 * Gives pictures, sounds and films the sources that were taken from them when the document was prepared. The promises
 * settle when the pictures are there, or will not come.
 */
export function assignSources(images: ImageSourceProxy, media: MediaElementProxy): Promise<void>[] {
	const pictures: Promise<void>[] = [];
	for (const element of findAllInDocument(document, "audio, video") as HTMLMediaElement[]) {
		setAttribute(element, "playsinline", "true");
		media.adopt(element);
	}
	for (const element of findAllInDocument(document, "img, image, video")) {
		try {
			const source = readImageSource((name) => getAttribute(element, name));
			if (source) {
				// The frame is not seen yet, so a lazy picture would never come.
				removeAttribute(element, "loading");
				if (localNameOf(element) !== "video") {
					pictures.push(waitForPicture(element));
				}
				images.assign(element, source.src);
			}
		} catch (error) {
			Logger.logError(error);
		}
	}
	return pictures;
}

function waitForPicture(element: Element): Promise<void> {
	return new Promise((resolve) => {
		for (const type of ["load", "error"]) {
			element.addEventListener(type, () => resolve(), { once: true });
		}
	});
}

/** Shows the document, which the reader page hid while it had no styles. */
export function showRoot(root: Element): void {
	const attribute = "data-lumestra-org-style";
	const style = getAttribute(root, attribute);
	if (style !== null) {
		removeAttribute(root, attribute);
		if (style) {
			setAttribute(root, "style", style);
		} else {
			removeAttribute(root, "style");
		}
	}
}

/** The layout depends on them. */
export async function waitForFonts(root: Element): Promise<void> {
	// Fonts are loaded only when something is laid out with them.
	root.getBoundingClientRect();
	await waitAtMost(fontTimeoutMs, fontsOf(document).ready);
}

/** For whole documents that flow. */
export async function fixLayout(images: ImageSourceProxy): Promise<void> {
	const videos = findAllInDocument(document, "video") as HTMLVideoElement[];
	if (videos.length > 0) {
		// A video without a poster would get a black one.
		await waitAtMost(posterTimeoutMs, Promise.all(videos.map((video) => images.waitForSource(video))));
	}
	// Pictures with a size in the book have their place before they come, and the first page needn't wait for them. No size is
	// written down for the others: scripts put other pictures into the same elements.
	const pictures = findAllInDocument(document, "img:not([width][height])") as HTMLImageElement[];
	await Promise.all([
		fixVideoSizes(videos),
		...pictures.map((picture) => waitUntilImageLoaded(picture).catch(() => {})),
	]);
	await finishUrgentWork(mendChapter(document, interactiveMends));
}
