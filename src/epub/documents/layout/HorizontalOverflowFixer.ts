import {
	boxOf,
	clientWidthOf,
	getAttribute,
	isElement,
	isHtmlElement,
	offsetWidthOf,
	parentOf,
	removeAttribute,
	rootOf,
	scrollWidthOf,
	setAttribute,
} from "../../../core/dom/documentMembers.ts";
import type { IDocumentProcessor } from "../preparation/ContentDocumentTransformer.ts";
import { computedStyleOf, readPixels, setImportant, tryImportant, viewOf } from "./elementStyles.ts";
import { shrinkRoom } from "./scaledBlocks.ts";

const fontSizeAttribute = "data-lumestra-horizontal-overflow-font-size";
const tolerance = 1;
/** Shifts below this are rounding. */
const smallestShift = 0.5;
const noticeableScale = 0.99;

interface Bounds {
	left: number;
	right: number;
}

/** Brings what sticks out at the sides back into the page: by breaking words, shifting or scaling. */
export class HorizontalOverflowFixer implements IDocumentProcessor {
	#bounds: Bounds = { left: 0, right: 0 };
	#viewportWidth = 0;
	/** What lies inside it moves with it. */
	#fixedElement: Element | null = null;
	#isMitigated = false;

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
	}

	enterElement(element: Element): void {
		if (this.#fixedElement || !isHtmlElement(element)) {
			return;
		}
		const rect = boxOf(element);
		if (rect.width > 0 && this.#overflows(rect) && isOverflowVisibleAround(element)) {
			if (this.#fix(element)) {
				this.#fixedElement = element;
			}
		} else if (scrollWidthOf(element) > clientWidthOf(element)) {
			const style = computedStyleOf(element);
			if (style.overflowX === "visible") {
				setAttribute(element, fontSizeAttribute, style.fontSize);
			}
		}
	}

	leaveElement(element: Element): void {
		if (element === this.#fixedElement) {
			this.#fixedElement = null;
			return;
		}
		const fontSize = getAttribute(element, fontSizeAttribute);
		if (fontSize === null || !isHtmlElement(element)) {
			return;
		}
		const clientWidth = clientWidthOf(element);
		const scrollWidth = scrollWidthOf(element);
		if (scrollWidth > clientWidth) {
			const newSize = (clientWidth / scrollWidth) * readPixels(fontSize) - 0.1;
			setImportant(element, { "font-size": `${newSize}px` });
			this.#isMitigated = true;
		} else {
			removeAttribute(element, fontSizeAttribute);
		}
	}

	#overflows({ left, right }: Bounds): boolean {
		return right - this.#bounds.right > tolerance || this.#bounds.left - left > tolerance;
	}

	#fix(element: HTMLElement): boolean {
		const restoreWords = tryImportant(element, { "word-wrap": "break-word", "overflow-wrap": "break-word" });
		if (!this.#overflows(boxOf(element))) {
			return true;
		}
		restoreWords();
		const style = computedStyleOf(element);
		if (style.display === "inline") {
			return false;
		}
		const isPlaced = style.position === "absolute" || style.position === "fixed";
		if (
			isPlaced ||
			[style.marginLeft, style.marginRight, style.left].some((value) => readPixels(value) < 0)
		) {
			return this.#fit(element, boxOf(element), { left: 0, right: this.#viewportWidth });
		}
		const rect = boxOf(element);
		const restoreSize = tryImportant(element, { width: "auto", height: "auto" });
		if (!this.#overflows(boxOf(element))) {
			return true;
		}
		restoreSize();
		return this.#fit(element, rect, this.#bounds);
	}

	/** Shifts what is narrow enough, and scales the rest. */
	#fit(element: HTMLElement, rect: DOMRect, { left, right }: Bounds): boolean {
		const unit = offsetWidthOf(element) / rect.width;
		const shiftLeft = (left - rect.left) * unit;
		const shiftRight = (right - rect.right) * unit;
		const availableWidth = right - left;
		if (rect.width < availableWidth) {
			const shift = rect.right > right ? shiftRight : rect.left < left ? shiftLeft : 0;
			if (shift !== 0) {
				setImportant(element, { transform: `translateX(${shift}px)` });
			}
			return shift !== 0;
		}
		const scale = availableWidth / rect.width;
		const shift = Math.abs(shiftLeft) < smallestShift ? "" : `translateX(${shiftLeft}px) `;
		setImportant(element, { "transform-origin": "left top", transform: `${shift}scale(${scale})` });
		shrinkRoom(element, scale);
		this.#isMitigated ||= scale < noticeableScale;
		return true;
	}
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
