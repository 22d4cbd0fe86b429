/*
 * Tests the declarations of each style rule and style attribute against a list of kinds, such as
 * floats, shadows, tall boxes and turns in space, and pairs each find with the style that undoes
 * it. Rules come back with a selector to query and finished CSS, attributes as groups of indexes
 * that share a kind and an undoing style. Both passes go through `findKinds`, and each then drops
 * one kind that it has no use for. Most tests look at one declaration alone, but lengths and
 * quotes are added up by meters.
 */
import { getOrCreate } from "../../../../core/collections/getOrCreate.ts";
import { inlineSelector } from "../../dom/inlineElements.ts";
import { chapterLimits } from "../../preparation/limits/chapterLimits.ts";
import type {
	CrowdedAttributes,
	CrowdedKind,
	CrowdedRule,
	CrowdedStyles,
} from "../../stylesheets/stylesheetPluginTypes.ts";
import type { CssDeclaration } from "../cssRules.ts";
import { splitList } from "../cssValues.ts";
import type { DocumentStyles } from "../DocumentStyles.ts";
import { separate } from "../nestedRules.ts";
import { toElementSelector, toQuerySelector } from "../selectors.ts";
import { ValueMeter } from "../ValueMeter.ts";

/** That make letters look raised, or cut in. */
const fewShadows = 4;
/**
 * Must fit a whole word of the value, as the meter looks at one component at a time. The next
 * pattern finds the same words anywhere in a text.
 */
