import {
	isElement,
	isText,
	lastChildOf,
	localNameOf,
	parentOf,
	previousSiblingOf,
} from "../../../core/dom/documentMembers.ts";
import { isNonBlankText } from "../../../core/text/whitespace.ts";
import { clamp } from "../../../core/util/clamp.ts";
import { computedStyleOf, readPixels } from "./elementStyles.ts";

const mediaNames: ReadonlySet<string> = new Set("img video audio svg math iframe object hr".split(" "));
const normalLineHeight = 1.2;

/**
 * The empty space between the last text or picture and the end of a document, in pixels. Not more than half a
 * line: lines may stick out of a page by as much, since pages end where their letters do.
 */
export function measureEmptyEnd(root: HTMLElement, contentRoot: Element): number {
	const last = findLastVisible(contentRoot);
	if (!last) {
		return 0;
	}
	const bottom = last.bottom - root.getBoundingClientRect().top;
	const { lineHeight, fontSize } = computedStyleOf(last.element);
	const line = readPixels(lineHeight) || normalLineHeight * readPixels(fontSize);
	return clamp(root.scrollHeight - bottom, 0, line / 2);
}

interface VisibleEnd {
	element: Element;
	bottom: number;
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
	const { height, bottom } = range.getBoundingClientRect();
	return height > 0 ? { element: parent, bottom } : null;
}

function measureMedia(element: Element): VisibleEnd | null {
	const { height, bottom } = element.getBoundingClientRect();
	return height > 0 ? { element, bottom } : null;
}
