import type { SimpleSelector } from "./plugins/simpleSelector.ts";

export type Selector = string | SimpleSelector;

export interface ForcedBreakRule {
	selector: Selector;
	breakMode: string;
}

export interface CustomForcedPageBreakOptions {
	breakAfterRules: ForcedBreakRule[];
	breakBeforeRules: ForcedBreakRule[];
	/** Elements that only mark a page end. */
	breakMarkersRules: ForcedBreakRule[];
}

export interface FragmentableElementsOptions {
	/** Whether elements may be split unless the blacklist says no, or only when the whitelist says yes. */
	allowByDefault: boolean;
	blacklistSelectors: Selector[];
	/** Computed styles whose elements are never split. */
	blacklistStyles?: { property: string; values: string[] }[] | null;
	whitelistSelectors: Selector[];
}

export interface VerticalWhitespaceOptions {
	/** Penalties for empty parts of the page; between two stops the penalty rises evenly. */
	stops: { whitespaceRatio: number; penalty: number }[];
}

export interface LineRule {
	minLines: number;
	/** Whether the book's own orphans and widows properties count in place of `minLines`. */
	minLinesFromCss: boolean;
	penalty: number;
}

export interface UnforcedTextBreakOptions {
	textFragmentationPenalty: number;
	orphans: LineRule;
	widows: LineRule;
	/** For a short last paragraph that gets a page of its own. */
	loneWidowNotFragmented: LineRule;
}

export interface OrphanTextPatternOptions {
	rules: { pattern: string; flags: string; penalty: number }[];
}

export interface ListBreakOptions {
	orphans: { minItems: number; penalty: number };
	widows: { minItems: number; penalty: number };
}

export interface MediaShrinkOptions {
	/** Media less high than this part of the page do not shrink. */
	activationThreshold: number;
	maxShrinkFactor: number;
	penaltyAtMaxShrinkage: number;
}

export interface ElementPenaltyRule {
	selector: Selector;
	penalty: number;
	overrides?: { context: "descendant"; selector: Selector; penalty: number }[];
	skipIfFragmented?: boolean;
}

export interface CssValuePenaltyRule {
	/** Names in camel case. */
	properties: string[];
	penalty: number;
	values?: string[];
	numericValueCondition?: { comparator: "EQUAL" | "GREATER_THAN" | "LESS_THAN"; value: number };
}

/** Rules for what the break splits, what ends the page and what starts the next one. */
export interface PenaltyRules<Rule> {
	fragmentation: Rule[];
	orphans: Rule[];
	widows: Rule[];
}

/** Options of every plugin of a publication's engine. One without rules, or with a penalty of 0, changes nothing. */
export interface ReflowPluginOptions {
	/** Null when the host demands no page ends. */
	customForcedPageBreak: CustomForcedPageBreakOptions | null;
	fragmentableElements: FragmentableElementsOptions;
	verticalWhitespacePenalizer: VerticalWhitespaceOptions;
	unforcedTextBreak: UnforcedTextBreakOptions;
	orphanTextPattern: OrphanTextPatternOptions;
	listBreak: ListBreakOptions;
	floatingOrphanPenalizer: { penalty: number };
	mediaShrink: MediaShrinkOptions;
	cssForcedPageBreak: boolean;
	customElementPenalizer: PenaltyRules<ElementPenaltyRule>;
	customCssValuePenalizer: PenaltyRules<CssValuePenaltyRule>;
}
