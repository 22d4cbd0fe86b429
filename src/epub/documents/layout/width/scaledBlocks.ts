import {
	findAll,
	getAttribute,
	hasAttribute,
	isHtmlElement,
	offsetHeightOf,
	parentOf,
	setAttribute,
} from "../../../../core/dom/documentMembers.ts";
import { computedStyleOf, isPlaced, readPixels, setImportant } from "../elementStyles.ts";

/** Holds the scale, and the bottom margin that the book wants. */
const scaleAttribute = "data-lumestra-scale";

/**
 * A transform leaves an element the room that it had. Answers the function that gives back what a scaled block doesn't
 * need.
 */
export function measureRoom(element: HTMLElement, scale: number): () => void {
	const style = computedStyleOf(element);
	const { display, marginBottom } = style;
	if (display.startsWith("inline") || isPlaced(style)) {
		return () => {};
	}
	const height = offsetHeightOf(element);
	const parent = parentOf(element);
	// Else the margin of a last child would be one of its parent, which then keeps its height.
	const needsPadding = isHtmlElement(parent) && readPixels(computedStyleOf(parent).paddingBottom) === 0;
	return () => {
		setAttribute(element, scaleAttribute, `${scale} ${readPixels(marginBottom)}`);
		fitMargin(element, height);
		if (needsPadding) {
			setImportant(parent, { "padding-bottom": "1px" });
		}
	};
}

/** 1 for all that isn't scaled. */
export function getBlockScale(element: Element): number {
	return Number.parseFloat(getAttribute(element, scaleAttribute) ?? "1");
}

/** After a cut: the pieces of a block need less room than the whole, and so give less back. */
export function shrinkRoomOfPieces(root: Element): void {
	const places = ["start", "end"].map((end) => `[${scaleAttribute}][data-lumestra-fragmented-at-${end}]`);
	for (const piece of findAll(root, places.join())) {
		fitMargin(piece as HTMLElement, offsetHeightOf(piece as HTMLElement));
	}
}

/** After something in a scaled block became less high. */
export function shrinkRoomAround(element: Element): void {
	for (let node = parentOf(element); isHtmlElement(node); node = parentOf(node)) {
		if (hasAttribute(node, scaleAttribute)) {
			fitMargin(node, offsetHeightOf(node));
		}
	}
}

function fitMargin(element: HTMLElement, height: number): void {
	const [scale = 1, margin = 0] = (getAttribute(element, scaleAttribute) ?? "").split(" ").map(Number);
	const surplus = height * (1 - scale);
	setImportant(element, { "margin-bottom": `${margin - surplus}px` });
}
