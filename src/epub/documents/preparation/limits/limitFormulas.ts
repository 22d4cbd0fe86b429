import {
	childElementCountOf,
	childElementsOf,
	cloneNode,
	countAll,
	findAllInDocument,
	getAttribute,
	insertNode,
	localNameOf,
	namespaceOf,
	parentOf,
	removeAttribute,
	removeNode,
} from "../../../../core/dom/documentMembers.ts";
import { XmlNamespace } from "../../../../core/dom/XmlNamespace.ts";
import { chapterLimits } from "./chapterLimits.ts";

/** Shorter texts hold too few elements, and needn't be searched. */
const shortText = 5000;
/** With the prefixes that XML allows. */
const formulaStart = /<(?:[\w.-]+:)?math(?:\s[^>]*[^/>])?>/;
const beforeFormulaEnd = /(?=<\/(?:[\w.-]+:)?math\b)/;
const lengthInAttribute = /^\s*\+?([\d.]+)\s*(px|pt|%)?/;
/** What refers to stylesheets can be of any length. */
const lengthInStyle =
	/[\s:(]\+?([\d.]+(?:e\+?\d+)?)([a-z]+)|(?:width|height|size|padding|margin|spacing|indent)[-a-z]{0,20}\s?:[^;]{0,100}?var\(|\\/gi;
const unknownLength = 10_000;
const letterSize = 16;
/** In pixels. Hardly any formula asks for more. */
const longLength = 200;

/**
 * Empties long formulas behind others. WebKit looks at all parts of a row whenever one is added, even to documents that are
 * only parsed. Works on the markup.
 */
export function limitFormulaMarkup(markup: string): string {
	if (markup.length < shortText || !markup.includes("math")) {
		return markup;
	}
	let pairs = 0;
	const limit = (part: string) => {
		const start = part.length < shortText ? null : formulaStart.exec(part);
		if (!start) {
			return part;
		}
		const contentStart = start.index + start[0].length;
		const elements = part.slice(contentStart).split(/<(?!\/)/).length;
		const isLong = elements > chapterLimits.siblingsInFormulas;
		pairs += isLong ? elements ** 2 : 0;
		return isLong && pairs > chapterLimits.pairsInFormulas ? part.slice(0, contentStart) : part;
	};
	return markup.split(beforeFormulaEnd).map(limit).join("");
}

/** Cuts endless rows of formulas short, and empties giant formulas. */
export function limitFormulas(document: Document): void {
	limitSizes(document);
	limitLengths(document);
	const elements = findAllInDocument(document, "math, math *");
	if (elements.length <= chapterLimits.elementsInFormula) {
		return;
	}
	// Those inside others come first, which are copied.
	for (const element of elements.reverse()) {
		if (localNameOf(element) === "math" && countAll(element, "*") > chapterLimits.elementsInFormula) {
			shorten(element, 0);
		} else if (
			childElementCountOf(element) > chapterLimits.siblingsInFormulas &&
			namespaceOf(element) === XmlNamespace.MATHML
		) {
			shorten(element, chapterLimits.siblingsInFormulas);
		}
	}
}

function limitSizes(document: Document): void {
	for (const [attribute, selector, size] of [
		["mathsize", "[mathsize]", /.+/g],
		// Styles may also lower each formula to its line.
		["style", "math[style*=font], math [style*=font]", /font[^;]*/g],
	] as const) {
		const elements = findAllInDocument(document, selector);
		const sizes = new Set(elements.map((element) => String(getAttribute(element, attribute)?.match(size))));
		if (sizes.size > chapterLimits.sizesInFormulas) {
			for (const element of elements) {
				removeAttribute(element, attribute);
			}
		}
	}
}

function limitLengths(document: Document): void {
	let room: number = chapterLimits.spaceInFormulas;
	const limit = (element: Element, name: string, measure: (value: string) => number) => {
		const pixels = measure(getAttribute(element, name) ?? "");
		if (pixels > longLength) {
			room -= pixels;
			if (room < 0) {
				removeAttribute(element, name);
			}
		}
	};
	for (const element of findAllInDocument(document, "mspace, mpadded, [minsize]")) {
		for (const name of ["width", "height", "depth", "minsize"]) {
			limit(element, name, measureAttribute);
		}
	}
	for (const element of findAllInDocument(document, "math [style]")) {
		limit(element, "style", measureStyle);
	}
}

function measureAttribute(value: string): number {
	const [, number = "0", unit] = lengthInAttribute.exec(value) ?? [];
	return Number(number) * (unit ? 1 : letterSize);
}

function measureStyle(style: string): number {
	let pixels = 0;
	for (const [, number, unit = ""] of style.matchAll(lengthInStyle)) {
		const size = /^p[xt]$/i.test(unit) ? 1 : /^(?:cm|in)$/i.test(unit) ? 96 : letterSize;
		pixels += number ? Number(number) * size : unknownLength;
	}
	return pixels;
}

/** To remove its children one by one would take as long as to add them. */
function shorten(row: Element, length: number): void {
	const parent = parentOf(row);
	if (parent) {
		const shorter = cloneNode(row, false);
		for (const child of Array.from(childElementsOf(row)).slice(0, length)) {
			insertNode(shorter, cloneNode(child, true), null);
		}
		insertNode(parent, shorter, row);
		removeNode(row);
	}
}
