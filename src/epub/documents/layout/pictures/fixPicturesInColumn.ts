import { boxOf, findAll } from "../../../../core/dom/documentMembers.ts";
import { computedStyleOf, readPixels, setImportant, tolerance } from "../elementStyles.ts";
import { findBlock } from "./findBlock.ts";

/** Pictures as wide as their column would be cut off at its side by their own frame, or by the indent of a first line. */
export function fixPicturesInColumn(root: Element): void {
	const pictures = findAll(root, "img, video") as HTMLElement[];
	const framed = pictures.filter((picture) => {
		const { borderLeftWidth, boxSizing, paddingLeft } = computedStyleOf(picture);
		const hasFrame = boxSizing === "content-box" && readPixels(borderLeftWidth) + readPixels(paddingLeft) > 0;
		const block = hasFrame ? findBlock(picture) : null;
		return block && boxOf(picture).width > boxOf(block).width + tolerance;
	});
	for (const picture of framed) {
		setImportant(picture, { "box-sizing": "border-box", height: "auto" });
	}
	const indented = pictures.flatMap((picture) => {
		// Pictures take over the indent of their paragraph.
		const indent = readPixels(computedStyleOf(picture).textIndent);
		const block = indent > 0 ? findBlock(picture) : null;
		return block && isPushedOut(picture, block, indent) && findAll(block, "p, div, li").length === 0
			? [block]
			: [];
	});
	for (const block of indented) {
		setImportant(block, { "text-indent": "0" });
	}
}

/** What stands in a later line, or begins too early, would stick out without the indent as well. */
function isPushedOut(picture: Element, block: Element, indent: number): boolean {
	const { left, right } = boxOf(picture);
	const outer = boxOf(block);
	const sides = [left - outer.left, outer.right - right] as const;
	const [start, end] = computedStyleOf(block).direction === "rtl" ? [sides[1], sides[0]] : sides;
	return end < -tolerance && start > indent - tolerance;
}
