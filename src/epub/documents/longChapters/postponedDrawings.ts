import {
	createHtmlElement,
	findAll,
	getAttribute,
	removeAttribute,
	setAttribute,
} from "../../../core/dom/documentMembers.ts";
import { XmlNamespace } from "../../../core/dom/XmlNamespace.ts";
import { MediaType } from "../../../core/io/MediaType.ts";
import { waitUntilImageLoaded } from "../../../core/media/shownImages.ts";
import type { BackgroundWork } from "../../../engine/support/BackgroundWork.ts";
import { getPictureUrl, setPictureUrl } from "../preparation/pictureUrls.ts";

/** For photographs it names the file in the book, for drawings it is an object URL. */
export const postponedUrlAttribute = "data-lumestra-postponed-url";
const postponedDrawings = `[${postponedUrlAttribute}^="blob:"]`;
/** Of all drawings that load with a chapter. Browsers take ten microseconds for each, and the first page waits for them. */
const tagsAtOnce = 30_000;
const longestStart = 20_000;
const comment = /<!--.*?-->/gs;
const rootName = /<(?:[\w.-]+:)?svg\b/;
const rootTag = /(?:[^>"']|"[^"]*"|'[^']*')*>/y;
const sizeAttribute =
	/\s(?:width|height|viewBox|preserveAspectRatio|style)\s*=\s*(["'])[\w .,:;%+-]{1,60}\1/g;

/**
 * A chapter is laid out when all its pictures have loaded. Drawings beyond the first thousands of shapes wait until their
 * page is shown: an empty one of the same size stands for each.
 */
export class DrawingPostponement {
	readonly #standIns = new Map<string, Promise<string | null> | null>();
	#tags = 0;

	async postpone(element: Element, tags: number, fetchFile: () => Promise<Blob>): Promise<void> {
		const url = getPictureUrl(element);
		if (!url?.startsWith("blob:")) {
			return;
		}
		let standIn = this.#standIns.get(url);
		if (standIn === undefined) {
			this.#tags += tags;
			standIn = this.#tags > tagsAtOnce ? fetchFile().then(createStandIn) : null;
			this.#standIns.set(url, standIn);
		}
		const standInUrl = await standIn;
		if (standInUrl) {
			setPictureUrl(element, standInUrl);
			setAttribute(element, postponedUrlAttribute, url);
		}
	}
}

/** Those of a page. */
export function showPostponedDrawings(page: Element | DocumentFragment): void {
	page.querySelectorAll(postponedDrawings).forEach(showPostponedDrawing);
}

/** One after the other, so that the page can paint and answer in between. Those that the reader sees come first. */
export async function showPostponedDrawingsInTurn(
	root: Element,
	iframe: HTMLIFrameElement,
	work: BackgroundWork,
	isWanted: () => boolean,
): Promise<void> {
	const waiting = new Set(findAll(root, postponedDrawings));
	while (waiting.size > 0) {
		await work.rest();
		if (!isWanted()) {
			return;
		}
		const element = findNearest(waiting, innerHeight / 2 - iframe.getBoundingClientRect().top);
		waiting.delete(element);
		// Read here, it costs the element nothing.
		const image = createHtmlElement(element.ownerDocument, "img") as HTMLImageElement;
		image.src = getAttribute(element, postponedUrlAttribute) ?? "";
		await waitUntilImageLoaded(image).catch(() => {});
		showPostponedDrawing(element);
	}
}

function findNearest(elements: Iterable<Element>, top: number): Element {
	const distanceOf = (element: Element) => Math.abs(element.getBoundingClientRect().top - top);
	return Array.from(elements).reduce((nearest, element) =>
		distanceOf(element) < distanceOf(nearest) ? element : nearest,
	);
}

function showPostponedDrawing(element: Element): void {
	setPictureUrl(element, getAttribute(element, postponedUrlAttribute) ?? "");
	removeAttribute(element, postponedUrlAttribute);
}

/** Null where the file doesn't tell its size at once. A parser would take as long as the picture. */
async function createStandIn(file: Blob): Promise<string | null> {
	const start = (await file.slice(0, longestStart).text()).replace(comment, "");
	rootTag.lastIndex = start.search(rootName);
	const [tag] = (rootTag.lastIndex >= 0 && rootTag.exec(start)) || [];
	if (!tag) {
		return null;
	}
	// A chapter may hold the URL many thousand times, so it has to be short.
	const size = tag.match(sizeAttribute)?.join("") ?? "";
	return `data:${MediaType.IMAGE_SVG},${encodeURIComponent(`<svg xmlns="${XmlNamespace.SVG}"${size}/>`)}`;
}
