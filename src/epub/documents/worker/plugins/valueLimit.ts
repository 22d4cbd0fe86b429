import type { CssComponentValue } from "../../css/componentValues.ts";
import { chapterLimits } from "../../preparation/chapterLimits.ts";
import type { CssDeclaration, CssDeclarationBlock, CssGroupRule } from "../cssRules.ts";
import { findUrls, parseValue } from "../cssValues.ts";
import { limitNesting } from "../limitNesting.ts";
import { flatten, isNested } from "../nestedRules.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";
import { ValueMeter } from "../ValueMeter.ts";

/** In characters. What a browser has to look up first costs more than the same text in quotes. */
const sizeOfLookUp = 50;
const sizesOfFunctions: ReadonlyMap<string, number> = new Map([
	["counter", sizeOfLookUp],
	["counters", sizeOfLookUp],
	["attr", 300],
]);
const substitution = /var\(|attr\(|\\/i;
/** Lines of a grid from the hundredth on, counted or named. */
const farLine = /(?:^|[\s(/])-?\d{3,}(?=$|[\s,/)])/;
const longestTrackList = 1000;
/** Where only a browser knows how often a list of tracks is repeated. */
const usualRepetition = 100;
/**
 * Browsers go through all anchors for each element that is placed by one: 700 of both take seconds. WebKit counts all
 * siblings for each. A stylesheet's own functions can call each other a billion times, as can attributes whose text is read
 * as values. Names are searched from their starts only: a long row of hyphens would take minutes.
 */
const endlessOrEscape = /anchor|sibling-|attr\([^)]*\(|(?:^|[^-\w\u0080-\uffff])--[-\w\u0080-\uffff]*\(|\\/i;
/** All others repeat a sign as often as the number says. WebKit does so a hundred million times. */
const steadyCounter = /^(?:alphabetic|cyclic|numeric|fixed(?:\s+[-+]?\d+)?)$/i;
const mostRepetitions = 1000;
const longestRepeated = 5;
/** In characters. Browsers measure the path of a movement for each element anew. */
const longestMotion = 2000;
/** That can stand in a space of their own. Browsers draw each apart from the others, and sort them. */
const mostInSpace = 1000;

/** Drops declarations with which a browser would lay out a chapter for minutes. */
export const valueLimit: StylesheetPlugin<"valueLimit"> = (styles, { siblings, elements }) => {
	const text = new ValueMeter(styles, getTextSize);
	const list = new ValueMeter(styles, ({ kind }) => (kind === "comma" ? 1 : 0));
	const lines = new ValueMeter(styles, countLines);
	const endless = new ValueMeter(styles, (component) => (isEndless(component) ? 1 : 0));
	const rubies = new ValueMeter(styles, (component) => (isRuby(component) ? 1 : 0));
	const pictures = new ValueMeter(styles, (component) => (isPicture(component) ? 1 : 0));
	const isSmallDocument = siblings <= chapterLimits.siblingsInLargeGrids;

	const customNames = new Set<string>();
	const admitsCustom = (declaration: string) => {
		customNames.add(declaration.split(":", 1)[0] ?? "");
		return customNames.size <= chapterLimits.customProperties;
	};

	const isLight = ({ name, value }: CssDeclaration) => {
		if (endlessOrEscape.test(value) && endless.measure(value) > 0) {
			return false;
		}
		switch (name) {
			case "content":
			case "list-style":
			case "list-style-type":
				return text.measure(value) <= chapterLimits.generatedText;
			case "quotes":
			case "hyphenate-character":
			case "-webkit-hyphenate-character":
				return text.measure(value) <= sizeOfLookUp;
			case "animation":
			case "animation-name":
			case "-webkit-animation":
			case "-webkit-animation-name":
				return list.measure(value) <= chapterLimits.commasInAnimations;
			case "anchor-name":
			// Each is tried for each element.
			case "position-try":
			case "position-try-fallbacks":
			case "position-try-options":
			// Only a hint, for which each element becomes a picture of its own.
			case "will-change":
			// WebKit compares all elements that name one.
			case "scroll-timeline":
			case "scroll-timeline-name":
			case "view-timeline":
			case "view-timeline-name":
				return false;
			case "content-visibility":
				// Else browsers lay out what lies far when it comes near, and begin anew with all that is around it.
				return /^\s*(?:hidden|visible)\b/i.test(value);
			case "transform-style":
			case "-webkit-transform-style":
				return elements <= mostInSpace;
			case "offset":
			case "offset-path":
				return text.measure(value) <= longestMotion;
			case "display":
				// The elements for readings have it by themselves, and have a limit of their own.
				return isSmallDocument || rubies.measure(value) === 0;
			case "shape-outside":
			case "-webkit-shape-outside":
				// Browsers search it for its outline, point by point. Gradients are as large as their boxes, and the size of other
				// pictures is known where they are named.
				return pictures.measure(value) <= findUrls(value).length;
			default:
				if (name.startsWith("grid")) {
					return isSmallDocument
						? lines.measure(value) <= chapterLimits.linesOfGrid
						: !isLargeGrid(name, value);
				}
				return !isNested({ name, value }) && (!isCustom(name) || admitsCustom(name || value));
		}
	};
	const isEachLight = (declaration: CssDeclaration) => flatten([declaration]).every(isLight);

	styles.forEachRule((rule) => {
		if (rule.kind === "unknown" && !isEachLight({ name: "", value: rule.text, important: false })) {
			rule.text = "";
		} else if (rule.kind === "descriptors" && rule.name === "counter-style") {
			limitCounter(rule);
		} else if (rule.kind === "group" && countKeyframes(rule) > chapterLimits.keyframes) {
			rule.rules = [];
		}
	});
	styles.forEachBlock((block) => {
		block.declarations = block.declarations.filter(isEachLight);
	});
	limitNesting(styles);
};

/** Those with unusual names have none here. */
function isCustom(name: string): boolean {
	return name === "" || name.startsWith("--");
}

/** Whether it can have very many columns, or is searched for gaps from its start for each of its elements. */
function isLargeGrid(name: string, value: string): boolean {
	return (
		(/^grid(?:-auto-flow)?$/.test(name) && /dense|column|auto-flow/i.test(value)) ||
		farLine.test(value) ||
		substitution.test(value) ||
		value.length > longestTrackList
	);
}

/** That a part of a grid's value asks for, repeated or by a number. */
function countLines(component: CssComponentValue): number {
	if (component.kind === "number") {
		return Math.abs(component.value);
	}
	if (component.kind !== "function-block" || component.name !== "repeat") {
		return 0;
	}
	const [times] = component.values;
	return (times?.kind === "number" ? times.value : usualRepetition) * component.values.length;
}

/** How long the text can be that a part of `content` writes, without what stands in its brackets. */
function getTextSize(component: CssComponentValue): number {
	switch (component.kind) {
		case "string":
			return component.value.length;
		case "ident":
			return /^(?:open|close)-quote$/i.test(component.value) ? sizeOfLookUp : 0;
		case "function-block":
			return sizesOfFunctions.get(component.name) ?? 0;
		default:
			return 0;
	}
}

function isEndless(component: CssComponentValue): boolean {
	return (
		component.kind === "function-block" &&
		(/^(?:anchor|sibling-|--)/.test(component.name) ||
			(component.name === "attr" && component.values.some(({ kind }) => kind === "function-block")))
	);
}

function isRuby(component: CssComponentValue): boolean {
	return component.kind === "ident" && /^ruby/i.test(component.value);
}

function isPicture(component: CssComponentValue): boolean {
	return (
		component.kind === "url" ||
		component.kind === "string" ||
		(component.kind === "function-block" && component.name.endsWith("gradient"))
	);
}

function countKeyframes({ rules }: CssGroupRule): number {
	return rules.reduce(
		(sum, rule) => sum + (rule.kind === "keyframe" ? rule.selector.split(",").length : 0),
		0,
	);
}

function limitCounter(rule: CssDeclarationBlock): void {
	const systems = rule.declarations.filter(({ name }) => name === "system");
	const isSteady = systems.length > 0 && systems.every(({ value }) => steadyCounter.test(value));
	rule.declarations = rule.declarations.filter(({ name, value }) => {
		const longest = !isSteady && name.endsWith("symbols") ? longestRepeated : sizeOfLookUp;
		return !parseValue(value).some(
			(component) =>
				("value" in component && String(component.value).length > longest) ||
				(name === "pad" && component.kind === "number" && component.value > sizeOfLookUp),
		);
	});
	if (!isSteady) {
		rule.declarations.push({ name: "range", value: `1 ${mostRepetitions}`, important: false });
	}
}
