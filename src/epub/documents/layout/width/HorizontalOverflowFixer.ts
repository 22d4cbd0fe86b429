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
} from "../../../../core/dom/documentMembers.ts";
import { isNonBlankText } from "../../../../core/text/whitespace.ts";
import { attempt } from "../attempt.ts";
import {
	computedStyleOf,
	isFarOutside,
	isPlaced,
	readPixels,
	setImportant,
	tolerance,
	tryImportant,
	viewOf,
} from "../elementStyles.ts";
import type { ILayoutFixer, Rounds } from "../runInRounds.ts";
import { measureRoom } from "./scaledBlocks.ts";
import { brokenWords, getSmallerLetters, smallestFontSize, WideContentFixer } from "./WideContentFixer.ts";
import { watchLabels } from "./watchLabels.ts";
import { breakLongNames, releaseColumns } from "./wideTables.ts";

/** Shifts below this are rounding. */
const smallestShift = 0.5;
const noticeableScale = 0.99;
/** Below this part of its former width a table is much narrower: it is scaled down less, which is worth the broken lines. */
const muchNarrower = 0.8;
/** In letters' heights. Names that are broken into shorter ones can't be read, and make rows as high as the page. */
const shortestLine = 3;
/** The widest label, as a part of the page's width: a page number or a note that was placed in the margin. */
const widestLabel = 0.25;
/** The smallest letters that a label is shrunk to, in pixels. */
const smallestLabel = 8;
/** Elements inside each other that hold the same overlong word. What breaks it in none of the first ones breaks it nowhere. */
const mostTries = 4;
const media = /^(?:canvas|embed|iframe|img|object|svg|video)$/;
/** With the marks at the end of a title. Behind a quotation mark, a bracket or a colon another word begins. */
const beginningOfWord = /[\p{L}\p{M}\p{N}!?.]$/u;

/** Makes a box show what it holds, as far as its reader can't. */
type OpenBox = (element: HTMLElement) => Rounds;
/** Fits a formula into its column. Answers whether it was made smaller. */
type ShrinkFormula = (formula: Element, pageWidth: number) => Rounds<boolean>;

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
	#contents = new WideContentFixer(0);
	#isMitigated = false;
	#isRightToLeft = false;
	readonly #openBox: OpenBox | undefined;
	readonly #shrinkFormula: ShrinkFormula | undefined;

	constructor(openBox?: OpenBox, shrinkFormula?: ShrinkFormula) {
		this.#openBox = openBox;
		this.#shrinkFormula = shrinkFormula;
	}

	/** Whether the reader can see that something was made smaller. */
	isMitigated(): boolean {
		return this.#isMitigated || this.#contents.isMitigated();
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
		this.#isRightToLeft = computedStyleOf(root).direction === "rtl";
		this.#contents = new WideContentFixer(this.#plainFontSize);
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
		if (isFarOutside(rect, this.#viewportWidth) && isPlaced(computedStyleOf(element))) {
			this.#fixedElements.add(element);
			if (rect.left > 0 !== this.#isRightToLeft) {
				yield;
				// There it would make all around it wider.
				setImportant(element, { position: "fixed" });
			}
			return;
		}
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
		if (isTooWide) {
			this.#contents.enterElement(element);
		}
	}

	leaveElement(element: Element): Rounds {
		return this.#contents.leaveElement(element);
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
		if (yield* attempt([element], breaks, isInside)) {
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
		const isInText = !isPlaced(style);
		const sticksOut = [style.marginLeft, style.marginRight, style.left].some(
			(value) => readPixels(value) < 0,
		);
		if (isInText) {
			const newRect = yield* this.#freeWidth(element, rect, isTable);
			if (!newRect) {
				return false;
			}
			rect = newRect;
		} else if (rect.left >= 0 && (yield* this.#shrinkLabel(element, readPixels(style.fontSize)))) {
			return true;
		}
		const bounds = !isInText || sticksOut ? { left: 0, right: this.#viewportWidth } : this.#bounds;
		return yield* this.#fit(element, rect, bounds);
	}

	/** Lets go of the width that the book wants. Null when the element fits then, else the place that it takes now. */
	*#freeWidth(element: HTMLElement, rect: DOMRect, isTable: boolean): Rounds<DOMRect | null> {
		if (isTable) {
			const { marginLeft, marginRight } = computedStyleOf(element);
			// Without a width, it would be as narrow as its letters.
			const width = `calc(100% - ${readPixels(marginLeft) + readPixels(marginRight)}px)`;
			if (yield* attempt([element], { width }, () => !this.#overflows(boxOf(element)))) {
				return null;
			}
		} else if (isEmptyBox(element)) {
			// Without a size, it would be gone.
			const values = { width: "-webkit-fill-available", "min-width": "0" };
			if (yield* attempt([element], values, () => !this.#overflows(boxOf(element)))) {
				return null;
			}
		}
		const haveLabelsMoved = watchLabels(element);
		yield;
		const restoreColumns = isTable ? releaseColumns(element) : null;
		const restoreSize = tryImportant(element, { width: "auto", "min-width": "0", height: "auto" });
		yield;
		// Its labels are placed, and without a size of its own it would be gone.
		const isGone =
			clientHeightOf(element) === 0 &&
			(computedStyleOf(element).backgroundImage !== "none" || (rect.height > 0 && holdsPlaced(element)));
		const isDrawing = isGone || haveLabelsMoved();
		const newRect = boxOf(element);
		if (!isDrawing && !this.#overflows(newRect)) {
			return null;
		}
		if (isTable && newRect.width < rect.width * muchNarrower) {
			return newRect;
		}
		yield;
		restoreSize();
		restoreColumns?.();
		if (isDrawing) {
			setImportant(element, { "break-inside": "avoid" });
		}
		yield;
		return rect;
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
		const isShrunk = yield* attempt([title], smaller, () => !this.#overflows(boxOf(element)));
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

/** In workbooks people write there, on lines and in frames. Pictures have to keep their proportions, also behind a box. */
function isEmptyBox(element: Element): boolean {
	return (
		!isNonBlankText(textContentOf(element)) &&
		computedStyleOf(element).backgroundImage === "none" &&
		![element, ...findAll(element, "*")].some((part) => media.test(localNameOf(part)))
	);
}

function holdsPlaced(element: Element): boolean {
	return findAll(element, "*").some((part) => isPlaced(computedStyleOf(part)));
}

/** Books for children may give each letter of a title its own colour. */
function isWithinWord(element: Element): boolean {
	const previous = previousSiblingOf(element);
	const isInLine = !isElement(previous) || computedStyleOf(previous).display === "inline";
	const textBefore = previous && isInLine ? textContentOf(previous) : null;
	return beginningOfWord.test(textBefore ?? "") && !/\s/.test(textContentOf(element) ?? "");
}

/** Word processors set the size of letters on the last of several elements inside each other. */
function findInnermost(element: HTMLElement): HTMLElement {
	let innermost = element;
	for (let child: Element | undefined = element; isHtmlElement(child); child = childElementsOf(child)[0]) {
		innermost = child;
	}
	return innermost;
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
