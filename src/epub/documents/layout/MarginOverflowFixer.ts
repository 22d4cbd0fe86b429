import { clientWidthOf, isHtmlElement, scrollWidthOf } from "../../../core/dom/documentMembers.ts";
import type { IDocumentProcessor } from "../preparation/ContentDocumentTransformer.ts";
import { computedStyleOf, readPixels, setImportant, tryImportant } from "./elementStyles.ts";

/** Narrows the side margins of blocks whose content doesn't fit between them. */
export class MarginOverflowFixer implements IDocumentProcessor {
	leaveElement(element: Element): void {
		if (!isHtmlElement(element) || scrollWidthOf(element) - clientWidthOf(element) <= 1) {
			return;
		}
		const style = computedStyleOf(element);
		const left = readPixels(style.marginLeft);
		const sum = left + readPixels(style.marginRight);
		const isPlainBlock =
			style.display === "block" && style.overflowX === "visible" && style.position === "static";
		if (!isPlainBlock || sum <= 0) {
			return;
		}
		const restore = tryImportant(element, { position: "absolute" });
		const naturalWidth = clientWidthOf(element);
		restore();
		setImportant(element, { "margin-left": "0px", "margin-right": "0px" });
		const newSum = Math.min(clientWidthOf(element) - naturalWidth - 1, sum);
		if (newSum > 0) {
			const newLeft = (left * newSum) / sum;
			setImportant(element, { "margin-left": `${newLeft}px`, "margin-right": `${newSum - newLeft}px` });
		}
	}
}
