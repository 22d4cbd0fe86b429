import { getAttribute, localNameOf, removeAttribute } from "../../../core/dom/documentMembers.ts";
import { chapterLimits } from "./chapterLimits.ts";

/** Tells how much a picture has to draw, in bytes. */
export const drawingSizeAttribute = "data-lumestra-drawing-size";
export const cheapPixelsAttribute = "data-lumestra-cheap-pixels";

/** No page shows more different ones, so these may be as large as they like. */
const mostDifferent = 20;
/** In pixels of CSS: what browsers draw at once of a long document, around what the reader sees. */
const heightDrawnAtOnce = 3000;

interface ShownDrawing {
	element: Element;
	src: string;
	/** In bytes. */
	size: number;
}

/** So small that a page shows thousands, pictures can take a browser seconds to draw. Those too many stay empty. */
export function limitPicturesOnPage(page: Element | DocumentFragment): void {
	limitPictures(findPictures(page));
}

/** The same for a laid out document that is read downwards. */
export function limitPicturesDownwards(root: Element): void {
	const parts = new Map<number, Element[]>();
	for (const picture of findPictures(root)) {
		const place = Math.floor(picture.getBoundingClientRect().top / heightDrawnAtOnce);
		const part = parts.get(place) ?? [];
		part.push(picture);
		parts.set(place, part);
	}
	parts.forEach(limitPictures);
}

/** Those behind the first bytes of copies. */
export function findSurplus(drawings: readonly ShownDrawing[], mostCopied: number): ShownDrawing[] {
	const known = new Set<string>();
	let copied = 0;
	return drawings.filter(({ src, size }) => {
		if (known.size < mostDifferent && !known.has(src)) {
			known.add(src);
			return false;
		}
		copied += size;
		return copied > mostCopied;
	});
}

function findPictures(page: Element | DocumentFragment): Element[] {
	return Array.from(page.querySelectorAll(`[${drawingSizeAttribute}], [${cheapPixelsAttribute}]`));
}

function limitPictures(pictures: readonly Element[]): void {
	const drawings = pictures
		.map((element) => ({
			element,
			src: getAttribute(element, nameOfSource(element)) ?? "",
			size: Number(getAttribute(element, drawingSizeAttribute)),
		}))
		.filter(({ size }) => size > 0);
	let room: number = chapterLimits.cheapPixels;
	const tooLarge = pictures.filter((element) => {
		// A book may write such an attribute itself.
		const pixels = Math.max(Number(getAttribute(element, cheapPixelsAttribute)) || 0, 0);
		const isTooLarge = pixels > room;
		room -= isTooLarge ? 0 : pixels;
		return isTooLarge;
	});
	const surplus = findSurplus(drawings, chapterLimits.drawingsOnPage).map(({ element }) => element);
	for (const element of [...tooLarge, ...surplus]) {
		removeAttribute(element, nameOfSource(element));
	}
}

function nameOfSource(element: Element): string {
	switch (localNameOf(element)) {
		case "img":
			return "src";
		case "video":
			return "poster";
		default:
			return "xlink:href";
	}
}
