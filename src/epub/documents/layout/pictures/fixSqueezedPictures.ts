import {
	childElementCountOf,
	findAllInDocument,
	isHtmlElement,
	localNameOf,
	offsetWidthOf,
	parentOf,
} from "../../../../core/dom/documentMembers.ts";
import { placesItems } from "../beforeCut/columnsInRow.ts";
import { computedStyleOf, setImportant } from "../elementStyles.ts";
import { capSideSpace } from "../width/capSideSpace.ts";

/** What a picture should get of an equal part of its row. The rest is for the padding of the cells. */
const fairShare = 0.7;

/**
 * Pictures may be no wider than what they stand in. In the cells of tables and in flexible boxes, browsers squeeze such
 * pictures until the text beside them has all the room that it can use.
 */
export function fixSqueezedPictures(document: Document): void {
	// Wide margins of the document squeeze them as well, down to nothing in large text.
	capSideSpace(document);
	const pictures = findAllInDocument(document, "img") as HTMLElement[];
	const parts = new Map<Node, number>();
	const limits = pictures.map((picture) => {
		// Where the book gives a narrower limit, it means an icon.
		const isFree = computedStyleOf(picture).maxWidth === "100%";
		const limit = isFree ? measurePart(parentOf(picture), parts) * fairShare : 0;
		return offsetWidthOf(picture) < limit ? limit : null;
	});
	for (const [index, picture] of pictures.entries()) {
		const limit = limits[index];
		if (limit) {
			setImportant(picture, { "max-width": `${limit}px` });
		}
	}
}

/** Of the row that the node stands in; 0 without one. Pictures side by side have the same ancestors. */
function measurePart(node: Node | null, parts: Map<Node, number>): number {
	if (!isHtmlElement(node)) {
		return 0;
	}
	const known = parts.get(node);
	if (known !== undefined) {
		return known;
	}
	const count = countColumns(node);
	const part = count > 0 ? offsetWidthOf(node) / count : measurePart(parentOf(node), parts);
	parts.set(node, part);
	return part;
}

/** 0 for what isn't a row. */
function countColumns(element: HTMLElement): number {
	const { display, gridTemplateColumns } = computedStyleOf(element);
	if (display.endsWith("grid")) {
		return gridTemplateColumns.split(" ").length;
	}
	return localNameOf(element) === "tr" || placesItems(display) ? childElementCountOf(element) : 0;
}
