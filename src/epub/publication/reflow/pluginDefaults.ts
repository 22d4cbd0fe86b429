/*
 * Holds the prices and limits that the page-breaking plugins work with, as plain data. One table
 * is the default set of options, the other a set of element rules that stands beside it. A
 * positive penalty makes a page end dearer and a negative one makes it cheaper, and the numbers
 * are weighed against each other, so a change to one shifts its balance with the rest. Whitespace
 * shows the scale: a page that is 0.6 empty lies halfway between the stops 0.2 and 1 and costs 100
 * + 0.5 * 900 = 550.
 */
import type { ElementPenaltyRule, PenaltyRules, ReflowPluginOptions } from "./pluginOptions.ts";

/**
 * Used in three places: the price of a split heading, the price of 800 for a heading that ends a
 * page, and the override of -800 for figures in the fixed rules. The last two cancel each other
 * for a heading within a figure, so they have to change together.
 */
const headings = "h1, h2, h3, h4, h5, h6";
/**
 * Compared as whole strings with the computed style, for breaks inside, after and before an
 * element. Other values, such as "avoid-column", do not count.
 */
const avoided = ["avoid", "avoid-page"];

/**
 * What a page end costs. 1000 is as bad as a page that stays empty, 100 as one that stays empty by a fifth.
 */
export const defaultReflowPluginOptions: ReflowPluginOptions = {
	customForcedPageBreak: null,
	fragmentableElements: {
		allowByDefault: true,
		blacklistSelectors: ["tr", "video", "audio", "picture", "math"],
		blacklistStyles: [
			{ property: "position", values: ["absolute", "fixed"] },
			{ property: "display", values: ["table-row"] },
		],
		whitelistSelectors: [],
	},
	verticalWhitespacePenalizer: {
		stops: [
			{ whitespaceRatio: 0.2, penalty: 100 },
			{ whitespaceRatio: 1, penalty: 1000 },
		],
	},
	unforcedTextBreak: {
		textFragmentationPenalty: 0,
		orphans: { minLines: 2, minLinesFromCss: false, penalty: 400 },
		widows: { minLines: 3, minLinesFromCss: false, penalty: 400 },
		loneWidowNotFragmented: { minLines: 3, minLinesFromCss: false, penalty: 500 },
	},
	orphanTextPattern: { rules: [{ pattern: ":\\s*$", flags: "", penalty: 60 }] },
	listBreak: { orphans: { minItems: 2, penalty: 200 }, widows: { minItems: 2, penalty: 100 } },
	floatingOrphanPenalizer: { penalty: 500 },
	mediaShrink: { activationThreshold: 0.15, maxShrinkFactor: 0.7, penaltyAtMaxShrinkage: 10 },
	cssForcedPageBreak: true,
	customElementPenalizer: {
		fragmentation: [
			{ selector: headings, penalty: 1000 },
			{ selector: "figure", penalty: 1000 },
			{
				selector: "li",
				penalty: 300,
				overrides: [{ context: "descendant", selector: "ol, ul", penalty: 100 }],
			},
			{ selector: "blockquote", penalty: 700 },
			{ selector: "aside", penalty: 400 },
			{ selector: "a[href]", penalty: 500 },
			{ selector: "dt", penalty: 700 },
			{ selector: "dl", penalty: 100, overrides: [{ context: "descendant", selector: "dl", penalty: 50 }] },
			{
				selector: "dd",
				penalty: 300,
				overrides: [{ context: "descendant", selector: "dd, dl", penalty: 100 }],
			},
		],
		orphans: [
			{ selector: headings, penalty: 800 },
			{ selector: "[epub:type=bridgehead]", penalty: 800 },
			{ selector: "dt", penalty: 800 },
			{ selector: ".admonition-title", penalty: 800 },
		],
		widows: [{ selector: "h1, h2", penalty: -80, skipIfFragmented: true }],
	},
	customCssValuePenalizer: {
		fragmentation: [
			{
				properties: ["borderBottomWidth", "borderTopWidth"],
				penalty: 400,
				numericValueCondition: { comparator: "GREATER_THAN", value: 0 },
			},
			{ properties: ["pageBreakInside", "breakInside"], penalty: 400, values: avoided },
			{ properties: ["whiteSpace"], penalty: 400, values: ["pre-wrap", "pre", "pre-line"] },
		],
		orphans: [{ properties: ["pageBreakAfter", "breakAfter"], penalty: 400, values: avoided }],
		widows: [{ properties: ["pageBreakBefore", "breakBefore"], penalty: 400, values: avoided }],
	},
};

/** Hold in all books, whatever the options say. */
export const fixedElementRules: PenaltyRules<ElementPenaltyRule> = {
	fragmentation: [],
	orphans: [
		// There it is the caption, and belongs to nothing that follows.
		{
			selector: "figure",
			penalty: 0,
			overrides: [{ context: "descendant", selector: headings, penalty: -800 }],
			skipIfFragmented: true,
		},
		// The number of a printed page names what follows.
		{ selector: "[epub:type=pagebreak], [role=doc-pagebreak]", penalty: 400 },
	],
	widows: [],
};
