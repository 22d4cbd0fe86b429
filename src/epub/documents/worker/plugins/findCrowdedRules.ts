import { inlineSelector } from "../../dom/inlineElements.ts";
import { chapterLimits } from "../../preparation/limits/chapterLimits.ts";
import type { CrowdedKind, CrowdedRule } from "../../stylesheets/stylesheetPluginTypes.ts";
import type { CssDeclaration } from "../cssRules.ts";
import { splitList } from "../cssValues.ts";
import type { DocumentStyles } from "../DocumentStyles.ts";
import { separate } from "../nestedRules.ts";
import { toElementSelector, toQuerySelector } from "../selectors.ts";
import { ValueMeter } from "../ValueMeter.ts";

/** That make letters look raised, or cut in. */
const fewShadows = 4;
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
const mayBeHigh = /(?:^|[^.\d])\d{3}|\d(?:e\+?\d|cm|in)|var\(|\\/i;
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
	["space", opensSpace, "transform-style: flat !important"],
	["phrase", keepsPhrases, "word-break: normal !important"],
];

/** For the page, which knows how many elements they hold for. */
export function findCrowdedRules(styles: DocumentStyles): CrowdedRule[] {
	const quoteMeter = new ValueMeter(styles, (component) =>
		component.kind === "ident" && quote.test(component.value) ? 1 : 0,
	);
	const kinds = [
		...plainKinds,
		[
			"tall",
			createHeightTest(styles),
			"height: auto !important; min-height: 0 !important; padding: 0 !important; margin: 0 !important; border-width: 0 !important; font-size: 1em !important; line-height: normal !important",
		],
	] as const;
	const isLong = createLengthTest(styles, lengthProperty, longPartOfFormula);
	const rules: CrowdedRule[] = [];
	const addRules = (ruleSelector: string, declarations: readonly CssDeclaration[]) => {
		const add = (kind: CrowdedKind, plainStyle: string, selector = ruleSelector, plainSelector = selector) =>
			rules.push({
				kind,
				query: toQuerySelector(selector),
				plainCss: `${plainSelector} { ${plainStyle} }`,
			});
		for (const [kind, isCrowded, plainStyle] of kinds) {
			if (declarations.some(isCrowded)) {
				add(kind, plainStyle);
			}
		}
		const turned = declarations.filter(isTurnedInSpace);
		if (turned.length > 0) {
			add(
				"layer",
				turned.map(({ name, value }) => `${name}: ${flattenTransform(value)} !important`).join("; "),
			);
		}
		const isForCells = declarations.some(isCell);
		const isForLines = declarations.some(joinsLine);
		const isForBrackets = declarations.some(isLong);
		// The number before a paragraph stands in no line or row but its own.
		const elements = isForCells || isForLines || isForBrackets ? toElementSelector(ruleSelector) : "";
		if (isForCells && elements) {
			add("cell", "display: block !important", elements);
		}
		if (isForLines && elements) {
			// Phrases aren't counted, and would tear their sentences apart.
			add("inline", "display: block !important", elements, `:is(${elements}):not(${inlineSelector})`);
		}
		if (isForBrackets && elements) {
			add(
				"bracket",
				"width: auto !important; min-width: 0 !important; height: auto !important; min-height: 0 !important; padding: 0 !important; margin: 0 !important; border-width: 0 !important; letter-spacing: normal !important; word-spacing: normal !important; text-indent: 0 !important",
				`math :is(${elements})`,
			);
		}
		const quoting = declarations.find(
			({ name, value }) => name === "content" && quoteMeter.measure(value) > 0,
		);
		if (quoting) {
			add("quote", `content: ${writePlainQuotes(quoting.value)} !important`);
		}
	};
	styles.forEachRule((rule) => {
		if (rule.kind === "style") {
			for (const { selector, declarations } of separate(rule.selector, rule.declarations)) {
				addRules(selector, declarations);
			}
		}
	});
	return rules;
}

