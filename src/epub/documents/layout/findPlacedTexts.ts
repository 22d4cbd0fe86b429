import {
	boxOf,
	childElementsOf,
	createRange,
	isHtmlElement,
	isText,
	ownerDocumentOf,
	textContentOf,
} from "../../../core/dom/documentMembers.ts";
import { isNonBlankText } from "../../../core/text/whitespace.ts";
import { nextNode, nodeAfter } from "../geometry/nodeOrder.ts";
import { computedStyleOf } from "./elementStyles.ts";

/**
 * The texts that a book has placed on a picture or beside each other, where one of them is so long that it covers the
 * text behind the box: they keep their places while letters grow.
 */
export function findPlacedTexts(box: HTMLElement, tolerance: number): HTMLElement[] {
	const children = Array.from(childElementsOf(box)).filter(isHtmlElement);
	const limit = boxOf(box).bottom + tolerance;
	const covering = children.filter(
		(child) => boxOf(child).bottom > limit && isPlacedText(child) && coversNextText(child, tolerance),
	);
	// In its new place, one of several columns would lie below the others.
	return covering.length > 0 && children.every(isPlacedText) ? children : covering;
}

function isPlacedText(element: HTMLElement): boolean {
	const { opacity, position, visibility } = computedStyleOf(element);
	const isShown = visibility === "visible" && opacity !== "0";
	return position === "absolute" && isShown && isNonBlankText(textContentOf(element) ?? "");
}

function coversNextText(element: HTMLElement, tolerance: number): boolean {
	const document = ownerDocumentOf(element);
	let node = nodeAfter(element, document);
	while (node && !(isText(node) && isNonBlankText(node.data))) {
		node = nextNode(node, document);
	}
	if (!node) {
		return false;
	}
	const range = createRange(document);
	range.selectNodeContents(node);
	const text = range.getBoundingClientRect();
	const { bottom, left, right, top } = boxOf(element);
	return left < text.right && right > text.left && top < text.bottom && bottom > text.top + tolerance;
}
