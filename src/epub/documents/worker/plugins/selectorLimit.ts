import { chapterLimits } from "../../preparation/chapterLimits.ts";
import { SelectorBudget } from "../../stylesheets/SelectorBudget.ts";
import { isNested } from "../nestedRules.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";

/** Drops rules with which a browser would search a chapter for minutes. */
export const selectorLimit: StylesheetPlugin<"selectorLimit"> = (styles, pairs) => {
	const budget = new SelectorBudget(pairs);
	styles.forEachRule((rule) => {
		if (rule.kind === "unknown") {
			rule.text = budget.admits(rule.text) ? rule.text : "";
		} else if (rule.kind === "style") {
			rule.declarations = budget.admits(rule.selector)
				? rule.declarations.filter(
						(declaration) =>
							!isNested(declaration) ||
							(depthOf(declaration.value) <= chapterLimits.depthOfRules && budget.admits(declaration.value)),
					)
				: [];
		} else if (rule.kind === "group" && rule.name === "scope" && !budget.admits(rule.prelude)) {
			rule.rules = [];
		}
	});
};

function depthOf(rule: string): number {
	let depth = 0;
	let deepest = 0;
	for (const [brace] of rule.matchAll(/[{}]/g)) {
		depth += brace === "{" ? 1 : -1;
		deepest = Math.max(deepest, depth);
	}
	return deepest;
}
