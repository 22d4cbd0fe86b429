import { chapterLimits } from "../preparation/limits/chapterLimits.ts";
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

/** Browsers compare it with what an attribute holds from each of its letters on. */
const longSearch = /\*=\s*(?:"[^"]{200}|'[^']{200}|[^"'\]]{200})/;
/** Measured, against one declaration. Each selector in brackets costs as much as the one around it. */
const costOfSelector = 5;
/** Browsers make buttons for each element that can be scrolled, and look for highlights in all. Only web pages have any. */
const webPart = /::(?:highlight|scroll-|[\w-]*\\)/i;
const costOfWebPart = 10_000;
const anyKind = "*";
const singleElement = /^(?:html|body)(?![-\w])/i;

/** How far a browser may search one chapter for what the selectors of a book ask for, and how much it may apply. */
export class SelectorBudget {
	readonly #pairs: ElementPairs;
	#room: number = chapterLimits.comparedElements;
	/** What was applied to each kind of element. */
	readonly #applied = new Map<string, number>();

	constructor(pairs: ElementPairs) {
		this.#pairs = pairs;
	}

	/**
	 * What is refused costs nothing. `weight` is that of the declarations, and `around` the selector of the rule that this one
	 * stands in.
	 */
	admits(text: string, weight = 0, around = ""): boolean {
		const selectors = text.replace(escapedSign, "_");
		const cost =
			estimateCost(selectors, this.#pairs) +
			estimateNestedCost(around ? `${around}{${selectors}}` : selectors, this.#pairs);
		if (cost > this.#room || longSearch.test(selectors) || !this.#applies(selectors, weight, around !== "")) {
			return false;
		}
		this.#room -= cost;
		return true;
	}

	/** Browsers look at an element only for the selectors that name it, or one of its classes. */
	#applies(selectors: string, weight: number, isNested: boolean): boolean {
		const kinds = isNested ? [anyKind] : findKinds(selectors);
		const count = selectors.split(/[,(]/).length / kinds.length;
		const cost = count * costOfSelector + weight + (webPart.test(selectors) ? costOfWebPart : 0);
		const totals = new Map<string, number>();
		for (const kind of kinds) {
			const elements = singleElement.test(kind) ? 1 : this.#pairs.elements;
			totals.set(kind, (totals.get(kind) ?? this.#applied.get(kind) ?? 0) + cost * elements);
		}
		const isAdmitted = [...totals.values()].every((total) => total <= chapterLimits.appliedDeclarations);
		for (const [kind, total] of isAdmitted ? totals : []) {
			this.#applied.set(kind, total);
		}
		return isAdmitted;
	}
}

/** What browsers file each selector of a list under: an id, class or name at its end. */
function findKinds(selectors: string): string[] {
	let plain = selectors.replace(/"[^"]*"|'[^']*'/g, "");
	for (let depth = 0; depth < 3 && /[([]/.test(plain); depth++) {
		plain = plain.replace(/\([^()]*\)|\[[^[\]]*\]/g, "");
	}
	return plain.split(",").map((selector) => {
		const parts = selector
			.replace(/:root\b/gi, "html")
			.trim()
			.split(/[\s>+~]/);
		const last = parts.pop() ?? "";
		const [name = ""] = last.split(":", 1);
		const [, pseudoElement = ""] = /:(before|after)$/i.exec(last) ?? [];
		const [kind = name || anyKind] =
			singleElement.exec(name) ?? /#[^#.]+/.exec(name) ?? /\.[^#.]+/.exec(name) ?? [];
		return kind + pseudoElement;
	});
}

function estimateCost(selectors: string, { siblings, ancestors }: ElementPairs): number {
	const blanks = normalizeBlanks(selectors);
	const contentSearches = count(blanks, contentSearch);
	return (
		count(blanks, siblingSearch) * siblings * (1 + contentSearches * siblingInContentCost) +
		count(blanks, placeSearch) * placeSearchCost * siblings +
		contentSearches * contentSearchCost * ancestors +
		count(blanks, scopeSearch) * scopeSearchCost * ancestors +
		count(blanks, / /g) * ancestors
	);
}

/** What stands in brackets is searched anew from each element that the selector around them comes to. */
function estimateNestedCost(selectors: string, { siblings, ancestors, depth }: ElementPairs): number {
	let cost = 0;
	let searches = 1;
	for (const level of splitByDepth(normalizeBlanks(selectors))) {
		const blanks = count(level, / /g);
		const tildes = count(level, siblingSearch);
		cost += (searches - 1) * (blanks * ancestors + tildes * siblings);
		searches *= (blanks > 0 ? depth : 1) * (tildes > 0 ? Math.sqrt(siblings * 2) : 1);
	}
	return cost;
}

/** All that stands in equally many brackets is one text. */
function splitByDepth(selectors: string): string[] {
	const levels = [""];
	let depth = 0;
	for (const part of selectors.replace(/"[^"]*"|'[^']*'/g, "").split(/(?=[(){}])/)) {
		depth = Math.max(depth + (/^[({]/.test(part) ? 1 : /^[)}]/.test(part) ? -1 : 0), 0);
		levels[depth] = (levels[depth] ?? "") + part;
	}
	return levels;
}

function normalizeBlanks(selectors: string): string {
	return selectors.replace(/\s+/g, " ").replace(/ ?([>+~,{}:;]) ?/g, "$1");
}

function count(text: string, searched: RegExp): number {
	return text.match(searched)?.length ?? 0;
}
