import { getOrCreate } from "../../../../../core/collections/getOrCreate.ts";
import {
	findAllInDocument,
	getAttribute,
	hasAttribute,
	isElement,
	parentOf,
} from "../../../../../core/dom/documentMembers.ts";
import { chapterLimits } from "../chapterLimits.ts";
import { findLinkedIds } from "./fragmentOf.ts";

export interface Drawn {
	/** In its own place and as a copy of `use` elements. */
	times: number;
	/** The sum of what one unit of length is of the drawing's size, each time. */
	unit: number;
}

/** Of drawings that tell none. */
const usualSize = 300;

/** Tells how often elements are drawn, and how large. */
export class DrawingCounter {
	readonly #copies = new Map<string, Element[]>();
	readonly #drawn = new Map<Element, Drawn>();

	constructor(document: Document) {
		for (const copy of findAllInDocument(document, "use")) {
			for (const id of findLinkedIds(copy)) {
				getOrCreate(this.#copies, id, () => []).push(copy);
			}
		}
	}

	count(element: Element, depth = 0): Drawn {
		const parent = parentOf(element);
		const known = this.#drawn.get(element);
		if (known || !parent || !isElement(parent) || depth > chapterLimits.depthOfCopies) {
			return known ?? { times: 1, unit: 1 / (sizeOf(element) ?? usualSize) };
		}
		let { times, unit } = this.count(parent, depth + 1);
		for (const copy of this.#copies.get(getAttribute(element, "id") ?? "") ?? []) {
			const copied = this.count(copy, depth + 1);
			times += copied.times;
			unit += copied.unit;
		}
		const size = sizeOf(element);
		const drawn = { times, unit: (size ? times / size : unit) * scaleOf(element) };
		this.#drawn.set(element, drawn);
		return drawn;
	}
}

/** Of what has a size of its own: the longer side, in its own units. */
function sizeOf(element: Element): number | null {
	const box = getAttribute(element, "viewBox")?.trim();
	const [, , width = 0, height = 0] = box ? box.split(/[\s,]+/).map(Number) : [];
	return Math.max(width, height) || null;
}

/** Letters often stand in the units of their font, a thousand to one of the drawing. */
function scaleOf(element: Element): number {
	const list = hasAttribute(element, "transform") && (element as SVGGraphicsElement).transform?.baseVal;
	let scale = 1;
	for (let index = 0; list && index < list.numberOfItems; index++) {
		const { a, b, c, d } = list.getItem(index).matrix;
		scale *= Math.max(Math.hypot(a, b), Math.hypot(c, d));
	}
	return scale || 1;
}
