import {
	boxOf,
	createRange,
	findAll,
	offsetHeightOf,
	ownerDocumentOf,
} from "../../../../core/dom/documentMembers.ts";
import { setImportant, viewOf } from "../elementStyles.ts";

/** A picture higher than this part of the page was a page of its own in the printed book. */
const pagePictureHeight = 0.6;

/**
 * Chapters of comics hold one page after the other. Two of them would fit on one page of the reader when they are made
 * smaller, and nobody could read them.
 */
export function partPagePictures(root: Element): void {
	const document = ownerDocumentOf(root);
	const pictures = findAll(root, "img") as HTMLElement[];
	if (!document || pictures.length < 2) {
		return;
	}
	// Made for few elements only: browsers update each range that exists at every change of the document.
	const range = createRange(document);
	const limit = viewOf(root).innerHeight * pagePictureHeight;
	const areLarge = pictures.map((picture) => offsetHeightOf(picture) > limit);
	const followers = pictures.filter((picture, index) => {
		const previous = pictures[index - 1];
		return previous && areLarge[index] && areLarge[index - 1] && followsAtOnce(picture, previous, range);
	});
	for (const picture of followers) {
		setImportant(picture, { "break-before": "page" });
	}
}

function followsAtOnce(picture: Element, previous: Element, range: Range): boolean {
	if (boxOf(picture).top < boxOf(previous).bottom - 1) {
		return false;
	}
	range.setStartAfter(previous);
	range.setEndBefore(picture);
	return range.toString().trim() === "";
}
