import {
	isElement,
	isText,
	lastChildOf,
	localNameOf,
	parentOf,
	previousSiblingOf,
} from "../../../../core/dom/documentMembers.ts";
import { isNonBlankText } from "../../../../core/text/whitespace.ts";
import { clamp } from "../../../../core/util/clamp.ts";
import { computedStyleOf, readPixels, tolerance, viewOf } from "../elementStyles.ts";

const mediaNames: ReadonlySet<string> = new Set("img video audio svg math iframe object hr".split(" "));
const normalLineHeight = 1.2;
/**
 * Of the font size. Fonts made for a few signs may claim less height than letters have. WebKit believes them even where
 * another font has the letters, which then stand lower than they are said to.
 */
const inkBelowLowLetters = 0.25;

/**
 * The empty space between the last text or picture and the end of a document, in pixels. Not more than half a
 * line: lines may stick out of a page by as much, since pages end where their letters do.
 */
export function measureEmptyEnd(root: HTMLElement, contentRoot: Element): number {
	const last = findLastVisible(contentRoot);
	if (!last) {
		return 0;
	}
	const { lineHeight, fontSize } = computedStyleOf(last.element);
	const size = readPixels(fontSize);
	const line = readPixels(lineHeight) || normalLineHeight * size;
	const ink = last.letterHeight < size - tolerance ? size * inkBelowLowLetters : 0;
	// The height of all that scrolls includes a margin above the root.
	const bottom = last.bottom + ink + viewOf(root).scrollY;
	return clamp(root.scrollHeight - bottom, 0, line / 2);
}

interface VisibleEnd {
	element: Element;
	bottom: number;
	/** As the font claims it. Infinite for a picture, which reaches no lower than its box. */
	letterHeight: number;
}

function findLastVisible(parent: Element): VisibleEnd | null {
	for (let child = lastChildOf(parent); child; child = previousSiblingOf(child)) {
		const end = isText(child)
			? measureText(child)
			: isElement(child)
				? mediaNames.has(localNameOf(child))
					? measureMedia(child)
					: findLastVisible(child)
				: null;
		if (end) {
			return end;
		}
	}
	return null;
}

function measureText(text: Text): VisibleEnd | null {
	const parent = parentOf(text);
	if (!isNonBlankText(text.data) || !parent || !isElement(parent)) {
		return null;
	}
	const range = new Range();
	range.selectNodeContents(text);
	const lines = [...range.getClientRects()].filter(({ height }) => height > 0);
	const last = lines[lines.length - 1];
	// In columns, the last line is not always the lowest.
	const bottom = lines.reduce((lowest, line) => Math.max(lowest, line.bottom), last?.bottom ?? 0);
	return last ? { element: parent, bottom, letterHeight: last.height } : null;
}

function measureMedia(element: Element): VisibleEnd | null {
	const { height, bottom } = element.getBoundingClientRect();
	return height > 0 ? { element, bottom, letterHeight: Number.POSITIVE_INFINITY } : null;
}
