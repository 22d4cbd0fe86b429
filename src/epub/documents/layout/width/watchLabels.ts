import { boxOf, childElementsOf, findAll, textContentOf } from "../../../../core/dom/documentMembers.ts";
import { isNonBlankText } from "../../../../core/text/whitespace.ts";
import { computedStyleOf, isPlaced } from "../elementStyles.ts";

/** A label that moved by less than this part of the box's width still lies on the same part of the picture. */
const smallestMove = 0.02;

/** Answers the function that tells whether labels which were placed on a picture lie on another part of it by then. */
export function watchLabels(box: Element): () => boolean {
	const labels = findLabels(box);
	const places = labels.map((label) => placeIn(box, label));
	return () =>
		labels.some((label, index) => Math.abs(placeIn(box, label) - (places[index] ?? 0)) > smallestMove);
}

/** Where the box holds other text as well, that has to stay readable. */
function findLabels(box: Element): Element[] {
	const children = findAll(box, "img").length > 0 ? Array.from(childElementsOf(box)) : [];
	const labels = new Set(children.filter((child) => isPlaced(computedStyleOf(child))));
	const holdsText = children.some((child) => !labels.has(child) && isNonBlankText(textContentOf(child)));
	return holdsText ? [] : [...labels];
}

/** As a part of the box's width. */
function placeIn(box: Element, label: Element): number {
	const { left, width } = boxOf(box);
	return (boxOf(label).left - left) / width;
}
