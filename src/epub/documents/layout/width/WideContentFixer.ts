import {
	clientWidthOf,
	findAll,
	isHtmlElement,
	scrollWidthOf,
	textContentOf,
} from "../../../../core/dom/documentMembers.ts";
import { getTextZoom } from "../../../../core/platform/textZoom.ts";
import { attempt } from "../attempt.ts";
import { computedStyleOf, readPixels, type StyleValues, setImportant } from "../elementStyles.ts";
import type { Rounds } from "../runInRounds.ts";

/** The smallest letters, as a part of the size of plain text. Smaller ones are hard to read, so long words and lines are broken instead. */
export const smallestFontSize = 0.7;
/** Nobody minds a line's end within a long web address. */
const address = /(?:https?:|www\.)\S{20}/i;
/** The widest indent of a first line, as a part of the block's width. */
const maxIndent = 0.5;
export const brokenWords = { "word-wrap": "break-word", "overflow-wrap": "break-word" };
/** WebKit needs it between rubies, and takes seconds for a line of thousands. */
const brokenAnywhere = { ...brokenWords, "line-break": "anywhere" };

/** By what keeps the lines as they are. */
const brokenLines: StyleValues = { pre: "pre-wrap", nowrap: "normal" };

/** Fits content that is wider than its element: in smaller letters, or in more lines. */
export class WideContentFixer {
	readonly #plainFontSize: number;
	/** Of the elements whose content may have to become smaller. */
	readonly #fontSizes = new Map<Element, number>();
	#isMitigated = false;

	constructor(plainFontSize: number) {
		this.#plainFontSize = plainFontSize;
	}

	/** Whether the reader can see that something was made smaller. */
	isMitigated(): boolean {
		return this.#isMitigated;
	}

	/** For those with too wide content only. */
	enterElement(element: HTMLElement): void {
		const { fontSize, overflowX } = computedStyleOf(element);
		if (overflowX === "visible") {
			this.#fontSizes.set(element, readPixels(fontSize));
		}
	}

	*leaveElement(element: Element): Rounds {
		const fontSize = this.#fontSizes.get(element);
		if (fontSize === undefined || !isHtmlElement(element)) {
			return;
		}
		if (excessOf(element) > 0) {
			yield* this.#limitIndent(element);
		}
		const excess = excessOf(element);
		if (excess <= 0) {
			return;
		}
		const newSize = (clientWidthOf(element) / scrollWidthOf(element)) * fontSize - 0.1;
		const isLegible = newSize >= smallestFontSize * this.#plainFontSize;
		if (!isLegible && computedStyleOf(element).whiteSpace === "nowrap") {
			// Parted in lines, a title may fit with its words whole.
			yield;
			setImportant(element, { "white-space": "normal" });
			yield;
			yield* this.leaveElement(element);
			return;
		}
		// Widths may be told in letters, and would shrink with them.
		const { width } = computedStyleOf(element);
		const smaller = { ...getSmallerLetters(element, newSize), "min-width": width };
		// A wide table is no reason to change the size of all text around it.
		const isShrinkable = findAll(element, "p, table").length === 0;
		const isReadable = isLegible && !holdsAddress(element);
		// Letters inside may have a size of their own, and those of code grow where their size was left to the browser.
		let isShrunk =
			isShrinkable && isReadable && (yield* attempt([element], smaller, () => excessOf(element) <= 0));
		if (!isShrunk) {
			if (yield* this.#breakLines(element)) {
				return;
			}
			// What the book has moved to the side sticks out with smaller letters, too.
			isShrunk = isShrinkable && (yield* attempt([element], smaller, () => excessOf(element) < excess / 2));
		}
		this.#isMitigated ||= isShrunk;
	}

	/** Word processors place dates and greetings by an indent that may be wider than a phone. */
	*#limitIndent(element: HTMLElement): Rounds {
		const { textIndent } = computedStyleOf(element);
		const limit = clientWidthOf(element) * maxIndent;
		if (textIndent.endsWith("px") && readPixels(textIndent) > limit) {
			yield;
			setImportant(element, { "text-indent": `${limit}px` });
			yield;
		}
	}

	/** Answers whether everything fits now. */
	*#breakLines(element: HTMLElement): Rounds<boolean> {
		const { whiteSpace } = computedStyleOf(element);
		const openLines = { "white-space": brokenLines[whiteSpace] ?? whiteSpace };
		const hasRubies = findAll(element, "ruby").length > 0;
		for (const breaks of hasRubies ? [brokenWords, brokenAnywhere] : [brokenWords]) {
			if (yield* attempt([element], { ...breaks, ...openLines }, () => excessOf(element) <= 0)) {
				return true;
			}
		}
		return false;
	}
}

/** By how much an element's content is wider than itself. */
function excessOf(element: Element): number {
	return scrollWidthOf(element) - clientWidthOf(element);
}

/** Spaced letters stay as far apart as suits their size. */
export function getSmallerLetters(element: HTMLElement, newSize: number): StyleValues {
	const { fontSize, letterSpacing } = computedStyleOf(element);
	const spacing = (readPixels(letterSpacing) * newSize) / readPixels(fontSize);
	return {
		"font-size": `${newSize / getTextZoom().letters}px`,
		"letter-spacing": spacing > 0 ? `${spacing}px` : letterSpacing,
	};
}

/** In lines that may end anywhere: those of a listing stay whole. */
function holdsAddress(element: Element): boolean {
	return computedStyleOf(element).whiteSpace === "normal" && address.test(textContentOf(element) ?? "");
}
