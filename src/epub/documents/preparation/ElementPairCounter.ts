import { childElementCountOf } from "../../../core/dom/documentMembers.ts";
import type { ElementPairs } from "../stylesheets/stylesheetPluginTypes.ts";
import type { IDocumentProcessor } from "./ContentDocumentTransformer.ts";

/** Selectors for what is nested no deeper mostly name classes, and a browser knows at a glance that they don't match. */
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
		this.#ancestors += this.#depth > usualDepth ? this.#depth : this.#depth * usualShare;
		this.#depth++;
	}

	leaveElement(): void {
		this.#depth--;
	}

	getPairs(): ElementPairs {
		return { siblings: this.#siblings, ancestors: this.#ancestors };
	}
}