const quote = /^(?:no-)?(open|close)-quote$/i;
const quotes = /\b(no-)?(open|close)-quote\b/gi;
const turnInSpace = /3d\(|z\(|rotate[xy]\(|perspective\(/i;

/** What makes a box high. */
const heightProperty =
	/^(?:(?:min-)?(?:height|block-size)|(?:padding|margin|border)(?:-width|-(?:top|bottom|block)(?!.*radius).*)?|font-size|line-height)$/;
/** What makes a part of a formula long, and the brackets above or beside it. */
const lengthProperty =
	/^(?:(?:min-)?(?:width|height|inline-size|block-size)|(?:padding|margin|border)(?!.*radius).*|(?:letter|word)-spacing|text-indent)$/;
/** In pixels. A page is shorter. */
const longPartOfFormula = 1000;
/** All other values are short, and needn't be cut up. */
const mayBeLong = /(?:^|[^.\d])\d{3}|\d(?:e\+?\d|cm|in)|var\(|\\/i;
/** In pixels. All others are about as long as a letter is high. */
const sizesOfUnits: ReadonlyMap<string, number> = new Map([
	["px", 1],
	["pt", 1.3],
	["%", 0.16],
	["vh", 7],
	["vw", 7],
	["cm", 38],
	["in", 96],
]);
/**
 * Stands in for each unit that isn't listed: 3em counts as 48, whereas 10cm counts as 380.
 */
const usualSize = 16;

/** What one declaration tells, and the style that undoes it. */
const plainKinds: readonly [CrowdedKind, (declaration: CssDeclaration) => boolean, string][] = [
	["float", isFloat, "float: none !important; initial-letter: normal !important"],
	["animation", isAnimation, "animation: none !important"],
	["shadow", hasManyShadows, "text-shadow: none !important"],
	["direction", isTurned, "unicode-bidi: normal !important"],
	["veil", isTranslucent, "opacity: 1 !important"],
	["closed", isClosed, "display: block !important"],
	["placed", isPlaced, "position: static !important"],
	// Older browsers know only the first.
	["scroller", canBeScrolled, "overflow: visible !important; overflow: clip !important"],
	// Nobody could get at what is cut off there.
	["scrollbar", hasScrollbars, "overflow: visible !important"],
	["clipped", isClipped, "overflow: visible !important"],
	["space", opensSpace, "transform-style: flat !important"],
	["phrase", keepsPhrases, "word-break: normal !important"],
	["cell", isCell, "display: block !important"],
	["inline", joinsLine, "display: block !important"],
	["insistent", ({ name, important }) => name === "display" && important, ""],
];
/** The number before a paragraph stands in no line, row or formula but its own. */
const kindsOfElements: readonly CrowdedKind[] = ["cell", "inline", "bracket"];

/** For the page, which knows how many elements they hold for. */
export function findCrowdedRules(styles: DocumentStyles): CrowdedStyles {
	const quoteMeter = new ValueMeter(styles, (component) =>
		component.kind === "ident" && quote.test(component.value) ? 1 : 0,
	);
	// Negative lengths count as 0, so they can't make up for long ones in the same value.
	const lengths = new ValueMeter(styles, (component) =>
		"unit" in component
			? Math.max(component.value, 0) * (sizesOfUnits.get(component.unit.toLowerCase()) ?? usualSize)
			: 0,
	);
	// The two patterns come first and spare most values the measuring. `0.125em` is passed over,
	// since its three digits follow a point, but `100px` is measured.
	const isLonger = ({ name, value }: CssDeclaration, property: RegExp, longest: number) =>
		property.test(name) && mayBeLong.test(value) && lengths.measure(value) > longest;
	// These two kinds need the meter of this document, so they can't stand in the constant list.
	const kinds = [
		...plainKinds,
		[
			"tall",
			(declaration: CssDeclaration) => isLonger(declaration, heightProperty, chapterLimits.heightOfBox),
			"height: auto !important; min-height: 0 !important; padding: 0 !important; margin: 0 !important; border-width: 0 !important; font-size: 1em !important; line-height: normal !important",
		],
		[
			"bracket",
			(declaration: CssDeclaration) => isLonger(declaration, lengthProperty, longPartOfFormula),
			"width: auto !important; min-width: 0 !important; height: auto !important; min-height: 0 !important; padding: 0 !important; margin: 0 !important; border-width: 0 !important; letter-spacing: normal !important; word-spacing: normal !important; text-indent: 0 !important",
		],
	] as const;
	const findKinds = (declarations: readonly CssDeclaration[]) => {
		// A kind is found once for a block, however many of its declarations fit.
		const found: [kind: CrowdedKind, plainStyle: string][] = kinds
			.filter(([, isCrowded]) => declarations.some(isCrowded))
			.map(([kind, , plainStyle]) => [kind, plainStyle]);
		// The undoing style depends on the value here, so it is written anew for each block.
		// `-webkit-transform` and `transform` each get their own flattened value.
		const turned = declarations.filter(isTurnedInSpace);
		if (turned.length > 0) {
			found.push([
				"layer",
				turned.map(({ name, value }) => `${name}: ${flattenTransform(value)} !important`).join("; "),
			]);
		}
		const quoting = declarations.find(
			({ name, value }) => name === "content" && quoteMeter.measure(value) > 0,
		);
		if (quoting) {
			found.push(["quote", `content: ${writePlainQuotes(quoting.value)} !important`]);
		}
		return found;
	};

	const rules: CrowdedRule[] = [];
	styles.forEachRule((rule) => {
		if (rule.kind !== "style") {
			return;
		}
		for (const { selector, declarations } of separate(rule.selector, rule.declarations)) {
			// What hides the far parts of a chapter outweighs all rules of the book.
			for (const [kind, plainStyle] of findKinds(declarations).filter(([each]) => each !== "insistent")) {
				const named = kindsOfElements.includes(kind) ? toElementSelector(selector) : selector;
				// The `:is` keeps a list together: for `a, b`, a bare `math a, b` would also take
				// each `b` outside of formulas.
				const elements = kind === "bracket" && named ? `math :is(${named})` : named;
				// Phrases aren't counted, and would tear their sentences apart.
				const plainSelector = kind === "inline" ? `:is(${elements}):not(${inlineSelector})` : elements;
				// Tests `elements` and not `plainSelector`, which is a filled text for the inline
				// kind even when no element is left to select.
				if (elements) {
					rules.push({
						kind,
						query: toQuerySelector(elements),
						plainCss: `${plainSelector} { ${plainStyle} }`,
					});
				}
			}
		}
	});
	const attributes = new Map<string, CrowdedAttributes>();
	for (const [index, { declarations }] of styles.attributes.entries()) {
		// The lengths of formulas are counted where they stand.
		for (const [kind, plainStyle] of findKinds(declarations).filter(([each]) => each !== "bracket")) {
			// The style is part of the key because layers and quotes have different ones. `float:
			// left` and `float: right` are undone alike and share one entry, with the indexes of
			// both in ascending order.
			getOrCreate(attributes, kind + plainStyle, () => ({ kind, plainStyle, indexes: [] })).indexes.push(
				index,
			);
		}
	}
	return { rules, attributes: [...attributes.values()] };
}

function isFloat({ name, value }: CssDeclaration): boolean {
	return /^(?:float|(?:-webkit-)?initial-letter)$/.test(name) && !/^\s*(?:none|normal)\b/i.test(value);
}

/**
 * What a variable holds can't be seen here, so `var(` counts as a find. Other tests below do the
 * same, and also count a backslash, as an escape can spell any keyword.
 */
function isCell({ name, value }: CssDeclaration): boolean {
	return name === "display" && /table-cell|var\(/i.test(value);
}

/** Many books stop all animations for readers who want none. */
function isAnimation({ name, value }: CssDeclaration): boolean {
	return /^(?:-webkit-)?animation(?:-name)?$/.test(name) && !/^\s*none\s*$/i.test(value);
}

/**
 * Four shadows pass, the fifth makes the find.
 */
function hasManyShadows({ name, value }: CssDeclaration): boolean {
	return name === "text-shadow" && splitList(value).length > fewShadows;
}

function joinsLine({ name, value }: CssDeclaration): boolean {
	return name === "display" && /inline|contents|var\(|\\/i.test(value);
}

/**
 * A plain 0 is left out too: the undoing `opacity: 1` would show what the book hides.
 */
function isTranslucent({ name, value }: CssDeclaration): boolean {
	return name === "opacity" && !/^\s*(?:0|1|1\.0*|100%)\s*$/.test(value);
}

function isTurnedInSpace({ name, value }: CssDeclaration): boolean {
	return /^(?:-webkit-)?transform$/.test(name) && turnInSpace.test(value);
}

/**
 * Takes whole words only. `flex` fits, but `inline-flex` is left to `joinsLine` and `table-cell`
 * to `isCell`.
 */
function isClosed({ name, value }: CssDeclaration): boolean {
	return name === "display" && /(?:^|\s)(?:flex|flow-root|grid|table)(?![-\w])|var\(|\\/i.test(value);
}

function isPlaced({ name, value }: CssDeclaration): boolean {
	return name === "position" && /absolute|fixed|var\(|\\/i.test(value);
}

/**
 * `hidden` belongs here because scripts can still scroll such a box. `clip` doesn't, as it forbids
 * all scrolling.
 */
function canBeScrolled({ name, value }: CssDeclaration): boolean {
	return (
		/^overflow(?:-[xy]|-block|-inline)?$/.test(name) && /hidden|scroll|auto|overlay|var\(|\\/i.test(value)
	);
}

/**
 * The widest of three nested tests: `auto` passes all of them, `hidden` this one and
 * `canBeScrolled`, and `clip` this one alone.
 */
function isClipped(declaration: CssDeclaration): boolean {
	return (
		canBeScrolled(declaration) || (/^overflow/.test(declaration.name) && /clip/i.test(declaration.value))
	);
}

/**
 * Only a lone `hidden` is without scrollbars; `hidden auto` still has one.
 */
function hasScrollbars(declaration: CssDeclaration): boolean {
	return canBeScrolled(declaration) && !/^\s*hidden\s*$/i.test(declaration.value);
}

function opensSpace({ name, value }: CssDeclaration): boolean {
	return /^(?:-webkit-)?transform-style$/.test(name) && !/^\s*flat\s*$/i.test(value);
}

function keepsPhrases({ name, value }: CssDeclaration): boolean {
	return name === "word-break" && /phrase|var\(/i.test(value);
}

function isTurned({ name }: CssDeclaration): boolean {
	return name === "unicode-bidi";
}

/** Leaves an element at its place in the plane: words of fixed pages can be moved there, each by itself. */
function flattenTransform(value: string): string {
	// First cuts the depth off moves and scales, then renames turns within the plane, and last
	// drops what works in depth alone. `perspective(500px) translate3d(10px, 20px, 5px)
	// rotateZ(90deg)` becomes `translate(10px, 20px) rotate(90deg)`.
	const flat = value
		.replace(/(translate|scale)3d\(([^,()]*,[^,()]*),[^()]*\)/gi, "$1($2)")
		.replace(/rotatez\(/gi, "rotate(")
		.replace(/(?:(?:translate|scale)z|rotate(?:[xy]|3d)|perspective)\([^()]*\)/gi, "");
	// Nothing is left of `translateZ(0)`, and `matrix3d(` or nested brackets get through the steps
	// above unchanged. Both cases end as `none`.
	return /\S/.test(flat) && !turnInSpace.test(flat) ? flat.trim() : "none";
}

function writePlainQuotes(value: string): string {
	// Fixed marks open and close no level of quotes: `open-quote "A"` becomes a plain curly mark
	// before the A. The silent `no-` words turn into empty texts, so that the value stays valid.
	const plain = value.replace(quotes, (_, isSilent: string | undefined, side: string) =>
		isSilent ? '""' : /open/i.test(side) ? '"\u201c"' : '"\u201d"',
	);
	// Unchanged means that the text itself spells out no quote word, although the meter counted
	// one. There is nothing to replace then, so the whole content goes.
	return plain === value ? "normal" : plain;
}
