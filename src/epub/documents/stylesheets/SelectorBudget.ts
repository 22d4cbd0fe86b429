import { chapterLimits } from "../preparation/chapterLimits.ts";
import type { ElementPairs } from "./stylesheetPluginTypes.ts";

/** `:nth-child(2n of p)` counts siblings, too. */
const siblingSearch = /~(?!=)| of\b/g;
/** Escapes can hide the name. */
const contentSearch = /:has\(|:[\w-]*\\/gi;

/** Measured, against the search for one sibling after the other. */
const contentSearchCost = 10;

/** How far a browser may search one chapter for what the selectors of a book ask for. */
export class SelectorBudget {
	readonly #pairs: ElementPairs;
	#room: number = chapterLimits.comparedElements;

	constructor(pairs: ElementPairs) {
		this.#pairs = pairs;
	}

	/** What is refused costs nothing. */
	admits(selectors: string): boolean {
		const cost = estimateCost(selectors, this.#pairs);
		if (cost > this.#room) {
			return false;
		}
		this.#room -= cost;
		return true;
	}
}

function estimateCost(selectors: string, { siblings, ancestors }: ElementPairs): number {
	const blanks = selectors.replace(/\s+/g, " ").replace(/ ?([>+~,{}:;]) ?/g, "$1");
	return (
		count(blanks, siblingSearch) * siblings +
		count(blanks, contentSearch) * contentSearchCost * siblings +
		count(blanks, / /g) * ancestors
	);
}

function count(text: string, searched: RegExp): number {
	return text.match(searched)?.length ?? 0;
}
