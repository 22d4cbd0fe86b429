import { getOrCreate } from "../../../../core/collections/getOrCreate.ts";
import { getAttribute } from "../../../../core/dom/documentMembers.ts";
import { dropPicture, getFinalPictureUrl, showPostponedDrawing } from "../postponedDrawings.ts";
import { chapterLimits } from "./chapterLimits.ts";

/** Tells how much a picture has to draw, in bytes. */
export const drawingSizeAttribute = "data-lumestra-drawing-size";
export const drawingTagsAttribute = "data-lumestra-drawing-tags";
export const cheapPixelsAttribute = "data-lumestra-cheap-pixels";

/** No page shows more different ones, so their bytes don't count. */
const mostDifferent = 20;
/** In pixels of CSS: what browsers draw at once of a long document, around what the reader sees. */
export const heightDrawnAtOnce = 3000;

interface ShownDrawing {
	element: Element;
	src: string;
	/** In bytes. */
	size: number;
	tags: number;
}

/** So small that a page shows thousands, pictures can take a browser seconds to draw. Those too many stay empty. */
export function limitPicturesOnPage(page: Element | DocumentFragment): void {
	const pictures = findPictures(page);
	limitPictures(pictures);
	pictures.forEach(showPostponedDrawing);
}

/** The same for a laid out document that is read downwards. Answers the pictures that may be postponed. */
export function limitPicturesDownwards(root: Element): Element[] {
	const pictures = findPictures(root);
	const parts = new Map<number, Element[]>();
	for (const picture of pictures) {
		const place = Math.floor(picture.getBoundingClientRect().top / heightDrawnAtOnce);
		getOrCreate(parts, place, () => []).push(picture);
	}
	parts.forEach(limitPictures);
	return pictures;
}

/** Different ones with more tags than one may have, and copies behind the first bytes of copies. */
export function findSurplus(drawings: readonly ShownDrawing[], mostCopied: number): ShownDrawing[] {
	const known = new Set<string>();
	const tooMany = new Set<string>();
	let room: number = chapterLimits.tagsOfDrawing;
	let copied = 0;
	return drawings.filter(({ src, size, tags }) => {
		const isNew = !known.has(src);
		known.add(src);
		if (isNew && tags > room) {
			tooMany.add(src);
		}
		if (tooMany.has(src)) {
			return true;
		}
		if (isNew) {
			room -= tags;
		}
		copied += isNew && known.size <= mostDifferent ? 0 : size;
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
			src: getFinalPictureUrl(element) ?? "",
			size: readCount(element, drawingSizeAttribute),
			tags: readCount(element, drawingTagsAttribute),
		}))
		.filter(({ size }) => size > 0);
	let room: number = chapterLimits.cheapPixels;
	const tooLarge = pictures.filter((element) => {
		const pixels = readCount(element, cheapPixelsAttribute);
		const isTooLarge = pixels > room;
		room -= isTooLarge ? 0 : pixels;
		return isTooLarge;
	});
	const surplus = findSurplus(drawings, chapterLimits.drawingsOnPage).map(({ element }) => element);
	for (const element of [...tooLarge, ...surplus]) {
		dropPicture(element);
	}
}

/** A book may write such an attribute itself. */
function readCount(element: Element, name: string): number {
	return Math.max(Number(getAttribute(element, name)) || 0, 0);
}
