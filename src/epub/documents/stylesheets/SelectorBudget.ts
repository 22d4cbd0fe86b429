import { chapterLimits } from "../preparation/chapterLimits.ts";
import type { ElementPairs } from "./stylesheetPluginTypes.ts";

/** `:nth-child(2n of p)` counts siblings, too. */
const siblingSearch = /~(?!=)| of\b/g;
/** WebKit counts the siblings anew for each element, except from the start. */
const placeSearch = /:nth-(?:last-child|(?:last-)?of-type)\b/gi;
/** Escapes can hide the name. */
const contentSearch = /:has\(|:[\w-]*\\/gi;
/** In names of classes such as `md:w-1/2`. */
const escapedSign = /\\[^\w\s]/g;

/** `@scope (div) to (p)`: between an element and each root that it may have. */
const scopeSearch = / to /g;

/** Measured, against the search for one sibling or ancestor after the other. */
const siblingInContentCost = 10;
const placeSearchCost = 0.3;
const contentSearchCost = 500;
const scopeSearchCost = 100;

/** How far a browser may search one chapter for what the selectors of a book ask for. */
export class SelectorBudget {
	readonly #pairs: ElementPairs;
	#room: number = chapterLimits.comparedElements;
	/** How many there were for each kind of element. */
	readonly #selectors = new Map<string, number>();

	constructor(pairs: ElementPairs) {
		this.#pairs = pairs;
	}

	/** What is refused costs nothing. */
	admits(text: string): boolean {
		const selectors = text.replace(escapedSign, "_");
		const cost = estimateCost(selectors, this.#pairs);
		if (cost > this.#room || !this.#countKinds(selectors)) {
			return false;
		}
		this.#room -= cost;
		return true;
	}

	/** Browsers look at an element only for the selectors that name it, or one of its classes. */
	#countKinds(selectors: string): boolean {
		const kinds = findKinds(selectors);
		// Lists in brackets count as well.
		const share = selectors.split(",").length / kinds.length;
		for (const kind of kinds) {
			this.#selectors.set(kind, (this.#selectors.get(kind) ?? 0) + share);
		}
		return kinds.every((kind) => (this.#selectors.get(kind) ?? 0) <= chapterLimits.selectorsForOneKind);
	}
}

/** The selectors of a list without attributes and pseudo-classes. */
function findKinds(selectors: string): string[] {
	let plain = selectors.replace(/"[^"]*"|'[^']*'/g, "");
	for (let depth = 0; depth < 3 && /[([]/.test(plain); depth++) {
		plain = plain.replace(/\([^()]*\)|\[[^[\]]*\]/g, "");
	}
	return plain.split(",").map((selector) => selector.replace(/:+[\w-]+/g, "").trim());
}

function estimateCost(selectors: string, { siblings, ancestors }: ElementPairs): number {
	const blanks = selectors.replace(/\s+/g, " ").replace(/ ?([>+~,{}:;]) ?/g, "$1");
	const contentSearches = count(blanks, contentSearch);
	return (
		count(blanks, siblingSearch) * siblings * (1 + contentSearches * siblingInContentCost) +
		count(blanks, placeSearch) * placeSearchCost * siblings +
		contentSearches * contentSearchCost * ancestors +
		count(blanks, scopeSearch) * scopeSearchCost * ancestors +
		count(blanks, / /g) * ancestors
	);
}

function count(text: string, searched: RegExp): number {
	return text.match(searched)?.length ?? 0;
}
