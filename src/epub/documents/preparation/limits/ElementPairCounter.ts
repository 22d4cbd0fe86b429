import { childElementCountOf, getAttribute } from "../../../../core/dom/documentMembers.ts";
import type { IDocumentProcessor } from "../ContentDocumentTransformer.ts";

/**
 * Up to here selectors mostly name classes, and a browser knows at a glance that they don't match. Formulas written in
 * HTML lie a little deeper.
 */
const usualDepth = 20;
const usualShare = 0.1;
const usualClasses = 6;
/** Longer chapters are laid out piece by piece. */
const mostAtOnce = 20_000;

interface ElementPairs {
	readonly siblings: number;
	readonly ancestors: number;
	readonly depth: number;
	readonly elements: number;
}

/** Finds out how much selectors have to search that ask for other elements before or around one. */
export class ElementPairCounter implements IDocumentProcessor {
	#siblings = 0;
	#ancestors = 0;
	#mostAncestors = 1;
	#elements = 0;
	#unusualClasses = 0;
	#depth = 0;

	enterElement(element: Element): void {
		const count = childElementCountOf(element);
		const ancestors = Math.max(this.#depth - usualDepth, 0) + this.#depth * usualShare;
		this.#siblings += (count * count) / 2;
		this.#ancestors += ancestors;
		this.#mostAncestors = Math.max(this.#mostAncestors, ancestors);
		const classes = getAttribute(element, "class")?.split(/\s+/).length ?? 0;
		this.#unusualClasses += Math.max(classes - usualClasses, 0);
		this.#elements++;
		this.#depth++;
	}

	leaveElement(): void {
		this.#depth--;
	}

	getPairs(): ElementPairs {
		return {
			siblings: this.#siblings,
			ancestors: this.#ancestors,
			depth: this.#mostAncestors,
			elements: Math.min(this.#elements, mostAtOnce) + this.#unusualClasses,
		};
	}
}
