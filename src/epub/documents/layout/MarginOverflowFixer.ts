import { clientWidthOf, isHtmlElement, scrollWidthOf } from "../../../core/dom/documentMembers.ts";
import { computedStyleOf, readPixels, setImportant, tryImportant } from "./elementStyles.ts";
import type { ILayoutFixer, Rounds } from "./runInRounds.ts";

/** Narrows the side margins of blocks whose content doesn't fit between them. */
export class MarginOverflowFixer implements ILayoutFixer {
	*leaveElement(element: Element): Rounds {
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
		yield;
		const restore = tryImportant(element, { position: "absolute" });
		yield;
		const naturalWidth = clientWidthOf(element);
		yield;
		restore();
		setImportant(element, { "margin-left": "0px", "margin-right": "0px" });
		yield;
		const newSum = Math.min(clientWidthOf(element) - naturalWidth - 1, sum);
		yield;
		if (newSum > 0) {
			const newLeft = (left * newSum) / sum;
			setImportant(element, { "margin-left": `${newLeft}px`, "margin-right": `${newSum - newLeft}px` });
		}
	}
}
