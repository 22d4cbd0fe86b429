import type { CssDeclaration, CssDeclarationBlock } from "../cssRules.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";
import { toQuerySelector } from "../selectors.ts";

/** Finds what counts or opens quotes: each page has to know how far those before it came. */
export const counterDetector: StylesheetPlugin<"counterDetector"> = (styles) => {
	const selectors = new Set<string>();
	styles.forEachRule((rule) => {
		if (rule.kind === "style" && doesCount(rule)) {
			selectors.add(toQuerySelector(rule.selector));
		}
	});
	if (selectors.size > 0 || styles.attributes.some(doesCount)) {
		// Elements that are cut get such styles too.
		selectors.add('[style*="counter-"]');
	}
	return { countingSelectors: [...selectors] };
};

function doesCount({ declarations }: CssDeclarationBlock): boolean {
	return declarations.some(isCounting);
}

function isCounting({ name, value }: CssDeclaration): boolean {
	return /^counter-(?:reset|increment|set)$/.test(name) || (name === "content" && /-quote\b/i.test(value));
}
