import { isHtmlElement, parentOf } from "../../../../core/dom/documentMembers.ts";
import { computedStyleOf } from "../elementStyles.ts";

/** The block whose lines a picture stands in. */
export function findBlock(picture: Element): HTMLElement | null {
	let block = parentOf(picture);
	while (isHtmlElement(block) && computedStyleOf(block).display === "inline") {
		block = parentOf(block);
	}
	return isHtmlElement(block) ? block : null;
}
