import { parseValue } from "../cssValues.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";
import { findNamespaces } from "../selectors.ts";

/** A document read as HTML has no prefixes: `epub:type` is one name there. */
export const namespaceRemover: StylesheetPlugin<"namespaceRemover"> = (styles) => {
	for (const stylesheet of styles.getAllStylesheets()) {
		stylesheet.rules = stylesheet.rules.filter(
			(rule) => rule.kind !== "statement" || rule.name !== "namespace",
		);
	}
	styles.forEachRule((rule) => {
		if (rule.kind === "style" && rule.selector.includes("|")) {
			rule.selector = removeNamespaces(rule.selector);
		}
	});
};

function removeNamespaces(selector: string): string {
	return findNamespaces(parseValue(selector)).reduceRight(
		(result, { start, end, isAttribute }) =>
			isAttribute
				? `${result.slice(0, end)}\\:${result.slice(end + 1)}`
				: result.slice(0, start) + result.slice(end + 1),
		selector,
	);
}
