/*
 * Collects whatever in a document can carry costly paint as blocks of CSS declarations: attributes
 * of drawings, values of animations and, for files, style attributes and style elements. The
 * removal steps taken over from the worker then work on these blocks in place, so the former state
 * is recorded first. Afterwards each block is compared with that record, and only what differs is
 * written back to its element. The result tells whether anything was written.
 */
import {
	childElementsOf,
	findAllInDocument,
	getAttribute,
	hasAttribute,
	removeAttribute,
	rootOf,
	setAttribute,
	textContentOf,
} from "../../../../../core/dom/documentMembers.ts";
import type { PaintedContent } from "../../../stylesheets/stylesheetPluginTypes.ts";
import type { CssDeclarationBlock } from "../../../worker/cssRules.ts";
import { DocumentStyles } from "../../../worker/DocumentStyles.ts";
import { parseDeclarationList, parseStylesheet } from "../../../worker/parseCss.ts";
import { removeCostlyPaint } from "../../../worker/plugins/paintLimit.ts";
import { limitSelectors } from "../../../worker/plugins/selectorLimit.ts";
import { writeDeclarations, writeRules } from "../../../worker/writeCss.ts";
import { ElementPairCounter } from "../ElementPairCounter.ts";
import { mayHoldData } from "./drawingMarkup.ts";

const properties = ["filter", "stroke-dasharray"];
const referringProperties = [
	"fill",
	"stroke",
	"clip-path",
	"mask",
	"marker",
	"marker-start",
	"marker-mid",
	"marker-end",
];
/** With these a style attribute can hold something costly, or hide it behind escapes. */
const costlyStyles = ["dash", "filter", "shadow", "d:", "\\\\"].map((text) => `[style*="${text}" i]`).join();

/**
 * Does for the attributes of drawings what the worker does for styles. With `isFile` the styles are none that the worker
 * ever sees.
 */
export function limitPaint(document: Document, painted: PaintedContent, isFile: boolean): boolean {
	// The referring attributes are searched only where there are paint sources, and only for
	// values that contain "url", so a plain fill colour is never wrapped.
	const attributes = [
		...findPresentation(document, properties, ""),
		...(painted.sources ? findPresentation(document, referringProperties, "*=url i") : []),
		...findAnimated(document),
	];
	// Has to be read before the removal below, which changes these same blocks.
	const formerValues = attributes.map(({ declarations }) => declarations[0]?.value);
	const inline = (isFile ? findAllInDocument(document, costlyStyles) : []).map((element) => ({
		element,
		declarations: parseDeclarationList(getAttribute(element, "style") ?? ""),
	}));
	const sheets = (isFile ? findAllInDocument(document, "style") : []).map((element) => ({
		element,
		baseUrl: "",
		rules: parseStylesheet(textContentOf(element) ?? ""),
	}));
	const formerStyles = inline.map(({ declarations }) => declarations.length);
	const formerSheets = sheets.map(({ rules }) => writeRules(rules));
	// Comes after the sheets were recorded, so that a statement dropped here counts as a change
	// and gets written back.
	for (const sheet of sheets) {
		sheet.rules = sheet.rules.filter((rule) => rule.kind !== "statement" || !mayHoldData(rule.prelude));
	}
	removeCostlyPaint(new DocumentStyles("", sheets, [...attributes, ...inline]), painted);
	const root = rootOf(document);
	if (root && sheets.length > 0) {
		limitSelectors(new DocumentStyles("", sheets, inline), countPairs(root).getPairs());
	}

	// A removed declaration reads as undefined, which differs even from a former empty value.
	const changedAttributes = attributes.filter(
		({ declarations }, index) => declarations[0]?.value !== formerValues[index],
	);
	for (const { element, name, declarations } of changedAttributes) {
		if (declarations[0]) {
			setAttribute(element, name, declarations[0].value);
		} else {
			removeAttribute(element, name);
		}
	}
	const lostStyles = inline.filter(({ declarations }, index) => declarations.length !== formerStyles[index]);
	for (const { element, declarations } of lostStyles) {
		setAttribute(element, "style", writeDeclarations(declarations));
	}
	// Compares written rules with written rules, not with the element's text, so a mere difference
	// in spacing changes nothing.
	const lostRules = sheets.filter(({ rules }, index) => writeRules(rules) !== formerSheets[index]);
	for (const { element, rules } of lostRules) {
		element.textContent = writeRules(rules);
	}
	return changedAttributes.length + lostStyles.length + lostRules.length > 0;
}

/**
 * Goes depth first and hands the same counter down. Each element is entered before its children
 * and left after them, so the counter knows the ancestors at every point.
 */
function countPairs(element: Element, counter = new ElementPairCounter()): ElementPairCounter {
	counter.enterElement(element);
	for (const child of childElementsOf(element)) {
		countPairs(child, counter);
	}
	counter.leaveElement();
	return counter;
}

interface PaintAttribute extends CssDeclarationBlock {
	element: Element;
	name: string;
}

function findPresentation(document: Document, names: readonly string[], holding: string): PaintAttribute[] {
	return names.flatMap((name) =>
		findAllInDocument(document, `[${name}${holding}]`).map((element) =>
			createPaintAttribute(element, name, name),
		),
	);
}

/** Pictures move as soon as they are shown. */
function findAnimated(document: Document): PaintAttribute[] {
	// An animation of filter with "from" and "to" gives two blocks, both judged as filter but
	// written back to their own attributes.
	return properties.flatMap((property) =>
		findAllInDocument(document, `[attributeName=${property}]`).flatMap((element) =>
			["from", "to", "by", "values"]
				.filter((name) => hasAttribute(element, name))
				.map((name) => createPaintAttribute(element, name, property)),
		),
	);
}

/**
 * The name is the attribute to write back to, the property what the value is judged as. They
 * differ only for animations.
 */
function createPaintAttribute(element: Element, name: string, property: string): PaintAttribute {
	const value = getAttribute(element, name) ?? "";
	return { element, name, declarations: [{ name: property, value, important: false }] };
}
