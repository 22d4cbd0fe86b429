import {
	clientHeightOf,
	clientWidthOf,
	isHtmlElement,
	rootOf,
	scrollWidthOf,
} from "../../../core/dom/documentMembers.ts";
import {
	computedStyleOf,
	readPixels,
	type StyleValues,
	setImportant,
	tryImportant,
	viewOf,
} from "./elementStyles.ts";
import type { ILayoutFixer, Rounds } from "./runInRounds.ts";

/** Of the page's width. */
const narrowBlock = 0.3;
/** What both margins of a narrow block may take of the page's width. */
const maxMargins = 0.4;
/** In font sizes. Lower blocks hold a date or a name, which may well stand at the side. */
const highBlock = 4;

/** Narrows the side margins of blocks whose content doesn't fit between them, or only a word in each line. */
export class MarginOverflowFixer implements ILayoutFixer {
	#pageWidth = 0;

	init(document: Document): void {
		const root = rootOf(document);
		this.#pageWidth = root ? viewOf(root).innerWidth : 0;
	}

	*leaveElement(element: Element): Rounds {
		if (!isHtmlElement(element)) {
			return;
		}
		const clientWidth = clientWidthOf(element);
		const isTooWide = scrollWidthOf(element) - clientWidth > 1;
		const isNarrow = clientWidth > 0 && clientWidth < this.#pageWidth * narrowBlock;
		if (!isTooWide && !isNarrow) {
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
		const isHigh = clientHeightOf(element) > readPixels(style.fontSize) * highBlock;
		const isColumn = isNarrow && isHigh && style.cssFloat === "none" && sum > this.#pageWidth * maxMargins;
		if ((isColumn && (yield* this.#widenColumn(element, left / sum))) || !isTooWide) {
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
			setImportant(element, marginsOf(left / sum, newSum));
		}
	}

	/** Answers whether it got wider: a block of a fixed width stands in the middle. */
	*#widenColumn(element: HTMLElement, leftShare: number): Rounds<boolean> {
		const width = clientWidthOf(element);
		yield;
		const restore = tryImportant(element, marginsOf(leftShare, this.#pageWidth * maxMargins));
		yield;
		const isWider = clientWidthOf(element) > width;
		yield;
		if (!isWider) {
			restore();
		}
		return isWider;
	}
}

function marginsOf(leftShare: number, sum: number): StyleValues {
	const left = sum * leftShare;
	return { "margin-left": `${left}px`, "margin-right": `${sum - left}px` };
}
