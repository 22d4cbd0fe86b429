/*
 * Turns a PDF fragment such as "page=3&viewrect=10,20,300,400" into a PdfFragmentSelector.
 * canParseFragment is a quick test by substring; parseFragment then splits, decodes and collects
 * the values, with parseNumbers reading the rectangles.
 */
import {
	FragmentSpecificationIri,
	type IFragmentSelectorParser,
	type ISelector,
	type ISelectorFactory,
} from "../core/locators/ISelector.ts";
import { PdfFragmentSelector, type PdfRect } from "./PdfFragmentSelector.ts";

const knownKeys = ["highlight=", "nameddest=", "page=", "viewrect="];

export class PdfFragmentSelectorParser implements IFragmentSelectorParser {
	canParseFragment(fragment: string): boolean {
		// True is no promise of a selector: a fragment with nothing but a "viewrect=" passes here,
		// yet parseFragment returns null for it.
		return knownKeys.some((key) => fragment.includes(key));
	}

	getFragmentSpecificationIri(): string {
		return FragmentSpecificationIri.PDF;
	}

	/** Null when the fragment names neither a page nor a destination. Fails on malformed percent-escapes. */
	parseFragment(
		fragment: string,
		_factory: ISelectorFactory,
		refinementSelectors: readonly ISelector[],
	): PdfFragmentSelector | null {
		let pageNumber: number | undefined;
		let namedDest: string | undefined;
		let highlight: PdfRect | undefined;
		let viewRect: PdfRect | undefined;
		// Splitting comes before decoding, so an escaped "&" stays part of its value:
		// "nameddest=a%26b" names "a&b".
		for (const part of fragment.split("&")) {
			const [key = "", value] = part.split("=");
			if (value === undefined) {
				continue;
			}
			const text = decodeURIComponent(value);
			switch (decodeURIComponent(key).toLowerCase()) {
				case "highlight":
					// The four numbers are edges: "10,110,50,70" becomes x 10, y 50, width 100,
					// height 20.
					highlight = parseNumbers(text, (left, right, top, bottom) => ({
						x: left,
						y: top,
						width: right - left,
						height: bottom - top,
					}));
					break;
				case "nameddest":
					namedDest = text;
					break;
				case "page": {
					// biome-ignore lint/correctness/useParseIntRadix: "0x10" is page 16.
					const number = Number.parseInt(text);
					// Text that is no number keeps an earlier page: "page=4&page=x" stays 4.
					pageNumber = Number.isNaN(number) ? pageNumber : number;
					break;
				}
				case "viewrect":
					viewRect = parseNumbers(text, (x, y, width, height) => ({ x, y, width, height }));
					break;
			}
		}
		// 0 is falsy, so "page=0" without a destination gives null.
		return pageNumber || namedDest
			? new PdfFragmentSelector({ pageNumber, namedDest, highlight, viewRect }, refinementSelectors)
			: null;
	}
}

function parseNumbers(
	text: string,
	toRect: (a: number, b: number, c: number, d: number) => PdfRect,
): PdfRect | undefined {
	const [a, b, c, d] = text.split(",").map(Number.parseFloat);
	// Missing numbers are undefined and other text is NaN; either drops the whole rectangle, but
	// not the selector.
	const isComplete = [a, b, c, d].every((number) => number !== undefined && !Number.isNaN(number));
	return isComplete ? toRect(a as number, b as number, c as number, d as number) : undefined;
}
