import { getOrCreate } from "../../../core/collections/getOrCreate.ts";
import type { CssDeclaration } from "./cssRules.ts";
import { splitList } from "./cssValues.ts";
import type { DocumentStyles } from "./DocumentStyles.ts";
import { flatten, isNested, separate } from "./nestedRules.ts";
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
		// WebKit lays out what they hold twice, where anything in it has a share of their width.
		name: /^display$/,
		value: /grid|var\(|\\/i,
		attribute: '[style*="grid" i],[style*="var("]',
		plain: "display: block !important",
		levels: 8,
	},
	{
		// The same for any block.
		name: /^padding/,
		value: /[1-9]\d*%|var\(|\\/,
		attribute: '[style*="padding"][style*="%"],[style*="var("]',
		plain: "padding: 0 !important",
		levels: 8,
	},
	{
		// Around blocks in phrases. Many books have none at all.
		name: /^outline(?:-style)?$/,
		value: /^(?!(?:[\s0]|px|none|medium|invert)+$)/i,
		attribute: '[style*="outline"]',
		plain: "outline: none !important",
		levels: 8,
	},
	{
		name: /^text-box(?:-trim)?$/,
		value: /^/,
		attribute: '[style*="text-box"]',
		plain: "text-box-trim: none !important",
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

/** WebKit takes five times as long for each grid whose lines run against those of the one around it. */
const turnedGrids: CostlyStyle = {
	name: /^display$/,
	value: /grid|var\(|\\/i,
	attribute: '[style*="grid" i],[style*="var("]',
	plain: "writing-mode: inherit !important",
	levels: 3,
};

/** Holds no elements. Alone it would stand for all that there are. */
const textBeside = /:(?:before|after)$/i;

/** Lets costly styles stand inside others of their kind a few times, but no deeper. Rules inside other rules set no rare ones. */
export function limitNesting(styles: DocumentStyles): void {
	const selectors = new Map<CostlyStyle, Set<string>>();
	const searched = turnGrids(styles) ? [...costlyStyles, turnedGrids] : costlyStyles;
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
			const found = findCostly(declaration, searched);
			if (isNested(declaration) && found.some(isRare)) {
				return false;
			}
			for (const style of found) {
				const known = getOrCreate(selectors, style, () => new Set());
				for (const selector of "selector" in block
					? findSelectors(String(block.selector), declaration, style)
					: [style.attribute]) {
					known.add(selector);
				}
				// It would count for more than the limit, but for rules that the many selectors of that one outweigh.
				declaration.important &&= !isRare(style) && !isInLayer && "selector" in block;
			}
			return true;
		});
	});
	for (const [{ plain, levels = 2 }, found] of selectors) {
		if (found.size > 0) {
			const elements = `:is(${[...found].join()})`;
			styles.addAfter(`${`${elements} `.repeat(levels + 1)}{ ${plain} }`);
		}
	}
}

/** Of the rule, or of those inside it. */
function findSelectors(selector: string, declaration: CssDeclaration, style: CostlyStyle): string[] {
	return separate(selector, [declaration])
		.filter(({ declarations }) => declarations.some((each) => sets(each, style)))
		.flatMap((rule) => splitList(rule.selector))
		.filter((each) => !textBeside.test(each))
		.map(toQuerySelector);
}

/** Where there are grids, nobody can insist on a direction: it would count for more than the limit. */
function turnGrids(styles: DocumentStyles): boolean {
	const directions: CssDeclaration[] = [];
	let hasGrids = false;
	styles.forEachBlock(({ declarations }) => {
		hasGrids ||= flatten(declarations).some((declaration) => sets(declaration, turnedGrids));
		directions.push(...declarations.filter(({ name, value }) => /writing-mode/.test(name || value)));
	});
	for (const direction of hasGrids ? directions : []) {
		direction.important = false;
	}
	return hasGrids && directions.length > 0;
}

/** Heights in percent aren't. */
function isRare({ levels }: CostlyStyle): boolean {
	return levels === undefined;
}

function findCostly(declaration: CssDeclaration, searched = costlyStyles): CostlyStyle[] {
	const declarations = flatten([declaration]);
	return searched.filter((style) => declarations.some((each) => sets(each, style)));
}

function sets({ name, value }: CssDeclaration, style: CostlyStyle): boolean {
	return style.name.test(name) && style.value.test(value);
}
