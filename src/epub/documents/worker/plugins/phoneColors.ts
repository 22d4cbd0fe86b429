import { answerColorQuestions, isForDarkPhones } from "../../css/phoneColors.ts";
import type { CssRule } from "../cssRules.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";

/**
 * Shows the book as on a light phone, whatever the phone is set to. Of its dark styles a dark page needs only those that
 * turn black titles and drawings light.
 */
export const phoneColors: StylesheetPlugin<"phoneColors"> = (styles, { isPageDark }) => {
	styles.forEachRule((rule) => {
		if (rule.kind === "group" && isForDarkPhones(rule.prelude)) {
			// Palettes read all rules, and would take the page for a dark one.
			rule.rules = isPageDark ? keepPictureFilters(rule.rules) : [];
			rule.prelude = answerColorQuestions(rule.prelude, "dark");
		} else if (rule.kind === "group" || rule.kind === "statement") {
			rule.prelude = answerColorQuestions(rule.prelude);
		}
	});
	// Holds against a `meta` element of that name, too.
	styles.addBefore(":where(:root) {color-scheme: light}");
	styles.forEachBlock(({ declarations }) => {
		for (const declaration of declarations) {
			if (declaration.name === "color-scheme" && /\blight\b/i.test(declaration.value)) {
				declaration.value = "light";
			}
		}
	});
};

/** Palettes have turned everything else already. */
function keepPictureFilters(rules: readonly CssRule[]): CssRule[] {
	return rules.flatMap((rule): CssRule[] => {
		if (rule.kind !== "style") {
			return "rules" in rule ? [{ ...rule, rules: keepPictureFilters(rule.rules) }] : [];
		}
		const declarations = rule.declarations.filter(({ name }) => /^(?:-webkit-)?filter$/.test(name));
		return [{ ...rule, selector: `:is(${rule.selector}):where(img, image)`, declarations }];
	});
}
