import { getOrCreate } from "../../../core/collections/getOrCreate.ts";
import type { CssDeclaration } from "./cssRules.ts";
import type { DocumentStyles } from "./DocumentStyles.ts";
import { flatten, isNested } from "./nestedRules.ts";
import { toQuerySelector } from "./selectors.ts";

interface CostlyStyle {
	readonly name: RegExp;
	readonly value: RegExp;
	/** Finds the elements that have it in their style attributes. */
	readonly attribute: string;
	/** What those too deep get instead. */
	readonly plain: string;
}

/** Browsers go through what these hold several times, on each level anew, so that thirty levels take hours. */
const costlyStyles: readonly CostlyStyle[] = [
	{
		name: /^(?:-\w+-)?(?:columns|column-(?:count|width))$/,
		value: /^/,
		attribute: '[style*="column"]',
		plain: "columns: auto !important",
	},
	{
		name: /^-webkit-box-reflect$/,
		value: /^/,
		attribute: '[style*="reflect"]',
		plain: "-webkit-box-reflect: none !important",
	},
	{
		name: /^aspect-ratio$/,
		value: /^/,
		attribute: '[style*="aspect-ratio"]',
		plain: "aspect-ratio: auto !important",
	},
	{
		name: /^position$/,
		value: /sticky|var\(|\\/i,
		attribute: '[style*="sticky" i],[style*="var("]',
		plain: "position: static !important",
	},
];

/** Lets costly styles stand inside others of their kind once, but no deeper. Rules inside other rules set none. */
export function limitNesting(styles: DocumentStyles): void {
	const selectors = new Map<CostlyStyle, Set<string>>();
	styles.forEachRule((rule) => {
		if (rule.kind === "unknown" && findCostly({ name: "", value: rule.text, important: false }).length > 0) {
			rule.text = "";
		}
	});
	styles.forEachBlock((block) => {
		block.declarations = block.declarations.filter((declaration) => {
			const found = findCostly(declaration);
			for (const style of found) {
				const selector = "selector" in block ? toQuerySelector(String(block.selector)) : style.attribute;
				getOrCreate(selectors, style, () => new Set()).add(selector);
				// It would count for more than the limit.
				declaration.important = false;
			}
			return !(found.length > 0 && isNested(declaration));
		});
	});
	for (const [{ plain }, found] of selectors) {
		const elements = `:is(${[...found].join()})`;
		styles.addAfter(`${elements} ${elements} ${elements} { ${plain} }`);
	}
}

function findCostly(declaration: CssDeclaration): CostlyStyle[] {
	const declarations = flatten([declaration]);
	return costlyStyles.filter((style) =>
		declarations.some(({ name, value }) => style.name.test(name) && style.value.test(value)),
	);
}
