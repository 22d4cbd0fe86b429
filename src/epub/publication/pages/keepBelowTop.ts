import { boxOf, isHtmlElement, parentOf } from "../../../core/dom/documentMembers.ts";
import { computedStyleOf, readPixels, setImportant } from "../../documents/layout/elementStyles.ts";
import { firstVisibleChild } from "../reflow/dom/domSteps.ts";

/** Of the font size. Initials stick out of their lines by less. */
const smallOverhang = 0.25;
/** Of the size of the text around it. Small raised letters, such as numbers of verses, need no room. */
const largeInitial = 1.5;

/**
 * Negative margins and initials on lines without a height are drawn over what stands above. On top of a page that is
 * nothing, and they would be cut.
 */
export function keepBelowTop(contentRoot: Element): void {
	for (let first = firstVisibleChild(contentRoot); isHtmlElement(first); first = firstVisibleChild(first)) {
		const { fontSize, lineHeight, marginTop } = computedStyleOf(first);
		const size = readPixels(fontSize);
		if (boxOf(first).top >= -size * smallOverhang) {
			continue;
		}
		if (readPixels(marginTop) < 0) {
			setImportant(first, { "margin-top": "0" });
		}
		const textSize = readPixels(computedStyleOf(parentOf(first) as Element).fontSize);
		if (lineHeight.endsWith("px") && readPixels(lineHeight) < size / 2 && size >= textSize * largeInitial) {
			setImportant(first, { "line-height": "1" });
		}
	}
}
