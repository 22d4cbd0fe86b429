/*
 * Climbs through all parent elements and keeps the last `svg` it meets, or the element itself if
 * there is none.
 */
import { isElement, localNameOf, parentOf } from "../../../core/dom/documentMembers.ts";

/** The outermost one around an element. */
export function findDrawing(element: Element): Element {
	let drawing = element;
	for (let parent = parentOf(element); isElement(parent); parent = parentOf(parent)) {
		drawing = localNameOf(parent) === "svg" ? parent : drawing;
	}
	return drawing;
}
