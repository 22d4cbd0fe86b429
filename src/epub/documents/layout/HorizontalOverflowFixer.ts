import {
	boxOf,
	childElementsOf,
	clientHeightOf,
	clientWidthOf,
	findAll,
	isElement,
	isHtmlElement,
	localNameOf,
	offsetWidthOf,
	parentOf,
	previousSiblingOf,
	rootOf,
	scrollHeightOf,
	scrollWidthOf,
	textContentOf,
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
import { measureRoom } from "./scaledBlocks.ts";
import { watchLabels } from "./watchLabels.ts";
import { breakLongNames, releaseColumns } from "./wideTables.ts";

const tolerance = 1;
/** Shifts below this are rounding. */
const smallestShift = 0.5;
const noticeableScale = 0.99;
/** Of its former width. Such a table needs a smaller scale, which is worth the broken lines. */
const muchNarrower = 0.8;
/** Of the size of plain text. Below that it is hard to read, so long words and lines are broken instead. */
const smallestFontSize = 0.7;
/** In letters' heights. Names that are broken into shorter ones can't be read, and make rows as high as the page. */
const shortestLine = 3;
/** Nobody minds a line's end within a long web address. */
const address = /(?:https?:|www\.)\S{20}/i;
/** Of the width of a block. */
const maxIndent = 0.5;
/** Of the page's width: a page number or a note that was placed in the margin. */
const widestLabel = 0.25;
/** In pixels. */
const smallestLabel = 8;
/** Elements inside each other that hold the same overlong word. What breaks it in none of the first ones breaks it nowhere. */
const mostTries = 4;
/** The same from inside out. Whoever nests boxes by the hundred would have all of them laid out anew for each. */
const mostVainSizes = 10;
const brokenWords = { "word-wrap": "break-word", "overflow-wrap": "break-word" };
/** WebKit needs it between rubies, and takes seconds for a line of thousands. */
const brokenAnywhere = { ...brokenWords, "line-break": "anywhere" };

/** By what keeps the lines as they are. */
const brokenLines: StyleValues = { pre: "pre-wrap", nowrap: "normal" };

/** Makes a box show what it holds, as far as its reader can't. */
export type OpenBox = (element: HTMLElement) => Rounds;
/** Fits a formula into its column. Answers whether it was made smaller. */
export type ShrinkFormula = (formula: Element, pageWidth: number) => Rounds<boolean>;

interface Bounds {
	left: number;
	right: number;
}

/** Brings what sticks out at the sides back into the page: by breaking words, shifting or scaling. */
export class HorizontalOverflowFixer implements ILayoutFixer {
	#bounds: Bounds = { left: 0, right: 0 };
	#viewportWidth = 0;
	#plainFontSize = 0;
	/** With all that lies inside them, and moves with them. */
	readonly #fixedElements = new Set<Node>();
	/** Elements within lines that stick out all the same, with the number of those around them. */
	readonly #vainTries = new Map<Node, number>();
	/** By their parents: whether such elements can stick out of what is around them. */
	readonly #visibleOverflows = new Map<Node, boolean>();
	/** Of elements whose content may have to become smaller. */
	readonly #fontSizes = new Map<Element, number>();
	/** How many elements in a row, up to the one inside this, stayed too wide whatever was tried. */
	readonly #vainSizes = new Map<Node | null, number>();
	#isMitigated = false;
	readonly #openBox: OpenBox | undefined;
	readonly #shrinkFormula: ShrinkFormula | undefined;

	constructor(openBox?: OpenBox, shrinkFormula?: ShrinkFormula) {
		this.#openBox = openBox;
		this.#shrinkFormula = shrinkFormula;
	}

	/** Whether the reader can see that something was made smaller. */
	isMitigated(): boolean {
		return this.#isMitigated;
	}

	init(document: Document): void {
		const root = rootOf(document) as HTMLElement | null;
		if (!root) {
			return;
		}
		const scale = root.getBoundingClientRect().width / root.offsetWidth || 1;
		this.#viewportWidth = viewOf(root).innerWidth * scale;
		const left = readPixels(computedStyleOf(root).marginLeft) * scale;
		this.#bounds = { left, right: this.#viewportWidth - left };
		this.#plainFontSize = readPixels(computedStyleOf(root).fontSize);
	}

	*enterElement(element: Element): Rounds {
		const parent = parentOf(element);
		if (parent && this.#fixedElements.has(parent)) {
			this.#fixedElements.add(element);
			return;
		}
		const tries = (parent && this.#vainTries.get(parent)) ?? 0;
		if (tries >= mostTries) {
			this.#vainTries.set(element, tries);
			return;
		}
		if (this.#shrinkFormula && localNameOf(element) === "math") {
			const { left, right } = this.#bounds;
			const isShrunk = yield* this.#shrinkFormula(element, right - left);
			this.#isMitigated ||= isShrunk;
		}
		if (!isHtmlElement(element)) {
			return;
		}
		const rect = boxOf(element);
		const sticksOut = rect.width > 0 && this.#overflows(rect) && this.#isOverflowVisibleAround(element);
		if (sticksOut && this.#openBox) {
			// Made smaller as a whole, it would keep its height.
			yield* this.#openBox(element);
		}
		if (sticksOut && (yield* this.#fix(element, tries))) {
			this.#fixedElements.add(element);
			return;
		}
		const isTooWide = scrollWidthOf(element) > clientWidthOf(element);
		if (!isTooWide && !(this.#openBox && scrollHeightOf(element) > clientHeightOf(element))) {
			return;
		}
		if (this.#openBox) {
			yield* this.#openBox(element);
		}
		const { fontSize, overflowX } = computedStyleOf(element);
		if (isTooWide && overflowX === "visible") {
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
		const vainSizes = this.#vainSizes.get(element) ?? 0;
		if (vainSizes >= mostVainSizes) {
			this.#vainSizes.set(parentOf(element), vainSizes);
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
			isShrinkable && isReadable && (yield* attempt(element, smaller, () => excessOf(element) <= 0));
		if (!isShrunk) {
			if (yield* this.#breakLines(element)) {
				return;
			}
			// What the book has moved to the side sticks out with smaller letters, too.
			isShrunk = isShrinkable && (yield* attempt(element, smaller, () => excessOf(element) < excess / 2));
		}
		this.#isMitigated ||= isShrunk;
		if (!isShrunk) {
			this.#vainSizes.set(parentOf(element), vainSizes + 1);
		}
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
			if (yield* attempt(element, { ...breaks, ...openLines }, () => excessOf(element) <= 0)) {
				return true;
			}
		}
		return false;
	}

	#overflows({ left, right }: Bounds): boolean {
		return right - this.#bounds.right > tolerance || this.#bounds.left - left > tolerance;
	}

	#isOverflowVisibleAround(element: Element): boolean {
		const parent = parentOf(element);
		let isVisible = parent && this.#visibleOverflows.get(parent);
		if (parent && isVisible === undefined) {
			isVisible = isOverflowVisibleAround(element);
			this.#visibleOverflows.set(parent, isVisible);
		}
		return isVisible ?? true;
	}

	/** Answers whether all inside fits with it. */
	*#fix(element: HTMLElement, tries: number): Rounds<boolean> {
		if (yield* this.#shrinkTitle(element)) {
			return true;
		}
		const isInside = () => !this.#overflows(boxOf(element));
		const breaks = this.#isUnreadablyLong(element)
			? { ...brokenWords, "white-space": "normal" }
			: brokenWords;
		if (yield* attempt(element, breaks, isInside)) {
			return true;
		}
		const style = computedStyleOf(element);
		if (style.display === "inline") {
			this.#vainTries.set(element, tries + 1);
			return false;
		}
		const isTable = style.display === "table";
		// With the whole table, its text would become too small to read.
		const isUnreadable = isTable && boxOf(element).width * smallestFontSize >= this.#viewportWidth;
		const areNamesBroken =
			isUnreadable && (yield* breakLongNames(element, shortestLine * this.#plainFontSize));
		let rect = boxOf(element);
		if (areNamesBroken && !this.#overflows(rect)) {
			return false;
		}
		const isPlaced = style.position === "absolute" || style.position === "fixed";
		const sticksOut = [style.marginLeft, style.marginRight, style.left].some(
			(value) => readPixels(value) < 0,
		);
		if (isPlaced && rect.left >= 0 && (yield* this.#shrinkLabel(element, readPixels(style.fontSize)))) {
			return true;
		}
		if (!isPlaced) {
			const haveLabelsMoved = watchLabels(element);
			yield;
			const restoreColumns = isTable ? releaseColumns(element) : null;
			const restoreSize = tryImportant(element, { width: "auto", "min-width": "0", height: "auto" });
			yield;
			// Its labels are placed, and without a size of its own it would be gone.
			const isDrawing =
				(clientHeightOf(element) === 0 &&
					(style.backgroundImage !== "none" || (rect.height > 0 && holdsPlaced(element)))) ||
				haveLabelsMoved();
			const newRect = boxOf(element);
			if (!isDrawing && !this.#overflows(newRect)) {
				return false;
			}
			if (isTable && newRect.width < rect.width * muchNarrower) {
				rect = newRect;
			} else {
				yield;
				restoreSize();
				restoreColumns?.();
				if (isDrawing) {
					setImportant(element, { "break-inside": "avoid" });
				}
				yield;
			}
		}
		const bounds = isPlaced || sticksOut ? { left: 0, right: this.#viewportWidth } : this.#bounds;
		return yield* this.#fit(element, rect, bounds);
	}

	/** Whether a phrase that has to stay in one line would need letters that nobody can read. */
	#isUnreadablyLong(element: HTMLElement): boolean {
		const { display, whiteSpace } = computedStyleOf(element);
		const { left, right } = this.#bounds;
		const length = boxOf(element).right - left;
		return display === "inline" && whiteSpace === "nowrap" && length * smallestFontSize > right - left;
	}

	/** The words of a title stay whole, as long as it is no smaller than plain text. */
	*#shrinkTitle(element: HTMLElement): Rounds<boolean> {
		if (computedStyleOf(element).display !== "inline") {
			return false;
		}
		const title = findInnermost(element);
		const fontSize = readPixels(computedStyleOf(title).fontSize);
		if (fontSize > this.#plainFontSize && isWithinWord(element)) {
			// The letters before it would stay large. Its block makes them all smaller.
			return true;
		}
		const { left, width } = boxOf(title);
		const { right } = boxOf(parentOf(element) as Element);
		const scale = (Math.min(right, this.#bounds.right) - left) / width;
		// Some systems round the width of each letter.
		const newSize = Math.floor(fontSize * scale);
		// Where only the words behind it stick out, it would grow.
		if (!(scale < 1 && newSize >= this.#plainFontSize)) {
			return false;
		}
		const smaller = getSmallerLetters(title, newSize);
		const isShrunk = yield* attempt(title, smaller, () => !this.#overflows(boxOf(element)));
		this.#isMitigated ||= isShrunk;
		return isShrunk;
	}

	/** Shifted, what stands right of the text would cover its last words. */
	*#shrinkLabel(element: HTMLElement, fontSize: number): Rounds<boolean> {
		yield;
		// Taken over from the paragraph.
		const restore = tryImportant(element, { "text-indent": "0" });
		yield;
		const { left, width } = boxOf(element);
		const scale = Math.min(1, (this.#viewportWidth - left) / width);
		const isWide = width > this.#viewportWidth * widestLabel;
		yield;
		if (isWide || scale * fontSize < smallestLabel) {
			restore();
			yield;
			return false;
		}
		setImportant(element, { "transform-origin": "left top", transform: `scale(${scale})` });
		return true;
	}

	/** Shifts what is narrow enough, and scales the rest. */
	*#fit(element: HTMLElement, rect: DOMRect, { left, right }: Bounds): Rounds<boolean> {
		const unit = offsetWidthOf(element) / rect.width;
		const shiftLeft = (left - rect.left) * unit;
		const shiftRight = (right - rect.right) * unit;
		const availableWidth = right - left;
		const transform = computedStyleOf(element).transform.replace("none", "");
		if (rect.width < availableWidth) {
			const shift = rect.right > right ? shiftRight : rect.left < left ? shiftLeft : 0;
			yield;
			if (shift !== 0) {
				setImportant(element, { transform: `translateX(${shift}px) ${transform}` });
			}
			return shift !== 0;
		}
		if (transform) {
			yield;
			setImportant(element, { transform: "none" });
			yield;
			const newRect = boxOf(element);
			return !this.#overflows(newRect) || (yield* this.#fit(element, newRect, { left, right }));
		}
		const scale = availableWidth / rect.width;
		const shift = Math.abs(shiftLeft) < smallestShift ? "" : `translateX(${shiftLeft}px) `;
		const shrinkRoom = measureRoom(element, scale);
		yield;
		setImportant(element, { "transform-origin": "left top", transform: `${shift}scale(${scale})` });
		shrinkRoom();
		this.#isMitigated ||= scale < noticeableScale;
		return true;
	}
}

/** By how much an element's content is wider than itself. */
function excessOf(element: Element): number {
	return scrollWidthOf(element) - clientWidthOf(element);
}

function holdsPlaced(element: Element): boolean {
	return findAll(element, "*").some((part) => computedStyleOf(part).position === "absolute");
}

/** Undoes a change that doesn't help. */
function* attempt(element: HTMLElement, values: StyleValues, hasHelped: () => boolean): Rounds<boolean> {
	yield;
	const undo = tryImportant(element, values);
	yield;
	if (hasHelped()) {
		return true;
	}
	yield;
	undo();
	yield;
	return false;
}

/** Spaced letters stay as far apart as suits their size. */
function getSmallerLetters(element: HTMLElement, newSize: number): StyleValues {
	const { fontSize, letterSpacing } = computedStyleOf(element);
	const spacing = (readPixels(letterSpacing) * newSize) / readPixels(fontSize);
	return { "font-size": `${newSize}px`, "letter-spacing": spacing > 0 ? `${spacing}px` : letterSpacing };
}

/** Books for children may give each letter of a title its own colour. */
function isWithinWord(element: Element): boolean {
	const previous = previousSiblingOf(element);
	const isInLine = !isElement(previous) || computedStyleOf(previous).display === "inline";
	const textBefore = previous && isInLine ? textContentOf(previous) : null;
	return /\S$/.test(textBefore ?? "") && !/\s/.test(textContentOf(element) ?? "");
}

/** Word processors set the size of letters on the last of several elements inside each other. */
function findInnermost(element: HTMLElement): HTMLElement {
	let innermost = element;
	for (let child: Element | undefined = element; isHtmlElement(child); child = childElementsOf(child)[0]) {
		innermost = child;
	}
	return innermost;
}

/** In lines that may end anywhere: those of a listing stay whole. */
function holdsAddress(element: Element): boolean {
	return computedStyleOf(element).whiteSpace === "normal" && address.test(textContentOf(element) ?? "");
}

/** What an ancestor cuts off or lets scroll is no overflow of the page. */
function isOverflowVisibleAround(element: Element): boolean {
	for (let ancestor = parentOf(element); ancestor && isElement(ancestor); ancestor = parentOf(ancestor)) {
		if (isHtmlElement(ancestor) && computedStyleOf(ancestor).overflowX !== "visible") {
			return false;
		}
	}
	return true;
}
