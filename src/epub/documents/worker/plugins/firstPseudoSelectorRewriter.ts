import type { CssComponentValue } from "../../css/componentValues.ts";
import { parseValue } from "../cssValues.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";
import { findPseudos } from "../selectors.ts";

const continued = "[data-lumestra-fragmented-at-start]";

/**
 * Each page is a document of its own, on which other elements come first than in the chapter. An element that
 * goes on from the page before, or whose parent does, is the first of nothing.
 */
export const firstPseudoSelectorRewriter: StylesheetPlugin<"firstPseudoSelectorRewriter"> = (styles) => {
	styles.forEachRule((rule) => {
		if (rule.kind === "style" && /:first-/i.test(rule.selector)) {
			rule.selector = rewriteSelector(rule.selector);
		}
	});
};

function rewriteSelector(selector: string): string {
	const insertions: { position: number; text: string }[] = [];
	const search = (components: readonly CssComponentValue[]) => {
		for (const { name, start, end, values } of findPseudos(components)) {
			// `:where` keeps the specificity.
			if (name === "first-child" || name === "first-of-type") {
				insertions.push({ position: end, text: `:not(:where(${continued} > *))` });
			} else if (name === "first-letter" || name === "first-line") {
				insertions.push({ position: start, text: `:not(:where(${continued}))` });
			}
			search(values);
		}
	};
	search(parseValue(selector));
	return insertions.reduceRight(
		(result, { position, text }) => result.slice(0, position) + text + result.slice(position),
		selector,
	);
}
