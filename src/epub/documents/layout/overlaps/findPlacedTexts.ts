import {
	boxOf,
	childElementsOf,
	createRange,
	isHtmlElement,
	isText,
	nextElementSiblingOf,
	ownerDocumentOf,
	parentOf,
	previousElementSiblingOf,
	scrollHeightOf,
	textContentOf,
} from "../../../../core/dom/documentMembers.ts";
import { isNonBlankText } from "../../../../core/text/whitespace.ts";
import { nextNode, nodeAfter } from "../../geometry/nodeOrder.ts";
import { computedStyleOf, isPlaced, readPixels } from "../elementStyles.ts";

/**
 * The texts that a book has placed on a picture or beside each other, where one of them is so long that it covers the
 * text behind the box: they keep their places while letters grow.
 */
export function findPlacedTexts(box: HTMLElement, tolerance: number): HTMLElement[] {
	const children = Array.from(childElementsOf(box)).filter(isHtmlElement);
	const limit = boxOf(box).bottom + tolerance;
	const covering = children.filter(
		(child) => bottomOf(child) > limit && isPlacedText(child) && coversNextText(child, tolerance),
	);
	// In its new place, one of several columns would lie below the others, or over a picture beside it.
	const areColumns = children.every(
		(child) =>
			isPlacedText(child) ||
			(isPlaced(computedStyleOf(child)) && !covering.some((text) => overlaps(text, child))),
	);
	return covering.length > 0 && areColumns ? children : covering;
}

/** Of all that stands in it. It may have the height of a frame in print. */
function bottomOf(element: HTMLElement): number {
	const { bottom, top } = boxOf(element);
	return Math.max(bottom, top + scrollHeightOf(element));
}

function overlaps(element: HTMLElement, other: HTMLElement): boolean {
	const [a, b] = [boxOf(element), boxOf(other)];
	return a.left < b.right && a.right > b.left && a.top < b.bottom && a.bottom > b.top;
}

/** Whether a book has placed a title on the picture, next to it or to what holds nothing else. */
export function hasTitleOnIt(picture: HTMLElement): boolean {
	let block: Node | null = picture;
	let siblings: HTMLElement[] = [];
	while (isHtmlElement(block) && siblings.length === 0) {
		siblings = [previousElementSiblingOf(block), nextElementSiblingOf(block)].filter(isHtmlElement);
		block = parentOf(block);
	}
	return siblings.some((sibling) => isPlacedText(sibling) && overlaps(sibling, picture));
}

function isPlacedText(element: HTMLElement): boolean {
	const style = computedStyleOf(element);
	const isShown = style.visibility === "visible" && style.opacity !== "0";
	return isPlaced(style) && isShown && isNonBlankText(textContentOf(element) ?? "");
}

/** Not where it lies behind the text on purpose, as the large number of a chapter may. */
function coversNextText(element: HTMLElement, tolerance: number): boolean {
	if (readPixels(computedStyleOf(element).zIndex) < 0) {
		return false;
	}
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
	const { left, right, top } = boxOf(element);
	return (
		left < text.right && right > text.left && top < text.bottom && bottomOf(element) > text.top + tolerance
	);
}
