import { isHtmlElement, parentOf } from "../../../../core/dom/documentMembers.ts";
import { computedStyleOf } from "../elementStyles.ts";

/** What floats of a picture and the elements that it stands in. */
export function findFloat(picture: Element): HTMLElement | null {
	for (let node: Node | null = picture; isHtmlElement(node); node = parentOf(node)) {
		const { cssFloat, display } = computedStyleOf(node);
		if (cssFloat !== "none") {
			return node;
		}
		if (node !== picture && !display.startsWith("inline")) {
			break;
		}
	}
	return null;
}
