import { childElementCountOf } from "../../../core/dom/documentMembers.ts";
import type { ElementPairs } from "../stylesheets/stylesheetPluginTypes.ts";
import type { IDocumentProcessor } from "./ContentDocumentTransformer.ts";

/**
 * Up to here selectors mostly name classes, and a browser knows at a glance that they don't match. Formulas written in
 * HTML lie a little deeper.
 */
const usualDepth = 20;
const usualShare = 0.1;

/** Finds out how much selectors have to search that ask for other elements before or around one. */
export class ElementPairCounter implements IDocumentProcessor {
	#siblings = 0;
	#ancestors = 0;
	#depth = 0;

	enterElement(element: Element): void {
		const count = childElementCountOf(element);
		this.#siblings += (count * count) / 2;
		this.#ancestors += Math.max(this.#depth - usualDepth, 0) + this.#depth * usualShare;
		this.#depth++;
	}

	leaveElement(): void {
		this.#depth--;
	}

	getPairs(): ElementPairs {
		return { siblings: this.#siblings, ancestors: this.#ancestors };
	}
}
