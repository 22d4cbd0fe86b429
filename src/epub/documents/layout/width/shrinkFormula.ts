import {
	childElementCountOf,
	childElementsOf,
	clientWidthOf,
	firstElementChildOf,
	localNameOf,
	ownerDocumentOf,
	parentOf,
	scrollWidthOf,
	textContentOf,
} from "../../../../core/dom/documentMembers.ts";
import { XmlNamespace } from "../../../../core/dom/XmlNamespace.ts";
import { getTextZoom } from "../../../../core/platform/textZoom.ts";
import { isNonBlankText } from "../../../../core/text/whitespace.ts";
import { renameElement } from "../../preparation/processors/renameElement.ts";
import {
	computedStyleOf,
	readPixels,
	type StyleValues,
	setImportant,
	tolerance,
	tryImportant,
} from "../elementStyles.ts";
import type { Rounds } from "../runInRounds.ts";

/** Smaller than that, nobody can read a formula. */
const smallestScale = 0.6;
/** A formula is broken into lines when they get shorter than this part of it. Else it stays whole. */
const worthwhileWidth = 0.8;
/** What holds a whole formula. Equations side by side are a table of one row. */
const wrapper = /^(?:mrow|mstyle|mtable|mtr|semantics)$/;
/** The ink of fractions sticks out of their boxes, and would meet that of the next line. */
const styleInLine = { display: "inline math", margin: "0.3em 0" };
/** What WebKit lays out as any other element: fractions and roots stay what they are in it. */
const flowingName = "annotation-xml";
/** With a margin above as well, signs would stand higher than letters. */
const styleInWebKitLine = { display: "inline-block", "margin-bottom": "0.5em" };
/** WebKit would put blocks in a formula side by side. */
const wholeLine = { display: "inline-block", width: "100%" };
const hidden = { display: "none" };
const operator = /^[+−=<>≤≥≈≡±×·→⇒-]$/;
const relation = /[=<>≤≥≈≡→⇒]/;

/**
 * Browsers don't break the lines of a formula. One that is wider than its column would be cut off, or make all text of its
 * paragraph as small as itself. Answers whether it was made smaller.
 */
export function* shrinkFormula(formula: Element, pageWidth: number): Rounds<boolean> {
	let block = parentOf(formula) as Element;
	while (computedStyleOf(block).display === "inline") {
		block = parentOf(block) as Element;
	}
	const { paddingLeft, paddingRight } = computedStyleOf(block);
	const columnWidth = clientWidthOf(block) - readPixels(paddingLeft) - readPixels(paddingRight);
	// Cells of tables are as wide as what they hold.
	const room = Math.min(columnWidth, pageWidth);
	const width = scrollWidthOf(formula);
	let tooWide = room / width < smallestScale ? yield* breakLines(formula, width) : width;
	if (tooWide <= room + tolerance) {
		return false;
	}
	for (let tries = 0; tries < 2 && tooWide > room + tolerance; tries++) {
		const fontSize = readPixels(computedStyleOf(formula).fontSize);
		yield;
		const newSize = (fontSize * room) / tooWide - 0.1;
		setImportant(formula as HTMLElement, { "font-size": `${newSize / getTextZoom().letters}px` });
		yield;
		// WebKit leaves the space around signs as it was.
		tooWide = scrollWidthOf(formula);
	}
	return true;
}

/**
 * Chromium breaks lines between the parts of a formula once they stand in a line of text. To WebKit a row is a row, whatever
 * its style says, so it gets another name there. Answers the width of the formula.
 */
function* breakLines(formula: Element, width: number): Rounds<number> {
	const canFlow = CSS.supports("display", styleInLine.display);
	let wrappers = findWrappers(formula);
	const known = new Set(wrappers);
	const parts = [formula, ...wrappers]
		.flatMap((element) => Array.from(childElementsOf(element)))
		.filter((part) => !known.has(part) && !localNameOf(part).startsWith("annotation"));
	if (parts.length < 2 || (!canFlow && wrappers.length === 0)) {
		return width;
	}
	const names = wrappers.map(localNameOf);
	yield;
	if (!canFlow) {
		wrappers = renameAll(
			wrappers,
			names.map(() => flowingName),
		);
	}
	const restores = [
		tryImportant(formula as HTMLElement, { display: "block", "line-height": "1.7" }),
		...wrappers.map((element, index) =>
			tryImportant(
				element as HTMLElement,
				names[index] === "mtr" ? wholeLine : { display: canFlow || index > 0 ? "inline" : "block" },
			),
		),
		...parts.map((part) =>
			tryImportant(
				part as HTMLElement,
				isBlankCell(part) ? hidden : canFlow ? getStyleInLine(part) : styleInWebKitLine,
			),
		),
	];
	yield;
	const brokenWidth = scrollWidthOf(formula);
	if (brokenWidth < width * worthwhileWidth) {
		return brokenWidth;
	}
	yield;
	for (const restore of restores) {
		restore();
	}
	if (!canFlow) {
		renameAll(wrappers, names);
	}
	yield;
	return width;
}

/** Converters fill rows with such, which would take lines of their own. */
function isBlankCell(part: Element): boolean {
	return localNameOf(part) === "mtd" && !isNonBlankText(textContentOf(part));
}

function getStyleInLine(part: Element): StyleValues {
	const name = localNameOf(part);
	if (name === "mtable") {
		// With any other display, a matrix would lose its rows.
		return { ...styleInLine, display: "inline-table", "vertical-align": "middle" };
	}
	if (name !== "mo") {
		return styleInLine;
	}
	// Only rows of formulas know what needs space around it.
	const isSpaced = operator.test(textContentOf(part)?.trim() ?? "");
	return { display: "inline", margin: isSpaced ? "0 0.25em" : "0" };
}

/** Positions lead through an element by its place, not by its name. */
function renameAll(elements: readonly Element[], names: readonly string[]): Element[] {
	return elements.map((element, index) => {
		const document = ownerDocumentOf(element) as Document;
		return renameElement(element, document, XmlNamespace.MATHML, names[index] ?? "mrow");
	});
}

/**
 * What holds the parts of a formula, from the outermost. A table that is all of it may have the lines of a derivation. A matrix
 * would lose its columns.
 */
function findWrappers(formula: Element, isCell = false): Element[] {
	const wrappers: Element[] = [];
	let inner = formula;
	while (childElementCountOf(inner) === 1 || localNameOf(inner) === "semantics") {
		const next = firstElementChildOf(inner);
		if (!next || !wrapper.test(localNameOf(next))) {
			break;
		}
		if (localNameOf(next) === "mtable" && childElementCountOf(next) > 1) {
			if (isCell || !relation.test(textContentOf(next) ?? "")) {
				break;
			}
			const rows = Array.from(childElementsOf(next));
			const cells = rows.flatMap((row) => Array.from(childElementsOf(row)));
			return [...wrappers, next, ...rows, ...cells.flatMap((cell) => [cell, ...findWrappers(cell, true)])];
		}
		wrappers.push(next);
		inner = next;
	}
	return wrappers;
}
