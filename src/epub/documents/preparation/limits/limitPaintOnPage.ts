import {
	boxOf,
	createHtmlElement,
	findAll,
	headOf,
	insertNode,
	isHtmlElement,
	offsetHeightOf,
	offsetWidthOf,
	ownerDocumentOf,
	setAttribute,
} from "../../../../core/dom/documentMembers.ts";
import type { StepwiseWork } from "../../../../engine/support/BackgroundWork.ts";
import { readPixels, viewOf } from "../../layout/elementStyles.ts";
import { chapterLimits } from "./chapterLimits.ts";
import { findBySelector } from "./findBySelector.ts";
import { heightDrawnAtOnce } from "./limitPicturesOnPage.ts";

const marked = "data-lumestra-painted";
const pseudoElements = ["", "::before", "::after"];
const brokenLine = /dotted|dashed/;
const backdropFilters = ["backdrop-filter", "-webkit-backdrop-filter"];
const plainFilters = ["filter", "mask", ...backdropFilters]
	.map((name) => `${name}: none !important`)
	.join(";");
const elementsBetweenRests = 500;
/** In pixels. So much of an element takes as long as a filter on a letter, be it filtered or masked. */
const areaOfFilter = 100_000;

/** The selectors find what may have broken lines around it, a filter or a mask. Pages of a chapter keep the marks. */
export function markPainted(document: Document, selectors: readonly string[]): void {
	for (const element of [...selectors, "[mask]"].flatMap((selector) => findBySelector(document, selector))) {
		setAttribute(element, marked, "");
	}
}

/**
 * Takes round corners, filters and masks from a laid out page that has too much of them. WebKit draws each dot of a line
 * around corners, also where it lies outside or is too small to be seen, and boxes can be a hundred times as large as the
 * page.
 */
export function* limitPaintOnPage(root: Element): StepwiseWork<void> {
	const document = ownerDocumentOf(root);
	const head = document && headOf(document);
	const lines = new Map<number, number>();
	const filters = new Map<number, number>();
	for (const [index, element] of findAll(root, `[${marked}]`).entries()) {
		if (index % elementsBetweenRests === elementsBetweenRests - 1) {
			yield;
		}
		// Those of a drawing have no pseudo-elements, and only a box tells their size.
		const isShape = !isHtmlElement(element);
		for (const pseudo of isShape ? [""] : pseudoElements) {
			const style = viewOf(element).getComputedStyle(element, pseudo);
			const read = (name: string) => style.getPropertyValue(name);
			const hasFilter =
				!isShape && [style.filter, ...backdropFilters.map(read)].some((value) => /\(/.test(value));
			const hasMask = /\(/.test(read("mask"));
			const hasBrokenLine =
				!isShape &&
				brokenLine.test(style.borderStyle + style.outlineStyle) &&
				/[1-9]/.test(style.borderRadius);
			// Sizes take longer to find out, and few elements have any.
			if (!hasFilter && !hasMask && !hasBrokenLine) {
				continue;
			}
			const box = boxOf(element);
			const place = Math.floor(box.top / heightDrawnAtOnce);
			const width = isShape ? box.width : pseudo ? readPixels(style.width) : offsetWidthOf(element);
			const height = isShape ? box.height : pseudo ? readPixels(style.height) : offsetHeightOf(element);
			if (hasBrokenLine) {
				lines.set(place, (lines.get(place) ?? 0) + 2 * (width + height));
			}
			if (hasFilter || hasMask) {
				const cost = (hasFilter ? 1 : 0) + (width * height) / areaOfFilter;
				filters.set(place, (filters.get(place) ?? 0) + cost);
			}
		}
	}
	const css = [
		Math.max(...lines.values()) > chapterLimits.brokenLines ? "border-radius: 0 !important" : "",
		Math.max(...filters.values()) > chapterLimits.filtersOnPage ? plainFilters : "",
	].join(";");
	if (head && css.length > 1) {
		const style = createHtmlElement(document, "style");
		style.textContent = `${pseudoElements.map((pseudo) => `[${marked}]${pseudo}`).join()} {${css}}`;
		insertNode(head, style, null);
	}
}