/** For declarations that make a box higher than several pages. */
export function createHeightTest(styles: DocumentStyles): (declaration: CssDeclaration) => boolean {
	return createLengthTest(styles, heightProperty, chapterLimits.heightOfBox);
}

function createLengthTest(
	styles: DocumentStyles,
	property: RegExp,
	longest: number,
): (declaration: CssDeclaration) => boolean {
	const lengths = new ValueMeter(styles, (component) =>
		"unit" in component
			? Math.max(component.value, 0) * (sizesOfUnits.get(component.unit.toLowerCase()) ?? usualSize)
			: 0,
	);
	return ({ name, value }) =>
		property.test(name) && mayBeHigh.test(value) && lengths.measure(value) > longest;
}

export function isFloat({ name, value }: CssDeclaration): boolean {
	return /^(?:float|(?:-webkit-)?initial-letter)$/.test(name) && !/^\s*(?:none|normal)\b/i.test(value);
}

export function isCell({ name, value }: CssDeclaration): boolean {
	return name === "display" && /table-cell|var\(/i.test(value);
}

/** Many books stop all animations for readers who want none. */
function isAnimation({ name, value }: CssDeclaration): boolean {
	return /^(?:-webkit-)?animation(?:-name)?$/.test(name) && !/^\s*none\s*$/i.test(value);
}

function hasManyShadows({ name, value }: CssDeclaration): boolean {
	return name === "text-shadow" && splitList(value).length > fewShadows;
}

function joinsLine({ name, value }: CssDeclaration): boolean {
	return name === "display" && /inline|contents|var\(|\\/i.test(value);
}

function isTranslucent({ name, value }: CssDeclaration): boolean {
	return name === "opacity" && !/^\s*(?:0|1|1\.0*|100%)\s*$/.test(value);
}

export function isTurnedInSpace({ name, value }: CssDeclaration): boolean {
	return /^(?:-webkit-)?transform$/.test(name) && turnInSpace.test(value);
}

export function isClosed({ name, value }: CssDeclaration): boolean {
	return name === "display" && /(?:^|\s)(?:flex|flow-root|grid|table)(?![-\w])|var\(|\\/i.test(value);
}

export function isPlaced({ name, value }: CssDeclaration): boolean {
	return name === "position" && /absolute|fixed|var\(|\\/i.test(value);
}

export function canBeScrolled({ name, value }: CssDeclaration): boolean {
	return (
		/^overflow(?:-[xy]|-block|-inline)?$/.test(name) && /hidden|scroll|auto|overlay|var\(|\\/i.test(value)
	);
}

export function hasScrollbars(declaration: CssDeclaration): boolean {
	return canBeScrolled(declaration) && !/^\s*hidden\s*$/i.test(declaration.value);
}

export function opensSpace({ name, value }: CssDeclaration): boolean {
	return /^(?:-webkit-)?transform-style$/.test(name) && !/^\s*flat\s*$/i.test(value);
}

function keepsPhrases({ name, value }: CssDeclaration): boolean {
	return name === "word-break" && /phrase|var\(/i.test(value);
}

export function isTurned({ name }: CssDeclaration): boolean {
	return name === "unicode-bidi";
}

/** Leaves an element at its place in the plane: words of fixed pages can be moved there, each by itself. */
export function flattenTransform(value: string): string {
	const flat = value
		.replace(/(translate|scale)3d\(([^,()]*,[^,()]*),[^()]*\)/gi, "$1($2)")
		.replace(/rotatez\(/gi, "rotate(")
		.replace(/(?:(?:translate|scale)z|rotate(?:[xy]|3d)|perspective)\([^()]*\)/gi, "");
	return /\S/.test(flat) && !turnInSpace.test(flat) ? flat.trim() : "none";
}

function writePlainQuotes(value: string): string {
	const plain = value.replace(quotes, (_, isSilent: string | undefined, side: string) =>
		isSilent ? '""' : /open/i.test(side) ? '"\u201c"' : '"\u201d"',
	);
	return plain === value ? "normal" : plain;
}
