import { inlineSelector } from "../../dom/inlineElements.ts";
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

/** What one declaration tells, and the style that undoes it. */
const plainKinds: readonly [CrowdedKind, (declaration: CssDeclaration) => boolean, string][] = [
	["float", isFloat, "float: none !important; initial-letter: normal !important"],
	["animation", isAnimation, "animation: none !important"],
	["shadow", hasManyShadows, "text-shadow: none !important"],
	["direction", isTurned, "unicode-bidi: normal !important"],
	["veil", isTranslucent, "opacity: 1 !important"],
	["layer", isTurnedInSpace, "transform: none !important"],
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
	const rules: CrowdedRule[] = [];
	const addRules = (ruleSelector: string, declarations: readonly CssDeclaration[]) => {
		const add = (kind: CrowdedKind, plainStyle: string, selector = ruleSelector, plainSelector = selector) =>
			rules.push({
				kind,
				query: toQuerySelector(selector),
				plainCss: `${plainSelector} { ${plainStyle} }`,
			});
		for (const [kind, isCrowded, plainStyle] of plainKinds) {
			if (declarations.some(isCrowded)) {
				add(kind, plainStyle);
			}
		}
		const isForCells = declarations.some(isCell);
		const isForLines = declarations.some(joinsLine);
		// The number before a paragraph stands in no line or row but its own.
		const elements = isForCells || isForLines ? toElementSelector(ruleSelector) : "";
		if (isForCells && elements) {
			add("cell", "display: block !important", elements);
		}
		if (isForLines && elements) {
			// Phrases aren't counted, and would tear their sentences apart.
			add("inline", "display: block !important", elements, `:is(${elements}):not(${inlineSelector})`);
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

function isTurnedInSpace({ name, value }: CssDeclaration): boolean {
	return /^(?:-webkit-)?transform$/.test(name) && /3d\(|z\(|rotate[xy]\(|perspective\(/i.test(value);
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

function writePlainQuotes(value: string): string {
	const plain = value.replace(quotes, (_, isSilent: string | undefined, side: string) =>
		isSilent ? '""' : /open/i.test(side) ? '"\u201c"' : '"\u201d"',
	);
	return plain === value ? "normal" : plain;
}
