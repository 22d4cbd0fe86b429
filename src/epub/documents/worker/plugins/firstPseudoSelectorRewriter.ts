import type { CssComponentValue } from "../../css/componentValues.ts";
import { parseValue } from "../cssValues.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";
import { findPseudos } from "../selectors.ts";

const continued = "[data-lumestra-fragmented-at-start]";
/** `:where` keeps the specificity. The marks are on pieces of what is the first or the last child in the chapter, too. */
const noFirstChild = `:not(:where(${continued} > :not([data-lumestra-first-child])))`;
const noLastChild = ":not(:where([data-lumestra-fragmented-at-end] > :not([data-lumestra-last-child])))";

const additions = new Map([
	["first-child", noFirstChild],
	["last-child", noLastChild],
	["only-child", noFirstChild + noLastChild],
]);

/**
 * Each page is a document of its own, on which other elements come first and last than in the chapter. Where a parent goes
 * on from the page before, or on the next one, that counts for nothing.
 */
export const firstPseudoSelectorRewriter: StylesheetPlugin<"firstPseudoSelectorRewriter"> = (styles) => {
	styles.forEachRule((rule) => {
		if (rule.kind === "style" && /:(?:first|last|only)-/i.test(rule.selector)) {
			rule.selector = rewriteSelector(rule.selector);
		}
	});
};

function rewriteSelector(selector: string): string {
	let result = "";
	let copied = 0;
	const insert = (position: number, text: string) => {
		result += selector.slice(copied, position) + text;
		copied = position;
	};
	const search = (components: readonly CssComponentValue[]) => {
		for (const { name, start, end, values } of findPseudos(components)) {
			const addition = additions.get(name);
			if (addition) {
				insert(end, addition);
			} else if (name === "first-letter" || name === "first-line") {
				insert(start, `:not(:where(${continued}))`);
			}
			search(values);
		}
	};
	search(parseValue(selector));
	return result + selector.slice(copied);
}
