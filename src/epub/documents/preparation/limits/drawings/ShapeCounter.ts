import { getOrCreate } from "../../../../../core/collections/getOrCreate.ts";
import {
	findAll,
	findAllInDocument,
	firstElementChildOf,
	getAttribute,
	hasAttribute,
	localNameOf,
	nextElementSiblingOf,
} from "../../../../../core/dom/documentMembers.ts";
import { chapterLimits } from "../chapterLimits.ts";
import { findDrawing } from "./findDrawing.ts";
import { findLinkedIds } from "./fragmentOf.ts";
import { measureDrawnText } from "./measureDrawnText.ts";
import type { PaintReference } from "./paintReferences.ts";

/** About as many letters describe one point of a line. */
const pointLength = 4;

/** As many are laid out in the time that a shape takes. */
const lettersInShape = 40;

/** Not what only tells a step its values. */
const filterStep = /^fe(?!MergeNode$|Func.$|\w+Light$)[A-Z]/;
/**
 * A step of a filter takes as long as so many shapes, when it changes a whole picture. Measured, on the slow way without
 * a graphics processor.
 */
const usualStep = 100;
const slowSteps: Partial<Record<string, number>> = {
	feConvolveMatrix: 1500,
	feDiffuseLighting: 250,
	feMorphology: 2000,
	feSpecularLighting: 250,
};
const costOfMatrixPlace = 30;
const costOfReference = 2;
/** WebKit draws one of what an element alone is painted with. */
const costOfPicture = 100;
/** In something that is copied. WebKit draws each copy through the mask anew, in three milliseconds if it fills the page. */
const costOfMaskedCopy = 50;
/**
 * From another drawing. WebKit takes documents apart from front to back, and looks at all shapes whose gradient has gone
 * whenever one goes.
 */
const costOfForeignPaint = 10;

/** Counts the elements that a browser draws for one, with all that is copied into it. Each is counted once. */
export class ShapeCounter {
	readonly #elementsById = new Map<string, Element[]>();
	readonly #painted: ReadonlyMap<Element, readonly PaintReference[]>;
	readonly #counts = new Map<Element, number>();
	readonly #drawingsById = new Map<string, ReadonlySet<Element>>();

	/** The second parameter names the clips, masks and markers that elements are painted with. */
	constructor(document: Document, painted: ReadonlyMap<Element, readonly PaintReference[]>) {
		this.#painted = painted;
		for (const element of findAllInDocument(document, "[id]")) {
			getOrCreate(this.#elementsById, getAttribute(element, "id") ?? "", () => []).push(element);
		}
	}

	/** Several when a book gives an id twice: the first may still be taken out. */
	getElements(id: string): readonly Element[] {
		return this.#elementsById.get(id) ?? [];
	}

	/** From now on nothing has that id. */
	forget(id: string): void {
		this.#elementsById.delete(id);
	}

	/** What a `use` element copies. */
	countCopied(copy: Element, depth = 0): number {
		return Math.max(0, ...findLinkedIds(copy).map((id) => this.#countTarget(id, depth)));
	}

	/** What a clip, a mask or a marker adds to an element. */
	countPainted(element: Element, reference: PaintReference, depth = 0): number {
		const count = this.#countTarget(reference.id, depth);
		return count && count * countTimes(element, reference);
	}

	/** What it takes to paint an element so, in shapes that take as long. */
	weighPaint(element: Element, reference: PaintReference): number {
		const count = this.countPainted(element, reference);
		const [target] = this.getElements(reference.id);
		const isForeign = target && !this.#findDrawings(reference.id).has(findDrawing(element));
		const cost =
			(count > 0 ? costOfReference : 0) +
			(target && needsPicture(target) ? costOfPicture : 0) +
			(isForeign ? costOfForeignPaint : 0);
		return count + cost * countTimes(element, reference);
	}

	/** Many can hold something of their own with the same id. */
	#findDrawings(id: string): ReadonlySet<Element> {
		return getOrCreate(this.#drawingsById, id, () => new Set(this.getElements(id).map(findDrawing)));
	}

	#countTarget(id: string, depth: number): number {
		return this.getElements(id).reduce((most, element) => Math.max(most, this.#count(element, depth + 1)), 0);
	}

	#count(element: Element, depth: number): number {
		const known = this.#counts.get(element);
		if (known !== undefined || depth > chapterLimits.depthOfCopies) {
			return known ?? Number.POSITIVE_INFINITY;
		}
		// Stands for what copies itself, until the sum is known.
		this.#counts.set(element, Number.POSITIVE_INFINITY);
		let count = localNameOf(element) === "use" ? 1 + this.countCopied(element, depth) : weighShape(element);
		for (const reference of this.#painted.get(element) ?? []) {
			const [target] = this.getElements(reference.id);
			const isMask = target && localNameOf(target) === "mask";
			count += this.countPainted(element, reference, depth) + (isMask ? costOfMaskedCopy : 0);
		}
		for (let child = firstElementChildOf(element); child; child = nextElementSiblingOf(child)) {
			count += this.#count(child, depth + 1);
		}
		this.#counts.set(element, count);
		return count;
	}
}

function needsPicture(source: Element): boolean {
	const name = localNameOf(source);
	if (name !== "clipPath") {
		return name === "mask" || name === "pattern";
	}
	// A clip can do with the outline of a single shape.
	const shape = firstElementChildOf(source);
	const isText = shape !== null && localNameOf(shape) === "text";
	return (
		hasAttribute(source, "clip-path") || isText || (shape !== null && nextElementSiblingOf(shape) !== null)
	);
}

function countTimes(element: Element, { isInherited, isOnAllPoints }: PaintReference): number {
	const shapes = isInherited ? [element, ...findAll(element, "*")] : [element];
	return isOnAllPoints ? shapes.reduce((sum, shape) => sum + countPoints(shape), 0) : shapes.length;
}

function countPoints(shape: Element): number {
	const line = getAttribute(shape, "d") ?? getAttribute(shape, "points") ?? "";
	return 1 + line.length / pointLength;
}

export function weighShape(element: Element): number {
	const name = localNameOf(element);
	if (name === "text") {
		return Math.max(1, Math.floor(measureDrawnText(element) / lettersInShape));
	}
	if (!filterStep.test(name)) {
		return name === "stop" ? 0 : 1;
	}
	const order = Number.parseFloat(getAttribute(element, "order") ?? "") || 0;
	return (slowSteps[name] ?? usualStep) + order ** 2 * costOfMatrixPlace;
}
