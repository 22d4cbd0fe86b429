import { boxOf, isHtmlElement, isText, parentOf, styleOf } from "../../../core/dom/documentMembers.ts";
import { computedStyleOf, readPixels, setImportant, viewOf } from "../../documents/layout/elementStyles.ts";
import { firstVisibleChild, nextVisibleSibling } from "../reflow/dom/domSteps.ts";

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
 * Negative margins and initials on lines without a height are drawn over what stands above. On top of a page that is
 * nothing, and they would be cut.
 */
export function keepBelowTop(contentRoot: Element): void {
	let block = contentRoot;
	let initial: CSSStyleDeclaration | null = null;
	let first = findFirst(contentRoot);
	for (; isHtmlElement(first); first = findFirst(first)) {
		const style = computedStyleOf(first);
		const size = readPixels(style.fontSize);
		if (style.cssFloat !== "none") {
			initial = style;
		} else if (style.display !== "inline") {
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
	if (isHtmlElement(block) && isText(first)) {
		lowerInitial(block, initial ?? viewOf(block).getComputedStyle(block, "::first-letter"));
	}
}

/** Initials may stand behind a quotation mark. */
function findFirst(parent: Node): Node | null {
	const first = firstVisibleChild(parent);
	return isText(first) && quotationMark.test(first.data) ? (nextVisibleSibling(first) ?? first) : first;
}

/** The box of a letter doesn't tell where its ink is, and WebKit tells none of a letter that only styles made an initial. */
function lowerInitial(block: HTMLElement, initial: CSSStyleDeclaration): void {
	const text = computedStyleOf(block);
	const size = readPixels(initial.fontSize);
	if (size < readPixels(text.fontSize) * largeInitial) {
		return;
	}
	const baseline =
		initial.cssFloat === "none"
			? Math.max(measureBaseline(text), measureBaseline(initial))
			: readPixels(initial.marginTop) + readPixels(initial.paddingTop) + measureBaseline(initial);
	const padding = readPixels(text.paddingTop);
	const top = boxOf(block).top + readPixels(text.borderTopWidth) + padding + baseline - size * capitalHeight;
	if (top < -1) {
		// Not as important: where the block goes on, on the next page, it has none.
		styleOf(block).setProperty("padding-top", `${padding - top}px`);
	}
}

/** From the top of a line. */
function measureBaseline({ fontSize, lineHeight }: CSSStyleDeclaration): number {
	const size = readPixels(fontSize);
	const height = lineHeight.endsWith("px") ? readPixels(lineHeight) : size * normalLineHeight;
	return height / 2 + size * baselineBelowMiddle;
}
