import {
	boxOf,
	hasAttribute,
	isHtmlElement,
	isText,
	parentOf,
	styleOf,
} from "../../../core/dom/documentMembers.ts";
import {
	computedStyleOf,
	isPlaced,
	readPixels,
	setImportant,
	tolerance,
	viewOf,
} from "../../documents/layout/elementStyles.ts";
import { firstVisibleChild, nextVisibleSibling } from "../reflow/dom/domSteps.ts";
import { measureInkTop } from "./measureInkTop.ts";

/** Of the font size. Initials stick out of their lines by less. */
const smallOverhang = 0.25;
/** Of the size of the text around it. Small raised letters, such as numbers of verses, need no room. */
const largeInitial = 1.5;
/** Of the font size, as in most fonts. Letters stand that far below the middle of their line. */
const baselineBelowMiddle = 0.34;
const capitalHeight = 0.73;
const normalLineHeight = 1.15;
const quotationMark = /^\s*[\p{Pi}\p{Pf}\p{Ps}\p{Pd}"']+\s*$/u;

/**
 * Negative margins, initials on lines without a height, marks above high letters and chords above words are drawn over what
 * stands above. On top of a page that is nothing, and they would be cut.
 */
export function keepBelowTop(contentRoot: Element): void {
	if (isHtmlElement(contentRoot) && hasAttribute(contentRoot, "data-lumestra-fragmented-at-start")) {
		// The page before may have needed room.
		styleOf(contentRoot).removeProperty("padding-top");
	}
	let block = contentRoot;
	let initial: CSSStyleDeclaration | null = null;
	let first = findFirst(contentRoot);
	for (; isHtmlElement(first); first = findFirst(first)) {
		const style = computedStyleOf(first);
		const size = readPixels(style.fontSize);
		if (style.cssFloat !== "none") {
			initial = style;
		} else if (style.display !== "inline" && !isPlaced(style)) {
			block = first;
		}
		if (boxOf(first).top >= -size * smallOverhang) {
			continue;
		}
		if (readPixels(style.marginTop) < 0) {
			setImportant(first, { "margin-top": "0" });
		}
		const textSize = readPixels(computedStyleOf(parentOf(first) as Element).fontSize);
		const { lineHeight } = style;
		if (lineHeight.endsWith("px") && readPixels(lineHeight) < size / 2 && size >= textSize * largeInitial) {
			setImportant(first, { "line-height": "1" });
		}
	}
	if (isHtmlElement(contentRoot) && isText(first)) {
		const top =
			measureInitialTop(block, initial ?? viewOf(block).getComputedStyle(block, "::first-letter")) ??
			measureInkTop(block);
		if (top < -tolerance) {
			const padding = readPixels(computedStyleOf(contentRoot).paddingTop);
			setImportant(contentRoot, { "padding-top": `${padding + Math.ceil(-top)}px` });
		}
	}
}

/** Initials may stand behind a quotation mark. */
function findFirst(parent: Node): Node | null {
	const first = firstVisibleChild(parent);
	return isText(first) && quotationMark.test(first.data) ? (nextVisibleSibling(first) ?? first) : first;
}

/**
 * The box of a letter doesn't tell where its ink is, and WebKit tells none of a letter that only styles made an initial.
 * Null where there is none.
 */
function measureInitialTop(block: Element, initial: CSSStyleDeclaration): number | null {
	const text = computedStyleOf(block);
	const size = readPixels(initial.fontSize);
	if (size < readPixels(text.fontSize) * largeInitial) {
		return null;
	}
	const baseline =
		initial.cssFloat === "none"
			? Math.max(measureBaseline(text), measureBaseline(initial))
			: readPixels(initial.marginTop) + readPixels(initial.paddingTop) + measureBaseline(initial);
	const edge = readPixels(text.borderTopWidth) + readPixels(text.paddingTop);
	return boxOf(block).top + edge + baseline - size * capitalHeight;
}

/** From the top of a line. */
function measureBaseline({ fontSize, lineHeight }: CSSStyleDeclaration): number {
	const size = readPixels(fontSize);
	const height = lineHeight.endsWith("px") ? readPixels(lineHeight) : size * normalLineHeight;
	return height / 2 + size * baselineBelowMiddle;
}
