/*
 * Checks how PDF fragments are read into selectors and written back, and how selectors collapse or
 * join into ranges. Fragments go through a factory that is given only the PDF parser, and one that
 * yields no selector comes back as null. The table compares the written form and, where a row
 * names them, the fields that were read.
 */
import { describe, expect, it } from "vitest";
import { SelectorFactory } from "../../src/core/locators/SelectorFactory.ts";
import { PdfFragmentSelector, type PdfRect } from "../../src/pdf/PdfFragmentSelector.ts";
import { PdfFragmentSelectorParser } from "../../src/pdf/PdfFragmentSelectorParser.ts";

const factory = new SelectorFactory([new PdfFragmentSelectorParser()]);

function parse(fragment: string): PdfFragmentSelector | null {
	return factory.createFromFragment(fragment) as PdfFragmentSelector | null;
}

const rect = (x: number, y: number, width: number, height: number): PdfRect => ({ x, y, width, height });

describe("A PDF fragment", () => {
	// Highlights are written as left, right, top, bottom, so 10,110,20,35 is x 10, y 20, width 100
	// and height 15, whereas viewrect gives width and height directly. Sides in the wrong order
	// are kept as a negative width and sorted when written. Halves are rounded up, -2.5 to -2 and
	// 2.5 to 3. A later highlight that is incomplete clears an earlier one, and a named
	// destination is written in place of the page.
	it.each<[fragment: string, written: string | null, fields?: object]>([
		["page=0", null],
		["Page=3", null],
		["page=0&nameddest=intro", "nameddest=intro", { page: null, dest: "intro" }],
		["page=-2", "page=-2", { page: -2 }],
		["page=0x10", "page=16"],
		["page=12abc&page=x", "page=12"],
		["page=3&HIGHLIGHT=1,2,3,4", "page=3&highlight=1,2,3,4"],
		["page=5&highlight=10,110,20,35", "page=5&highlight=10,110,20,35", { highlight: rect(10, 20, 100, 15) }],
		[
			"page=5&highlight=110,10,20,35",
			"page=5&highlight=10,110,20,35",
			{ highlight: rect(110, 20, -100, 15), isRange: false },
		],
		["page=5&highlight=1,2,3,4&highlight=1,2,3", "page=5", { highlight: null }],
		["page=5&highlight=1,2,px,4", "page=5", { highlight: null }],
		["page=5&highlight=-2.5,2.5,0,1.5px", "page=5&highlight=-2,3,0,2"],
		["page=2&viewrect=10,20.5,30,40", "page=2&viewrect=10,20.5,30,40", { view: rect(10, 20.5, 30, 40) }],
		["nameddest=a%26b", "nameddest=a%26b", { dest: "a&b" }],
		["nameddest=%28%25%29%C3%BC", "nameddest=(%25)%C3%BC", { dest: "(%)ü" }],
		["nameddest=%20", ""],
		["page=2&nameddest=x", "nameddest=x", { page: 2 }],
		["#page=2&other&zoom=3", "page=2"],
	])("%s is read and written as %s", (fragment, written, fields = {}) => {
		const selector = parse(fragment);
		expect(selector?.getValue() ?? null).toBe(written);
		const read = {
			page: selector?.getPageNumber(),
			dest: selector?.getNamedDest(),
			highlight: selector?.getHighlight(),
			view: selector?.getViewRect(),
			isRange: selector?.isRangeSelector(),
		};
		expect(read).toMatchObject(fields);
	});

	it("fails on malformed escapes", () => {
		// The error reaches the caller; it isn't turned into null.
		expect(() => parse("nameddest=%zz")).toThrow();
	});

	it("collapses to the corners of its highlight", () => {
		const selector = parse("page=1&highlight=10,40,20,60");
		// Left and top make the start, right and bottom the end, each as a highlight of no size.
		expect(selector?.collapseToStart().getValue()).toBe("page=1&highlight=10,10,20,20");
		expect(selector?.collapseToEnd().getValue()).toBe("page=1&highlight=40,40,60,60");
	});

	it("spans a range only between highlights in one place", () => {
		const highlighted = (pageNumber: number, highlight?: PdfRect) =>
			new PdfFragmentSelector({ pageNumber, highlight });
		const first = highlighted(4, rect(10, 10, 5, 5));
		const range = first.createRangeSelectorTo(highlighted(4, rect(30, 2, 4, 4)));
		// The smallest rectangle around both: x from 10 to 34 and y from 2 to 15.
		expect(range?.getHighlight()).toEqual(rect(10, 2, 24, 13));
		expect(first.createRangeSelectorTo(highlighted(5, rect(30, 2, 4, 4)))).toBeNull();
		expect(first.createRangeSelectorTo(highlighted(4))).toBeNull();
	});
});
