/*
 * Collects the selectors of style rules that set a negative margin on the left or right. It only
 * reads the styles, and gives each selector once, however many rules share it.
 */
import type { CssComponentValue } from "../../css/componentValues.ts";
import type { CssDeclaration } from "../cssRules.ts";
import { parseWords } from "../cssValues.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";
import { toQuerySelector } from "../selectors.ts";

const horizontalMargin = /^margin-(?:left|right|inline(?:-start|-end)?)$/;

/** Finds what may stick out of the page's sides. */
export const negativeMarginDetector: StylesheetPlugin<"negativeMarginDetector"> = (styles) => {
	const selectors = new Set<string>();
	styles.forEachRule((rule) => {
		if (rule.kind === "style" && rule.declarations.some(hasNegativeHorizontalMargin)) {
			selectors.add(toQuerySelector(rule.selector));
		}
	});
	return { negativeHorizontalMarginSelectors: [...selectors] };
};

function hasNegativeHorizontalMargin({ name, value }: CssDeclaration): boolean {
	// Spares most values the parsing: without a minus sign none can be negative.
	if (!value.includes("-") || !name.startsWith("margin")) {
		return false;
	}
	const margins = parseWords(value);
	if (name === "margin") {
		// Missing sides are filled in as CSS does: `0 -1em` gives right and left -1em, while `-1em
		// 0` is negative only above and below.
		const [top, right = top, , left = right] = margins;
		return isNegative(left) || isNegative(right);
	}
	return horizontalMargin.test(name) && margins.some(isNegative);
}

function isNegative(margin: CssComponentValue | undefined): boolean {
	// Keywords and functions such as `calc()` never count.
	return (margin?.kind === "dimension" || margin?.kind === "percentage") && margin.value < 0;
}
