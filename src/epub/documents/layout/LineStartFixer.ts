import {
	boxOf,
	childElementsOf,
	isHtmlElement,
	localNameOf,
	styleOf,
} from "../../../core/dom/documentMembers.ts";
import { computedStyleOf, readPixels, viewOf } from "./elementStyles.ts";
import type { ILayoutFixer, Rounds } from "./runInRounds.ts";

const blocks = new Set("blockquote dd div dl dt h1 h2 h3 h4 h5 h6 li ol p section table td th ul".split(" "));
const numbers = /decimal|roman|alpha|latin/;
let context: CanvasRenderingContext2D | null = null;

/**
 * The numbers of a list and the first lines of a bibliography stand left of the other text. In large letters they need
 * more room than the book left there, and the page's edge would cut them off.
 */
export class LineStartFixer implements ILayoutFixer {
	*enterElement(element: Element): Rounds {
		const name = localNameOf(element);
		if (!blocks.has(name) || !isHtmlElement(element)) {
			return;
		}
		const [property, pixels] =
			name === "ol"
				? ["padding-inline-start", findPadding(element as HTMLOListElement)]
				: ["text-indent", findIndent(element)];
		if (pixels !== null) {
			yield;
			// Not as important: where a page begins within a paragraph there is no indent.
			styleOf(element).setProperty(property, `${pixels}px`);
		}
	}
}

/** Null where there is room enough. */
function findPadding(list: HTMLOListElement): number | null {
	const items = Array.from(childElementsOf(list)).filter((child) => localNameOf(child) === "li");
	const item = items[0];
	if (!item) {
		return null;
	}
	const { font, listStylePosition, listStyleType } = computedStyleOf(item);
	if (!numbers.test(listStyleType) || listStylePosition !== "outside") {
		return null;
	}
	// Roman numbers have about one letter more.
	const number = `${listStyleType.endsWith("roman") ? "0" : ""}${list.start + items.length - 1}. `;
	const missing = measureText(number, font) - measureRoomBefore(item);
	return missing > 0 ? readPixels(computedStyleOf(list).paddingInlineStart) + missing : null;
}

/** Null where there is room enough. */
function findIndent(element: HTMLElement): number | null {
	const style = computedStyleOf(element);
	const { textIndent } = style;
	// What lies a page's width away is hidden behind a picture on purpose.
	const isHidden = -readPixels(textIndent) >= viewOf(element).innerWidth;
	if (!textIndent.startsWith("-") || !textIndent.endsWith("px") || isHidden) {
		return null;
	}
	const { borderInlineStartWidth, paddingInlineStart } = style;
	const room =
		measureRoomBefore(element) + readPixels(borderInlineStartWidth) + readPixels(paddingInlineStart);
	// Blocks inside take the indent over, and may have room for it.
	const holdsBlocks = Array.from(childElementsOf(element)).some((child) => blocks.has(localNameOf(child)));
	return room + readPixels(textIndent) < 0 && !holdsBlocks ? -Math.max(room, 0) : null;
}

/** No script can measure the numbers themselves. */
function measureText(text: string, font: string): number {
	context ??= document.createElement("canvas").getContext("2d");
	if (!context) {
		return 0;
	}
	context.font = font;
	return context.measureText(text).width;
}

/** Between the page's edge and the side where the element's lines begin. Endless for what isn't shown. */
function measureRoomBefore(element: Element): number {
	const { left, right, width } = boxOf(element);
	const isFromRight = computedStyleOf(element).direction === "rtl";
	return width === 0 ? Number.POSITIVE_INFINITY : isFromRight ? viewOf(element).innerWidth - right : left;
}
