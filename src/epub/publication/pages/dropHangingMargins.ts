import { boxOf, isHtmlElement } from "../../../core/dom/documentMembers.ts";
import { computedStyleOf, readPixels, setImportant } from "../../documents/layout/elementStyles.ts";
import { firstVisibleChild } from "../reflow/dom/domSteps.ts";

/** Of the font size. Initials stick out of their lines by less. */
const smallOverhang = 0.25;

/** Negative margins draw a block over what stands above it. On top of a page that is nothing, and the block would be cut. */
export function dropHangingMargins(contentRoot: Element): void {
	for (let first = firstVisibleChild(contentRoot); isHtmlElement(first); first = firstVisibleChild(first)) {
		const { fontSize, marginTop } = computedStyleOf(first);
		if (readPixels(marginTop) < 0 && boxOf(first).top < -readPixels(fontSize) * smallOverhang) {
			setImportant(first, { "margin-top": "0" });
		}
	}
}
