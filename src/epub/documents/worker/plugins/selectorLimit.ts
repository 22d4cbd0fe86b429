import { chapterLimits } from "../../preparation/chapterLimits.ts";
import type { ElementPairs } from "../../stylesheets/stylesheetPluginTypes.ts";
import type { CssDeclaration } from "../cssRules.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";

const siblingSearch = /~(?!=)/g;
/** Escapes can hide the name. */
const contentSearch = /:has\(|:[\w-]*\\/gi;

/** Measured, against the search for one sibling after the other. */
const contentSearchCost = 10;

/** Drops rules with which a browser would search a chapter for minutes. */
export const selectorLimit: StylesheetPlugin<"selectorLimit"> = (styles, pairs) => {
	let room: number = chapterLimits.comparedElements;
	const fits = (selectors: string) => {
		const cost = estimateCost(selectors, pairs);
		if (cost > room) {
			return false;
		}
		room -= cost;
		return true;
	};
	styles.forEachRule((rule) => {
		if (rule.kind === "unknown") {
			rule.text = fits(rule.text) ? rule.text : "";
		} else if (rule.kind === "style") {
			rule.declarations = fits(rule.selector)
				? rule.declarations.filter(
						(declaration) =>
							!isRule(declaration) ||
							(depthOf(declaration.value) <= chapterLimits.depthOfRules && fits(declaration.value)),
					)
				: [];
		}
	});
};

function estimateCost(selectors: string, { siblings, ancestors }: ElementPairs): number {
	const blanks = selectors.replace(/\s+/g, " ").replace(/ ?([>+~,{}:;]) ?/g, "$1");
	return (
		count(blanks, siblingSearch) * siblings +
		count(blanks, contentSearch) * contentSearchCost * siblings +
		count(blanks, / /g) * ancestors
	);
}

function count(text: string, searched: RegExp): number {
	return text.match(searched)?.length ?? 0;
}

/** Inside another rule. */
function isRule({ name, value }: CssDeclaration): boolean {
	return name === "" && value.includes("{");
}

function depthOf(rule: string): number {
	let depth = 0;
	let deepest = 0;
	for (const [brace] of rule.matchAll(/[{}]/g)) {
		depth += brace === "{" ? 1 : -1;
		deepest = Math.max(deepest, depth);
	}
	return deepest;
}
