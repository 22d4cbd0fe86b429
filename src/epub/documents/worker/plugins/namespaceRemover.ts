import { parseValue } from "../cssValues.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";
import { findNamespaces } from "../selectors.ts";

/** A document read as HTML has no prefixes: `epub:type` is one name there. */
export const namespaceRemover: StylesheetPlugin<"namespaceRemover"> = (styles) => {
	for (const stylesheet of styles.getAllStylesheets()) {
		// A default namespace that stayed would still tie type selectors to it.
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
	let result = "";
	let copied = 0;
	for (const { start, end, isAttribute } of findNamespaces(parseValue(selector))) {
		// `[epub|type="x"]` becomes `[epub\:type="x"]`, as the prefix belongs to the attribute's
		// name, while `svg|a` loses its prefix and becomes `a`.
		result += isAttribute ? `${selector.slice(copied, end)}\\:` : selector.slice(copied, start);
		copied = end + 1;
	}
	return result + selector.slice(copied);
}
