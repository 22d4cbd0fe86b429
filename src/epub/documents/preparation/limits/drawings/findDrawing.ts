import { isElement, localNameOf, parentOf } from "../../../../../core/dom/documentMembers.ts";

/** The outermost one that an element stands in; itself if it stands in none. */
export function findDrawing(element: Element): Element {
	let drawing = element;
	for (let parent = parentOf(element); isElement(parent); parent = parentOf(parent)) {
		drawing = localNameOf(parent) === "svg" ? parent : drawing;
	}
	return drawing;
}
