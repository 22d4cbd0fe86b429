import { findAllInDocument } from "../../../core/dom/documentMembers.ts";
import { computedStyleOf, setImportant } from "./elementStyles.ts";

/** Of an equal part of the row. The rest is for the padding of its cells. */
const fairShare = 0.7;

/**
 * Pictures may be no wider than what they stand in. In the cells of tables, browsers squeeze such pictures until the text
 * beside them has all the room that it can use.
 */
export function fixSqueezedPictures(document: Document): void {
	const pictures = findAllInDocument(document, "td img, th img") as HTMLElement[];
	const limits = pictures.map((picture) => {
		// Where the book gives a narrower limit, it means an icon.
		if (computedStyleOf(picture).maxWidth !== "100%") {
			return null;
		}
		const row = picture.closest("tr");
		const limit = row ? (row.offsetWidth / row.childElementCount) * fairShare : 0;
		return picture.offsetWidth < limit ? limit : null;
	});
	for (const [index, picture] of pictures.entries()) {
		const limit = limits[index];
		if (limit) {
			setImportant(picture, { "max-width": `${limit}px` });
		}
	}
}
