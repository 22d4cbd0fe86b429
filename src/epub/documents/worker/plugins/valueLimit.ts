import type { CssComponentValue } from "../../css/componentValues.ts";
import { chapterLimits } from "../../preparation/limits/chapterLimits.ts";
import { countSpannedLines } from "../countSpannedLines.ts";
import type { CssDeclaration, CssDeclarationBlock, CssGroupRule } from "../cssRules.ts";
import { findUrls, parseValue } from "../cssValues.ts";
import { limitNesting } from "../limitNesting.ts";
import { flatten, isNested } from "../nestedRules.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";
import { ValueMeter } from "../ValueMeter.ts";
import { findCrowdedRules } from "./findCrowdedRules.ts";
import { limitFonts } from "./limitFonts.ts";

/** In characters. What a browser has to look up first costs more than the same text in quotes. */
const sizeOfLookUp = 50;
const sizesOfFunctions: ReadonlyMap<string, number> = new Map([
	["counter", sizeOfLookUp],
	["counters", sizeOfLookUp],
	["attr", 300],
]);
/** In characters that `content` writes, by all elements of a chapter. */
const mostWritten = 1_000_000;
const longString = 100;
const substitution = /var\(|attr\(|\\/i;
/** Lines of a grid from the hundredth on, counted or named. */
const farLine = /(?:^|[\s(/])-?\d{3,}(?=$|[\s,/)])/;
const longestTrackList = 1000;
/** Where only a browser knows how often a list of tracks is repeated. */
const usualRepetition = 100;
const placement = /^grid-(?:row|column|area)/;
/** Rows or columns, by all elements of a chapter. WebKit goes through them for each. */
const mostSpanned = 20_000;
const usualSpan = 30;
/**
 * Only web pages use them. Browsers lay an element out anew in each place that it may take, and what follows for each row of
 * columns, compare all elements that name a timeline or a trigger, and lay out a group of markers for each that can be scrolled.
 */
const endlessProperty =
	/^(?:anchor-name|position-try(?:-fallbacks|-options)?|column-(?:height|wrap)|(?:scroll|view)-timeline(?:-name)?|(?:animation|timeline)-trigger.*|scroll-marker-group)$/;
/**
 * Browsers go through all anchors for each element that is placed by one: 700 of both take seconds. They work out each style
 * anew that holds a random number. WebKit counts all siblings for each, and applies all rules anew for each layer that
 * `revert-layer` goes back by. A stylesheet's own functions can call each other a billion times, as can attributes whose text
 * is read as values, and pictures that fade into each other are drawn as often. Names are searched from their starts only: a
 * long row of hyphens would take minutes.
 */
const endlessOrEscape =
	/anchor|sibling-|random|revert-layer|cross-fade|attr\([^)]*\(|(?:^|[^-\w\u0080-\uffff])--[-\w\u0080-\uffff]*\(|\\/i;
/** All others repeat a sign as often as the number says. WebKit does so a hundred million times. */
const steadyCounter = /^(?:alphabetic|cyclic|numeric|fixed(?:\s+[-+]?\d+)?)$/i;
const mostRepetitions = 1000;
const longestRepeated = 5;
/** Each sets all properties that there are. */
const partsOfAll = 1000;
/** Custom properties of a registered type are read as such. */
const costOfRegistered = 10;
const longValue = 1000;
/** Hold for one element. */
const rootSelector = /^(?:(?:html|body|:root)(?![-\w])[^\s>+~,]*(?:\s*,\s*|$))+$/i;
/** In characters. Browsers measure the path of a movement for each element anew. */
const longestMotion = 2000;
/** The same for what cuts elements out, of all that could be painted at once. */
const mostCutOut = 10_000_000;
/** One animation has so many, and a crowd of elements no more of them. */
const curveCommas = 3;
/** Of the outline that text runs around, by all elements that can float. Those drawn by hand have some dozens. */
const mostCorners = 400_000;
/** That can stand in a space of their own, or change. Browsers draw each apart from the others, and sort them. */
const mostInSpace = 1000;
/** Whose size styles can ask for. WebKit goes through all that there are for each, in scrolled chapters. */
const mostContainers = 5000;
/** By all elements that could have one. Chromium draws all of them anew whenever a scrolled chapter moves or grows. */
const mostFixedPictures = 5000;

/** Drops declarations with which a browser would lay out a chapter for minutes. */
export const valueLimit: StylesheetPlugin<"valueLimit"> = (styles, { siblings, elements }) => {
	const text = new ValueMeter(styles, getTextSize);
	const strings = new ValueMeter(styles, (component) =>
		component.kind === "string" ? component.value.length : 0,
	);
	const fixed = new ValueMeter(styles, (component) =>
		component.kind === "ident" && /^fixed$/i.test(component.value) ? 1 : 0,
	);
	const list = new ValueMeter(styles, ({ kind }) => (kind === "comma" ? 1 : 0));
	const names = new ValueMeter(styles, ({ kind }) => (kind === "ident" ? 1 : 0));
	const lines = new ValueMeter(styles, countLines);
	const endless = new ValueMeter(styles, (component) => (isEndless(component) ? 1 : 0));
	const rubies = new ValueMeter(styles, (component) => (isRuby(component) ? 1 : 0));
	const pictures = new ValueMeter(styles, (component) => (isPicture(component) ? 1 : 0));
	// Behind it stands the height of a row.
	const rows = new ValueMeter(styles, (component) =>
		component.kind === "delim" && component.value === "/" ? 1 : 0,
	);
	const isSmallDocument = siblings <= chapterLimits.siblingsInLargeGrids;
	const admitsFixed = (value: string, isForRoot: boolean) =>
		isForRoot || elements <= mostFixedPictures || fixed.measure(value) === 0;

	const parts = new ValueMeter(styles, () => 1);
	const mostParts = chapterLimits.partsOfValues / Math.sqrt(2 * siblings);
	const registeredNames = new Set<string>();
	const customSizes = new Map<string, number>();
	let customSize = 0;
	const admitsCustom = (declaration: string, size: number) => {
		const name = declaration.split(":", 1)[0] ?? "";
		const known = customSizes.get(name) ?? 0;
		const added = Math.max(size * (registeredNames.has(name) ? costOfRegistered : 1) - known, 0);
		if (customSize + added > mostParts) {
			return false;
		}
		customSize += added;
		customSizes.set(name, known + added);
		return customSizes.size <= chapterLimits.customProperties;
	};

	const isLight = ({ name, value }: CssDeclaration, isForRoot: boolean) => {
		if (endlessProperty.test(name) || (endlessOrEscape.test(value) && endless.measure(value) > 0)) {
			return false;
		}
		const mayBeLong = isCustom(name) || value.length > longValue || substitution.test(value);
		const size = isForRoot ? 0 : name === "all" ? partsOfAll : mayBeLong ? parts.measure(value) : 0;
		if (size > mostParts) {
			return false;
		}
		switch (name) {
			case "content":
				return (
					text.measure(value) <= chapterLimits.generatedText &&
					strings.measure(value) <= Math.max(mostWritten / elements, longString)
				);
			case "list-style":
			case "list-style-type":
				// A picture, and the sign in its place.
				return text.measure(value) <= 2 * sizeOfLookUp;
			case "quotes":
			case "hyphenate-character":
			case "-webkit-hyphenate-character":
				return text.measure(value) <= sizeOfLookUp;
			case "animation":
			case "animation-name":
			case "-webkit-animation":
			case "-webkit-animation-name":
				return list.measure(value) <= (isSmallDocument ? chapterLimits.commasInAnimations : curveCommas);
			case "counter-increment":
			case "counter-reset":
			case "counter-set":
				return names.measure(value) <= chapterLimits.countersOfElement;
			case "columns":
			case "-webkit-columns":
				return rows.measure(value) === 0;
			case "content-visibility":
				// Else browsers lay out what lies far when it comes near, and begin anew with all that is around it.
				return /^\s*(?:hidden|visible)\b/i.test(value);
			case "border-shape":
			case "corner-shape":
			case "transform-style":
			case "-webkit-transform-style":
			case "will-change":
				return elements <= mostInSpace;
			case "contain":
			case "container":
			case "container-type":
				return isForRoot || elements <= mostContainers;
			case "background-attachment":
				return admitsFixed(value, isForRoot);
			case "offset":
			case "offset-path":
				return text.measure(value) <= (isSmallDocument ? longestMotion : 0);
			case "clip-path":
			case "-webkit-clip-path":
				return text.measure(value) <= Math.max(mostCutOut / elements, longestMotion);
			case "order":
			case "-webkit-order":
				// WebKit goes through all siblings for each number.
				return isSmallDocument;
			case "display":
				// The elements for readings have it by themselves, and have a limit of their own.
				return isSmallDocument || rubies.measure(value) === 0;
			case "background":
				return pictures.measure(value) <= chapterLimits.layersOfPictures && admitsFixed(value, isForRoot);
			case "background-image":
			case "mask":
			case "mask-image":
			case "-webkit-mask":
			case "-webkit-mask-image":
				return pictures.measure(value) <= chapterLimits.layersOfPictures;
			case "shape-outside":
			case "-webkit-shape-outside":
				// Browsers search it for its outline, point by point. Gradients are as large as their boxes, and the size of other
				// pictures is known where they are named.
				return (
					pictures.measure(value) <= findUrls(value).length &&
					list.measure(value) <= mostCorners / Math.min(elements, chapterLimits.floats)
				);
			default:
				if (
					placement.test(name) &&
					(countSpannedLines(name, value) ?? lines.measure(value)) >
						Math.max(mostSpanned / elements, usualSpan)
				) {
					return false;
				}
				if (name.startsWith("grid")) {
					return isSmallDocument
						? lines.measure(value) <= chapterLimits.linesOfGrid
						: !isLargeGrid(name, value);
				}
				return !isNested({ name, value }) && (!isCustom(name) || admitsCustom(name || value, size));
		}
	};
	const isEachLight = (declaration: CssDeclaration, isForRoot: boolean) =>
		flatten([declaration]).every((each) => isLight(each, isForRoot && each === declaration));

	styles.forEachRule((rule) => {
		if (rule.kind === "unknown" && !isEachLight({ name: "", value: rule.text, important: false }, false)) {
			rule.text = "";
		} else if (rule.kind === "descriptors" && rule.name === "counter-style") {
			limitCounter(rule);
		} else if (rule.kind === "descriptors" && rule.name === "property") {
			registeredNames.add(rule.prelude);
		} else if (rule.kind === "group" && countKeyframes(rule) > chapterLimits.keyframes) {
			rule.rules = [];
		}
	});
	styles.forEachBlock((block) => {
		const isForRoot = "selector" in block && rootSelector.test(String(block.selector));
		block.declarations = block.declarations.filter((declaration) => isEachLight(declaration, isForRoot));
	});
	limitNesting(styles);
	limitFonts(styles);
	return findCrowdedRules(styles);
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
			return sizesOfFunctions.get(component.name) ?? (isPicture(component) ? sizeOfLookUp : 0);
		case "url":
			return sizeOfLookUp;
		default:
			return 0;
	}
}

function isEndless(component: CssComponentValue): boolean {
	if (component.kind !== "function-block") {
		return component.kind === "ident" && /^revert-layer$/i.test(component.value);
	}
	return component.name === "attr"
		? component.values.some(({ kind }) => kind === "function-block")
		: /^(?:anchor|sibling-|random|--|(?:-webkit-)?cross-fade)/.test(component.name);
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
		(sum, rule) =>
			rule.kind === "keyframe"
				? sum +
					rule.selector.split(",").length *
						rule.declarations.reduce((size, { name }) => size + (name === "all" ? partsOfAll : 1), 0)
				: sum,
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
