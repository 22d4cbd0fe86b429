import {
	findAll,
	isHtmlElement,
	localNameOf,
	ownerDocumentOf,
	textContentOf,
} from "../../../../core/dom/documentMembers.ts";
import { contentRootOf } from "../../dom/domPositions.ts";
import { hasDeferredContent } from "../../longChapters/deferredElements.ts";
import { computedStyleOf, readPixels, tryImportant, viewOf } from "../elementStyles.ts";
import { shrinkLastBox } from "../page/shrinkLastBox.ts";

/** A box with a title gets no less high than this part of the page. */
const smallestTitleBox = 0.5;
/** What may stick out of the page for the margins around such a box, as a part of the page's height. */
const highestMargins = 0.3;
/** A page with more characters is no title page. */
const longestTitle = 300;
const mostElements = 50;
const forcedBreak = /^(?:left|page|recto|right|verso)$/;
const gaps = ["margin-top", "margin-bottom", "padding-top", "padding-bottom"];
/** To what the gaps are narrowed, as parts of the page's height, tried one after the other. */
const widestGaps = [0.2, 0.1, 0.05];

/** A title that is only a little too high, or spaced for a larger page, would get a page for each of its lines. */
export function fitTitlePage(root: Element): void {
	if (!isHtmlElement(root) || localNameOf(root) !== "html" || hasDeferredContent(root)) {
		return;
	}
	const { innerHeight } = viewOf(root);
	const surplus = root.scrollHeight - innerHeight;
	if (surplus <= 0) {
		return;
	}
	const isInBox =
		surplus < innerHeight * highestMargins && shrinkLastBox(root, surplus, innerHeight * smallestTitleBox);
	if (!isInBox) {
		narrowGaps(root, innerHeight);
	}
}

function narrowGaps(root: HTMLElement, pageHeight: number): void {
	const document = ownerDocumentOf(root);
	const contentRoot = document && contentRootOf(document);
	if (!contentRoot || (textContentOf(contentRoot)?.trim().length ?? 0) > longestTitle) {
		return;
	}
	const elements = [contentRoot, ...findAll(contentRoot, "*")].filter(isHtmlElement);
	if (elements.length > mostElements) {
		return;
	}
	const styles = elements.map(computedStyleOf);
	if (styles.some((style) => forcedBreak.test(style.breakAfter) || forcedBreak.test(style.breakBefore))) {
		return;
	}
	const sizes = styles.map((style) => gaps.map((name) => readPixels(style.getPropertyValue(name))));
	for (const share of widestGaps) {
		const limit = pageHeight * share;
		const restores = sizes.map((pixels, index) => {
			const wide = gaps.filter((_, gap) => (pixels[gap] ?? 0) > limit);
			const values = Object.fromEntries(wide.map((name) => [name, `${limit}px`]));
			return tryImportant(elements[index] as HTMLElement, values);
		});
		if (root.scrollHeight <= pageHeight) {
			return;
		}
		for (const restore of restores) {
			restore();
		}
	}
}
