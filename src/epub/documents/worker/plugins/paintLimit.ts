import type { CssComponentValue } from "../../css/componentValues.ts";
import { chapterLimits } from "../../preparation/limits/chapterLimits.ts";
import { countDashes } from "../../preparation/limits/drawings/countDashes.ts";
import { fragmentOf } from "../../preparation/limits/drawings/fragmentOf.ts";
import { resolveCssEscapes } from "../../preparation/resolveCssEscapes.ts";
import type { PaintedContent } from "../../stylesheets/stylesheetPluginTypes.ts";
import type { CssDeclaration } from "../cssRules.ts";
import { editUrls, isFragment, parseWords, splitList } from "../cssValues.ts";
import type { DocumentStyles } from "../DocumentStyles.ts";
import { isNested } from "../nestedRules.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";
import { toQuerySelector } from "../selectors.ts";
import { VariableMeter } from "../ValueMeter.ts";

const paintProperty =
	/^(?:-webkit-)?(?:(?:box|text)-(shadow)|(?:backdrop-)?(filter)|stroke-(dash)array|(d))$/;
const boxLine = /^(?:border|outline)(?!.*(?:color|radius|width))/;
/** Others may take one over. */
const brokenStyle = /dotted|dashed|inherit|var\(|\\/i;
const declaration = /([\w-]+)\s*:([^;{}]*)/g;
/** Pages show fewer at once. */
const mostElements = 5000;
/** Browsers change the whole picture of an element for each function of a filter. */
const costOfFilter = 20;
/** As long as a blur of this radius takes every other function, too. */
const leastRadius = 5;
/** That outline a letter. */
const usualShadows = 20;
/** In pixels. Angles turn colours, which costs nothing more. */
const units: Partial<Record<string, number>> = {
	"": 1,
	px: 1,
	pt: 1.3,
	mm: 4,
	cm: 38,
	in: 96,
	deg: 0,
	grad: 0,
	rad: 0,
	turn: 0,
};
const otherUnit = 16;
/** That a style describes, in characters. Nobody finds out how often it crosses its drawing. */
const longestLine = 10_000;

/** Tells which selectors apply filters that the document holds, and which may draw too much on one page. */
export const paintLimit: StylesheetPlugin<"paintLimit"> = (styles, painted) => ({
	filteredSelectors: removeCostlyPaint(styles, painted),
	paintedSelectors: findPainted(styles),
});

function findPainted(styles: DocumentStyles): string[] {
	const selectors = new Set<string>();
	// Broken lines around square boxes cost nothing, and most books that underline with dots have no others.
	let hasRoundCorners = false;
	styles.forEachBlock(({ declarations }) => {
		hasRoundCorners ||= declarations.some(isRound);
	});
	styles.forEachRule((rule) => {
		hasRoundCorners ||= rule.kind === "unknown" && isRound({ name: "", value: rule.text });
	});
	const isPainted = (declaration: CssDeclaration) =>
		isFilterOrMask(declaration) || (hasRoundCorners && isBrokenLine(declaration));
	styles.forEachRule((rule) => {
		if (rule.kind === "style" && rule.declarations.some(isPainted)) {
			selectors.add(rule.declarations.some(isNested) ? "*" : toQuerySelector(rule.selector));
		}
	});
	if (styles.attributes.some(({ declarations }) => declarations.some(isPainted))) {
		selectors.add("[style]");
	}
	return [...selectors];
}

function isRound({ name, value }: Pick<CssDeclaration, "name" | "value">): boolean {
	return /radius/.test(name || value) && /[^0\s]/.test(value);
}

function isBrokenLine({ name, value }: CssDeclaration): boolean {
	return (name === "" || boxLine.test(name)) && brokenStyle.test(value);
}

function isFilterOrMask({ name, value }: CssDeclaration): boolean {
	return /filter|mask/.test(name || value) && !/^\s*none/.test(value);
}

/**
 * Takes shadows, filters and dashes away with which a browser would draw a page for seconds. Answers the selectors whose
 * elements get other filters, which the document holds.
 */
export function removeCostlyPaint(
	styles: DocumentStyles,
	{ elements, lines, sources }: PaintedContent,
): string[] {
	const mostArea = chapterLimits.blurredArea / Math.min(elements, mostElements);
	const mostShadows = Math.max(chapterLimits.sharpShadows / elements, usualShadows);
	const createMeter = (measure: (value: string) => number) => new VariableMeter(styles, measure);
	const meters: Partial<Record<string, VariableMeter>> = {
		shadow: createMeter((value) =>
			Math.max(measureShadows(value) / mostArea, splitList(value).length / mostShadows),
		),
		filter: createMeter((value) => (measureFilters(value) * costOfFilter) / mostArea),
		dash: createMeter((value) => countDashes(value, lines) / chapterLimits.dashes),
		d: createMeter((value) => value.length / longestLine),
	};
	const isCostly = (property: string, value: string) => {
		const kind = paintProperty.exec(property)?.slice(1).find(Boolean) ?? "";
		return (meters[kind]?.measure(value) ?? 0) > 1;
	};
	const hasCostly = (rule: string) =>
		Array.from(resolveCssEscapes(rule).matchAll(declaration)).some(([, name = "", value = ""]) =>
			isCostly(name, value),
		);

	const filteredSelectors: string[] = [];
	styles.forEachRule((rule) => {
		const filter = rule.kind === "style" && rule.declarations.find(appliesFilter);
		if (filter) {
			// Rules inside this one can be for any element.
			filteredSelectors.push(filter.name ? toQuerySelector(rule.selector) : "*");
		}
		if (rule.kind === "unknown" && hasCostly(rule.text)) {
			rule.text = "";
		}
	});
	const knownIds = sources && new Set(sources);
	styles.editValues(({ name, value }) => {
		// Without a name it can be a rule inside another.
		if (name === "" ? hasCostly(value) : isCostly(name, value)) {
			return null;
		}
		return knownIds ? dropLostSources(value, knownIds) : value;
	});
	return filteredSelectors;
}

/** Browsers keep a list of all shapes whose gradient or clip is missing, and WebKit searches it for each. */
function dropLostSources(value: string, knownIds: ReadonlySet<string>): string {
	const rest = editUrls(value, (url) => (isFragment(url) && !knownIds.has(fragmentOf(url)) ? "" : null));
	return rest === value ? value : rest.trim() || "none";
}

/** One of a document. */
function appliesFilter({ name, value }: CssDeclaration): boolean {
	if (name !== "") {
		return /filter$/.test(name) && /url|var|\\/i.test(value);
	}
	const rule = resolveCssEscapes(value);
	const start = rule.search(/filter/i);
	return start >= 0 && /url|var/i.test(rule.slice(start));
}

function measureShadows(value: string): number {
	return splitList(value).reduce((sum, shadow) => sum + measureBlur(parseWords(shadow)), 0);
}

function measureFilters(value: string): number {
	return parseWords(value).reduce((sum, word) => {
		if (word.kind === "url" && !word.value.trim().startsWith("#")) {
			// Nobody knows what filters in other files do, and few browsers find them.
			return Number.POSITIVE_INFINITY;
		}
		return word.kind === "function-block" ? sum + Math.max(measureBlur(word.values), leastRadius ** 2) : sum;
	}, 0);
}

/** The square of the radius: the third length, or the only one. */
function measureBlur(words: readonly CssComponentValue[]): number {
	const lengths = words.flatMap((word) => {
		const length = measureLength(word);
		return length === null ? [] : [length];
	});
	return ((lengths.length === 1 ? lengths[0] : lengths[2]) ?? 0) ** 2;
}

/** Of a calculation the largest part. */
function measureLength(word: CssComponentValue): number | null {
	if (word.kind === "number" || word.kind === "dimension") {
		return word.value * (units[word.unit.toLowerCase()] ?? otherUnit);
	}
	return word.kind === "function-block" && /^(?:calc|min|max|clamp)$/.test(word.name)
		? Math.max(...word.values.map((part) => measureLength(part) ?? 0))
		: null;
}
