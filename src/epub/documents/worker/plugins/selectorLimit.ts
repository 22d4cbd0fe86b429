/*
 * Goes through all rules once and empties those that no longer fit the chapter's limits, so that
 * what comes first is served first. Each style rule is weighed by its declarations and offered to
 * a shared budget together with its selector; nested rules, conditions and layers have counters of
 * their own besides. Style attributes follow at the end with a separate allowance, as no selector
 * has to be searched for them.
 */
import { chapterLimits } from "../../preparation/limits/chapterLimits.ts";
import { SelectorBudget } from "../../stylesheets/SelectorBudget.ts";
import type { ElementPairs } from "../../stylesheets/stylesheetPluginTypes.ts";
import { type CssDeclaration, isCondition } from "../cssRules.ts";
import type { DocumentStyles } from "../DocumentStyles.ts";
import { flatten, isNested, measureNested } from "../nestedRules.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";
import { VariableMeter } from "../ValueMeter.ts";

/** Measured, against the search for one declaration that another one overrules. */
const costOfDeclaration = 2;
/** That holds for an element, whatever it declares. */
const costOfRule = 15;
const costOfVariable = 10;
/** Stands for hundreds of properties. */
const costOfAll = 1000;
const costOfLetter = 3;
/** Asked anew for each of them. */
const costOfContainer = 15;
const costOfUnread = 0.2;
/** Hardly any cost more than others. */
const usualLength = 100;
/** Read once, but copied with the variables that hold them. */
const quoted = /url\([^"'()]*\)|"[^"]*"|'[^']*'/g;
const costOfQuotedLetter = 0.05;

/** Drops rules with which a browser would search a chapter for minutes, or apply them to it for as long. */
export const selectorLimit: StylesheetPlugin<"selectorLimit"> = (styles, pairs) => {
	limitSelectors(styles, pairs);
};

export function limitSelectors(styles: DocumentStyles, pairs: ElementPairs): void {
	const budget = new SelectorBudget(pairs);
	const lengths = new VariableMeter(styles, measureLength, true);
	// With short values, `margin: 0; --a: 1em` weighs 15 + 2 + 10 = 27, and `all: unset` 15 + 1000
	// = 1015. A block without declarations weighs nothing.
	const weigh = (declarations: readonly CssDeclaration[]) =>
		flatten(declarations).reduce(
			(sum, { name, value }) =>
				sum +
				(name === "all" ? costOfAll : name.startsWith("--") ? costOfVariable : costOfDeclaration) +
				Math.max(lengths.measure(value) - usualLength, 0) * costOfLetter,
			declarations.length > 0 ? costOfRule : 0,
		);
	let nestedRoom: number = chapterLimits.nestedSelectors;
	const admitsLength = (nested: string, around: string) => {
		const length = measureNested(nested, around.length);
		const isAdmitted = length <= nestedRoom;
		// What is refused takes no room, so that a shorter rule after it can still fit.
		nestedRoom -= isAdmitted ? length : 0;
		return isAdmitted;
	};
	let layers = 0;
	let conditions = 0;
	styles.forEachRule((rule) => {
		if (rule.kind === "unknown") {
			rule.text = budget.admits(rule.text, rule.text.length * costOfUnread) ? rule.text : "";
		} else if (rule.kind === "style") {
			// Nested rules stand among the declarations. They are weighed one by one, with the
			// selector around them, and go altogether if the outer rule is refused. Their depth is
			// tested first, so that one too deep uses up neither room nor budget.
			const plain = rule.declarations.filter((declaration) => !isNested(declaration));
			rule.declarations = budget.admits(rule.selector, weigh(plain))
				? rule.declarations.filter(
						(declaration) =>
							!isNested(declaration) ||
							(depthOf(declaration.value) <= chapterLimits.depthOfRules &&
								admitsLength(declaration.value, rule.selector) &&
								budget.admits(declaration.value, weigh([declaration]), rule.selector)),
					)
				: [];
		} else if (rule.kind === "group" && rule.name === "scope" && !budget.admits(rule.prelude)) {
			rule.rules = [];
		} else if (rule.kind === "group" && rule.name === "container" && !budget.admits("*", costOfContainer)) {
			rule.rules = [];
		} else if (rule.kind === "group" && isCondition(rule) && ++conditions > chapterLimits.conditions) {
			rule.rules = [];
		} else if (rule.kind === "descriptors" && rule.name === "property" && !budget.admits("*")) {
			// A registered property concerns every element, hence the `*`.
			rule.declarations = [];
		} else if ((rule.kind === "group" || rule.kind === "statement") && rule.name === "layer") {
			// Counts each name, also within a path: `a, b.c` makes three.
			layers += rule.prelude.split(/[,.]/).length;
			// Without a block this is none at all.
			rule.name = layers > chapterLimits.layers ? "media" : "layer";
			rule.prelude = layers > chapterLimits.layers ? "all" : rule.prelude;
		}
	});
	let room: number = chapterLimits.appliedDeclarations;
	for (const attribute of styles.attributes) {
		const weight = weigh(attribute.declarations);
		attribute.declarations = weight <= room ? attribute.declarations : [];
		room -= weight <= room ? weight : 0;
	}
}

/**
 * A value of 300 characters with 250 of them in quotes counts as 50 + 300 * 0.05 = 65, which is
 * below the usual length and costs nothing more.
 */
function measureLength(value: string): number {
	return value.length > usualLength
		? value.replace(quoted, "").length + value.length * costOfQuotedLetter
		: value.length;
}

/**
 * `a {b {color: red}}` is 2 deep, text without braces 0.
 */
function depthOf(rule: string): number {
	let depth = 0;
	let deepest = 0;
	for (const [brace] of rule.matchAll(/[{}]/g)) {
		depth += brace === "{" ? 1 : -1;
		deepest = Math.max(deepest, depth);
	}
	return deepest;
}
