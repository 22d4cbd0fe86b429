import { boxOf, findAll, isHtmlElement, parentOf } from "../../../core/dom/documentMembers.ts";
import { computedStyleOf, readPixels, setImportant } from "./elementStyles.ts";

const tolerance = 1;

/** A picture as wide as its column would be cut off at the side where the first line of a paragraph is indented. */
export function fixIndentedPictures(root: Element): void {
	const blocks = findAll(root, "img, video").flatMap((picture) => {
		// Pictures take over the indent of their paragraph.
		const indent = readPixels(computedStyleOf(picture).textIndent);
		const block = indent > 0 ? findBlock(picture) : null;
		return block && isPushedOut(picture, block, indent) && findAll(block, "p, div, li").length === 0
			? [block]
			: [];
	});
	for (const block of blocks) {
		setImportant(block, { "text-indent": "0" });
	}
}

function findBlock(picture: Element): HTMLElement | null {
	let block = parentOf(picture);
	while (isHtmlElement(block) && computedStyleOf(block).display === "inline") {
		block = parentOf(block);
	}
	return isHtmlElement(block) ? block : null;
}

/** What stands in a later line, or begins too early, would stick out without the indent as well. */
function isPushedOut(picture: Element, block: Element, indent: number): boolean {
	const { left, right } = boxOf(picture);
	const outer = boxOf(block);
	const sides = [left - outer.left, outer.right - right] as const;
	const [start, end] = computedStyleOf(block).direction === "rtl" ? [sides[1], sides[0]] : sides;
	return end < -tolerance && start > indent - tolerance;
}
