import {
	boxOf,
	childElementsOf,
	isHtmlElement,
	localNameOf,
	styleOf,
} from "../../../../core/dom/documentMembers.ts";
import { isWebKit } from "../../../../core/platform/isWebKit.ts";
import { computedStyleOf, readPixels, viewOf } from "../elementStyles.ts";
import type { ILayoutFixer, Rounds } from "../runInRounds.ts";
import { measureOwnMarker } from "./measureOwnMarker.ts";

const blocks = new Set("blockquote dd div dl dt h1 h2 h3 h4 h5 h6 li ol p section table td th ul".split(" "));
const numbers = /decimal|roman|alpha|latin/;
const bullets = /^(?:disc|circle|square)$/;
/** How far left of the text browsers draw them, in font sizes, and some pixels more. */
const bulletDistance = 0.6;
const bulletGap = 9;
const numberDistanceInWebKit = 1 / 3;
let context: CanvasRenderingContext2D | null = null;

/**
 * The numbers and bullets of a list and the first lines of a bibliography stand left of the other text. In large letters
 * they need more room than the book left there, and the page's edge would cut them off.
 */
export class LineStartFixer implements ILayoutFixer {
	*enterElement(element: Element): Rounds {
		const name = localNameOf(element);
		if (!blocks.has(name) || !isHtmlElement(element)) {
			return;
		}
		const [property, pixels] =
			name === "ol" || name === "ul"
				? ["padding-inline-start", findPadding(element)]
				: ["text-indent", findIndent(element)];
		const notes = property === "text-indent" ? findIndentedNotes(element) : [];
		if (pixels !== null || notes.length > 0) {
			yield;
		}
		if (pixels !== null) {
			// Not as important: where a page begins within a paragraph there is no indent.
			styleOf(element).setProperty(property, `${pixels}px`);
		}
		for (const note of notes) {
			styleOf(note).setProperty("text-indent", "0");
		}
	}
}

/** Line numbers and the like that float at the end of a line take over its hanging indent, which draws them over the text. */
function findIndentedNotes(element: HTMLElement): HTMLElement[] {
	return computedStyleOf(element).textIndent.startsWith("-")
		? Array.from(childElementsOf(element))
				.filter(isHtmlElement)
				.filter((child) => !blocks.has(localNameOf(child)) && computedStyleOf(child).cssFloat === "right")
		: [];
}

/** Null where there is room enough. */
function findPadding(list: HTMLElement): number | null {
	const items = Array.from(childElementsOf(list)).filter(isListItem);
	const item = items[0];
	if (!item) {
		return null;
	}
	const style = computedStyleOf(item);
	const isOutside = style.display === "list-item" && style.listStylePosition === "outside";
	const marker = Math.max(isOutside ? measureMarker(list, items, style) : 0, measureOwnMarker(item));
	const missing = marker > 0 ? marker - measureRoomBefore(item) : 0;
	return missing > 0 ? readPixels(computedStyleOf(list).paddingInlineStart) + missing : null;
}

/** No script can measure markers themselves. */
function measureMarker(
	list: HTMLElement,
	items: readonly HTMLLIElement[],
	{ font, fontSize, listStyleType }: CSSStyleDeclaration,
): number {
	if (bullets.test(listStyleType)) {
		return readPixels(fontSize) * bulletDistance + bulletGap;
	}
	if (!numbers.test(listStyleType)) {
		return 0;
	}
	// Roman numbers have about one letter more.
	const number = `${listStyleType.endsWith("roman") ? "0" : ""}${findLastNumber(list, items)}. `;
	return measureText(number, font) + (isWebKit() ? readPixels(fontSize) * numberDistanceInWebKit : 0);
}

function isListItem(element: Element): element is HTMLLIElement {
	return localNameOf(element) === "li";
}

/** Converters part lists in several ones, whose items go on counting by numbers of their own. */
function findLastNumber(list: HTMLElement, items: readonly HTMLLIElement[]): number {
	const { start = 1 } = list as Partial<HTMLOListElement>;
	return items.reduce((last, item) => item.value || last + 1, start - 1);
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
