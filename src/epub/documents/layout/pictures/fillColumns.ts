import { boxOf, isHtmlElement, parentOf } from "../../../../core/dom/documentMembers.ts";
import { computedStyleOf, tolerance } from "../elementStyles.ts";
import { readColumn } from "../width/capSideSpace.ts";
import { findBlock } from "./findBlock.ts";
import { type FindSize, setMediaSizes } from "./fixMediaSizes.ts";

/** Of pictures that fill their column, in pixels, as it was before its margins were mended. */
const columnWidths = new WeakMap<HTMLElement, number>();

/**
 * As `fixMediaSizes` does it. And a picture that filled its column when its size was written down goes on filling it
 * where margins were given up for a long word since.
 */
export function fillColumns(root: Element): void {
	setMediaSizes(root, findGrownSize);
}

const findGrownSize: FindSize = (picture, naturalSize) => {
	const block = findBlock(picture);
	if (!block) {
		return null;
	}
	const column = readColumn(block);
	const { left, right } = boxOf(picture);
	const isFull = Math.max(Math.abs(left - column.left), Math.abs(right - column.right)) <= tolerance;
	const former = columnWidths.get(picture);
	if (former === undefined && isFull && !isFitted(block)) {
		columnWidths.set(picture, column.width);
	}
	if (former === undefined || column.width <= former + tolerance) {
		return null;
	}
	// Only where the book gives it the column's width it becomes larger than it is.
	const width = `${isFull ? column.width : Math.min(naturalSize.width, column.width)}px`;
	return { "box-sizing": "border-box", width, height: "auto", "object-fit": "contain" };
};

/** Whether a box can be as narrow as the picture in it, as that of an icon beside a note is. */
function isFitted(box: Element): boolean {
	const { cssFloat, display, flexGrow } = computedStyleOf(box);
	const parent = parentOf(box);
	if (cssFloat !== "none" || /^(?:inline-|table)/.test(display)) {
		return true;
	}
	return (
		isHtmlElement(parent) &&
		((flexGrow === "0" && /flex|grid/.test(computedStyleOf(parent).display)) || isFitted(parent))
	);
}
