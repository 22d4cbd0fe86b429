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
	/** How many may stand in each other. Two, if they are rare. */
	readonly levels?: number;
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
		name: /^grid(?:-template(?:-columns|-rows)?)?$/,
		value: /subgrid|var\(|\\/i,
		attribute: '[style*="subgrid" i],[style*="var("]',
		plain: "grid-template: none !important",
	},
	{
		// In rows of the older kind of flexible boxes.
		name: /^-webkit-box-flex$/,
		value: /^/,
		attribute: '[style*="box-flex"]',
		plain: "-webkit-box-flex: 0 !important",
	},
	{
		// In columns of flexible boxes.
		name: /^aspect-ratio$/,
		value: /^/,
		attribute: '[style*="aspect-ratio"]',
		plain: "aspect-ratio: auto !important",
	},
	{
		// In flexible boxes. Where nothing is as high as the page they have no effect, and books make many pictures so.
		name: /^(?:min-|max-)?(?:height|block-size)$/,
		value: /%|var\(|\\/i,
		attribute: '[style*="height"][style*="%"],[style*="block-size"],[style*="var("]',
		plain: "height: auto !important; min-height: 0 !important; max-height: none !important",
		levels: 8,
	},
	{
		name: /^position$/,
		value: /sticky|var\(|\\/i,
		attribute: '[style*="sticky" i],[style*="var("]',
		plain: "position: static !important",
	},
];

/** Lets costly styles stand inside others of their kind a few times, but no deeper. Rules inside other rules set no rare ones. */
export function limitNesting(styles: DocumentStyles): void {
	const selectors = new Map<CostlyStyle, Set<string>>();
	styles.forEachRule((rule) => {
		if (
			rule.kind === "unknown" &&
			findCostly({ name: "", value: rule.text, important: false }).some(isRare)
		) {
			rule.text = "";
		}
	});
	styles.forEachBlock((block, { parents }) => {
		const isInLayer = parents.some((rule) => rule.kind === "group" && rule.name === "layer");
		block.declarations = block.declarations.filter((declaration) => {
			const found = findCostly(declaration);
			for (const style of found) {
				const own = "selector" in block ? toQuerySelector(String(block.selector)) : style.attribute;
				const selector = isNested(declaration) && !isRare(style) ? "*" : own;
				getOrCreate(selectors, style, () => new Set()).add(selector);
				// It would count for more than the limit, but for rules that the many selectors of that one outweigh.
				declaration.important &&= !isRare(style) && !isInLayer && "selector" in block;
			}
			return !(isNested(declaration) && found.some(isRare));
		});
	});
	for (const [{ plain, levels = 2 }, found] of selectors) {
		const elements = `:is(${[...found].join()})`;
		styles.addAfter(`${`${elements} `.repeat(levels + 1)}{ ${plain} }`);
	}
}

/** Heights in percent aren't. */
function isRare({ levels }: CostlyStyle): boolean {
	return levels === undefined;
}

function findCostly(declaration: CssDeclaration): CostlyStyle[] {
	const declarations = flatten([declaration]);
	return costlyStyles.filter((style) =>
		declarations.some(({ name, value }) => style.name.test(name) && style.value.test(value)),
	);
}
