/*
 * Counts how many shapes the copies in each outermost drawing would draw, following copies of
 * copies. If the sum exceeds the limit, all copies in that drawing are pointed at nothing.
 */
import {
	childElementsOf,
	elementById,
	findAll,
	findAllInDocument,
	localNameOf,
} from "../../../../core/dom/documentMembers.ts";
import { Logger } from "../../../../core/logging/Logger.ts";
import { getPictureUrl, setPictureUrl } from "../pictureUrls.ts";
import { chapterLimits } from "./chapterLimits.ts";

/** Groups can copy groups that copy others, so that a line of text draws a million shapes. Such a drawing copies none. */
export function limitCopies(document: Document): void {
	// Shared by all drawings. Without it, copies nested in copies would be counted again on every
	// path.
	const counts = new Map<Element, number>();
	const countShapes = (element: Element): number => {
		const known = counts.get(element);
		if (known !== undefined) {
			return known;
		}
		// Browsers draw nothing that copies itself.
		counts.set(element, 0);
		const copied = localNameOf(element) === "use" ? findCopied(element, document) : null;
		const parts = copied ? [copied] : Array.from(childElementsOf(element));
		// What has no parts counts as one shape. A group of 10 shapes counts 10, and a group with
		// 10 copies of it counts 100.
		const count = parts.reduce((sum, part) => sum + countShapes(part), 0) || 1;
		counts.set(element, count);
		return count;
	};
	for (const drawing of findAllInDocument(document, "svg:not(svg svg)")) {
		const copies = findAll(drawing, "use");
		if (copies.reduce((sum, copy) => sum + countShapes(copy), 0) > chapterLimits.copiedShapes) {
			Logger.logWarning("A drawing copies too many shapes: it is shown without them");
			for (const copy of copies) {
				setPictureUrl(copy, "#");
			}
		}
	}
}

function findCopied(copy: Element, document: Document): Element | null {
	const [, id = ""] = getPictureUrl(copy)?.split("#") ?? [];
	return elementById(document, id);
}
