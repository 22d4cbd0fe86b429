import {
	boxOf,
	childElementCountOf,
	clientWidthOf,
	findAll,
	isHtmlElement,
	nextElementSiblingOf,
	offsetWidthOf,
	parentOf,
	previousElementSiblingOf,
	textContentOf,
} from "../../../../core/dom/documentMembers.ts";
import { holdsOnlyText, maxColumnWidth } from "../beforeCut/columnsInRow.ts";
import { computedStyleOf, readPixels, setImportant, tolerance, viewOf } from "../elementStyles.ts";
import { findFloat } from "./findFloat.ts";

/** In letter heights: a column this narrow holds a word or two in each line. */
const narrowestColumn = 6;

/** In its own letter heights: a note this narrow breaks its words. */
const narrowestNote = 5;

const boxes = "aside, blockquote, div, figure, section, table";
/** Of some 40 characters. Less fits beside a box in any case. The indents of the markup don't count. */
const longText = /^\s*(?:\S\s*){33}/;

/** Pictures and boxes that leave the text beside them no room to speak of, or have none themselves, get the whole column. */
export function fixNarrowFloats(root: Element): void {
	const pictures = new Set(findAll(root, "img, video").flatMap((picture) => findFloat(picture) ?? []));
	const texts = findAll(root, boxes)
		.filter(isBesideText)
		.filter((element) => !pictures.has(element));
	// Narrated books have an element for each word, mostly without a style, and its text costs less to read than its width.
	const phrases = findAll(root, "span[class], span[style]").filter(
		(phrase) => childElementCountOf(phrase) > 0 || hasLongText(phrase),
	);
	const notes = [...phrases, ...findAll(root, `p, small, ${boxes}`)].filter(isNarrowNote);
	const values = { display: "block", float: "none", "margin-left": "auto", "margin-right": "auto" };
	for (const element of [...pictures, ...texts].filter(leavesNarrowColumn)) {
		setImportant(element, pictures.has(element) ? values : { ...values, width: "auto" });
	}
	for (const note of notes) {
		// It may stand within a sentence, which goes on below it.
		setImportant(note, {
			"box-sizing": "border-box",
			margin: "0 0 0.5em",
			"max-width": "none",
			width: "100%",
		});
	}
}

function isNarrowNote(element: Element): element is HTMLElement {
	const width = isHtmlElement(element) ? offsetWidthOf(element) : 0;
	if (width === 0 || width > viewOf(element).innerWidth / 2) {
		return false;
	}
	const { cssFloat, fontSize } = computedStyleOf(element);
	return (
		cssFloat !== "none" &&
		width < readPixels(fontSize) * narrowestNote &&
		hasLongText(element) &&
		holdsOnlyText(element)
	);
}

function hasLongText(element: Element): boolean {
	return longText.test(textContentOf(element) ?? "");
}

/** Whether a box floats in a text, and not beside other floats: such are the columns of a layout. */
function isBesideText(element: Element): element is HTMLElement {
	const parent = parentOf(element);
	const next = nextElementSiblingOf(element);
	if (!isHtmlElement(element) || !isHtmlElement(parent) || !isHtmlElement(next)) {
		return false;
	}
	const previous = previousElementSiblingOf(element);
	return (
		// Few boxes are as narrow, and styles cost more.
		offsetWidthOf(element) < clientWidthOf(parent) &&
		computedStyleOf(element).cssFloat !== "none" &&
		hasLongText(next) &&
		boxOf(next).top + tolerance < boxOf(element).bottom &&
		[previous, next].every((sibling) => !sibling || computedStyleOf(sibling).cssFloat === "none")
	);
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
