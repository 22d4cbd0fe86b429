import { findAll, isHtmlElement, offsetWidthOf, parentOf } from "../../../core/dom/documentMembers.ts";
import { maxColumnWidth } from "./columnsInRow.ts";
import { computedStyleOf, readPixels, setImportant, viewOf } from "./elementStyles.ts";

/** In letter heights: a column this narrow holds a word or two in each line. */
const narrowestColumn = 6;

/** Pictures that leave the text beside them no room to speak of get the whole column. */
export function fixNarrowFloats(root: Element): void {
	const floats = new Set(findAll(root, "img, video").flatMap((picture) => findFloat(picture) ?? []));
	const values = { display: "block", float: "none", "margin-left": "auto", "margin-right": "auto" };
	for (const element of [...floats].filter(leavesNarrowColumn)) {
		setImportant(element, values);
	}
}

/** What floats of a picture and the elements that it stands in. */
function findFloat(picture: Element): HTMLElement | null {
	for (let node: Node | null = picture; isHtmlElement(node); node = parentOf(node)) {
		const { cssFloat, display } = computedStyleOf(node);
		if (cssFloat !== "none") {
			return node;
		}
		if (node !== picture && !display.startsWith("inline")) {
			break;
		}
	}
	return null;
}

function leavesNarrowColumn(element: HTMLElement): boolean {
	const parent = parentOf(element);
	if (!isHtmlElement(parent)) {
		return false;
	}
	const { fontSize, width } = computedStyleOf(parent);
	const { marginLeft, marginRight } = computedStyleOf(element);
	const size = readPixels(fontSize);
	const rest = readPixels(width) - offsetWidthOf(element) - readPixels(marginLeft) - readPixels(marginRight);
	// The text may stand beside a box that is just as wide as the picture.
	const isInBox = rest <= size && readPixels(width) < viewOf(element).innerWidth * maxColumnWidth;
	return rest < size * narrowestColumn && !isInBox;
}
