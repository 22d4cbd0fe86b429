import { boxOf, findAll, isHtmlElement, parentOf } from "../../../core/dom/documentMembers.ts";
import { computedStyleOf, readPixels, setImportant } from "./elementStyles.ts";

const tolerance = 1;

/** A picture as wide as its column would be cut off at the side where the first line of a paragraph is indented. */
export function fixIndentedPictures(root: Element): void {
	const blocks = findAll(root, "img, video").flatMap((picture) => {
		// Pictures take over the indent of their paragraph.
		const block = readPixels(computedStyleOf(picture).textIndent) > 0 ? findBlock(picture) : null;
		return block && sticksOut(picture, block) && findAll(block, "p, div, li").length === 0 ? [block] : [];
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

function sticksOut(picture: Element, block: Element): boolean {
	const { left, right } = boxOf(picture);
	const outer = boxOf(block);
	return right > outer.right + tolerance || left < outer.left - tolerance;
}
