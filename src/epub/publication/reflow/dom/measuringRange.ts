import { getOrCreate } from "../../../../core/collections/getOrCreate.ts";
import {
	boxOf,
	createRange,
	firstChildOf,
	isElement,
	isHtmlElement,
	localNameOf,
	nextSiblingOf,
	parentOf,
} from "../../../../core/dom/documentMembers.ts";

/** A rectangle on the screen, as `getBoundingClientRect` gives it. */
export interface Box {
	readonly top: number;
	readonly left: number;
	readonly right: number;
	readonly bottom: number;
	readonly width: number;
	readonly height: number;
}

const ranges = new WeakMap<Document, Range>();

/**
 * The one range that measures a document. The browser updates every range that exists at each change of the
 * document, so with a new one per measurement each page of a long chapter would take longer than the last.
 */
export function measuringRange(document: Document): Range {
	return getOrCreate(ranges, document, () => createRange(document));
}

/** Lets go of the nodes measured last, which would otherwise live as long as the document. */
export function releaseMeasuringRange(document: Document): void {
	const range = ranges.get(document);
	range?.setStart(document, 0);
	range?.collapse(true);
}

export function isMedia(node: Node | null): node is HTMLElement {
	return isHtmlElement(node) && /^(img|video|picture)$/i.test(localNameOf(node));
}

/** Media, formulas and graphics from the first node to the end of the last one. */
export function objectsBetween(first: Node, last: Node): Element[] {
	const objects: Element[] = [];
	let node: Node | null = first;
	while (node) {
		if (isMedia(node) || (isElement(node) && !isHtmlElement(node))) {
			objects.push(node);
		} else if (firstChildOf(node)) {
			node = firstChildOf(node);
			continue;
		}
		while (node && node !== last && !nextSiblingOf(node)) {
			node = parentOf(node);
		}
		node = node && node !== last ? nextSiblingOf(node) : null;
	}
	return objects;
}

/** The range's rectangle joined with those of objects in it, which may be higher than their line. */
export function unionBox(range: Range, objects: readonly Element[]): Box {
	let union: Box = range.getBoundingClientRect();
	for (const object of objects) {
		union = joinBoxes(union, boxOf(object));
	}
	return union;
}

/** What is hidden reports an empty box in the corner of the page. */
function joinBoxes(a: Box, b: Box): Box {
	if (b.width === 0 && b.height === 0) {
		return a;
	}
	if (a.width === 0 && a.height === 0) {
		return b;
	}
	const top = Math.min(a.top, b.top);
	const left = Math.min(a.left, b.left);
	const right = Math.max(a.right, b.right);
	const bottom = Math.max(a.bottom, b.bottom);
	return { top, left, right, bottom, width: right - left, height: bottom - top };
}
