import {
	boxOf,
	hasAttribute,
	isElement,
	isText,
	localNameOf,
	scrollHeightOf,
	scrollWidthOf,
} from "../../../../core/dom/documentMembers.ts";
import { computedStyleOf, isFarOutside, isPlaced, viewOf } from "../../../documents/layout/elementStyles.ts";

// Whether a reader sees something of a node is decided here, and nowhere else in the cutting of pages.

/**
 * Marks what a cut put in only to keep the rest in shape. A page that ended behind it would show nothing, and so would all
 * that follow.
 */
export const insertedAttribute = "data-lumestra-inserted";

interface Size {
	width: number;
	height: number;
}

export function hasInk(text: Text): boolean {
	return /\S/.test(text.data);
}

/** Columns of tables show nothing of their own, although some browsers give them a box as high as the table. */
export function isHiddenDisplay(display: string): boolean {
	return display === "none" || display === "table-column" || display === "table-column-group";
}

/** Titles for screen readers are placed pages away from the text, and take no room there. */
export function isHiddenOutside(element: Element, style: Pick<CSSStyleDeclaration, "position">): boolean {
	return isPlaced(style) && isFarOutside(boxOf(element), viewOf(element).innerWidth);
}

export function hasArea({ width, height }: Size): boolean {
	return width > 0 && height > 0;
}

/** A block of no width or height still shows floats and text that stick out of it. */
export function isBoxVisible(element: Element, box: Size): boolean {
	return (
		!hasAttribute(element, insertedAttribute) &&
		(hasArea(box) ||
			(scrollWidthOf(element) > 0 &&
				scrollHeightOf(element) > 0 &&
				computedStyleOf(element).overflowY === "visible"))
	);
}

export function isVisible(node: Node): boolean {
	if (!isElement(node)) {
		return isText(node) && hasInk(node);
	}
	const isLineBreak = localNameOf(node).toLowerCase() === "br";
	if (isLineBreak || !isBoxVisible(node, boxOf(node))) {
		return false;
	}
	const style = computedStyleOf(node);
	return !isHiddenDisplay(style.display) && !isHiddenOutside(node, style);
}
