/*
 * Follows PDF locators to their places and back. Fragments go through a shared publication of ten
 * pages, each 600 by 800, and write() turns the resulting location into a short text to compare.
 * The tests also cover what is refused, how locations are ordered and joined, and which outline
 * entries surround them. The tests only read from the shared publication, so their order doesn't
 * matter.
 */
import { describe, expect, it } from "vitest";
import { PdfContentLocation } from "../../src/pdf/location/PdfContentLocation.ts";
import { createReader } from "./createReader.ts";

const { reader } = createReader({
	destinations: { chapter: [{ num: 4, gen: 0 }], broken: ["x"] },
	outline: [
		{ title: "Start", dest: [0] },
		{ title: "Middle", dest: [{ num: 4, gen: 0 }] },
		{ title: "End", dest: [9] },
	],
});

/**
 * The inner fragments contain "=", "&" and commas, which also structure the selector around them,
 * so they must be encoded.
 */
const range = (start: string, end: string) =>
	`selector(end=selector(type=FragmentSelector,value=${encodeURIComponent(end)}),` +
	`start=selector(type=FragmentSelector,value=${encodeURIComponent(start)}),type=RangeSelector)`;

const fetch = (fragment: string) => reader.fetchContentLocation(`#${fragment}`);

/** Pages are counted from 1: "2:10,20-110,35". */
function write(location: PdfContentLocation): string {
	const start = location.getStart();
	const end = location.getEnd();
	const place = `${start.pageIndex + 1}:${start.point.x},${start.point.y}`;
	const pages = location.getReaderDocuments().map((document) => document.getIndexInSpine() + 1);
	// A location without an end is a single point. The brackets list the pages it touches.
	return `${place}${end ? `-${end.pageIndex + 1}:${end.point.x},${end.point.y}` : ""} [${pages}]`;
}

describe("A PDF locator", () => {
	// A highlight is left, right, top, bottom, so 10,110,20,35 runs from 10,20 to 110,35, and one
	// without extent has no end. The end page of a range is excluded: up to page 5 means up to the
	// corner of page 4, and page 11 is allowed as the end behind the last page. In the last case
	// the end 5,20 lies left of the start and its x is raised to 9. Where the selector is null, it
	// isn't compared.
	it.each([
		["page=2", "2:0,0 [2]", "page=2"],
		["page=2&highlight=10,110,20,35", "2:10,20-2:110,35 [2]", "page=2&highlight=10,110,20,35"],
		["page=2&highlight=10,10,20,20", "2:10,20 [2]", "page=2&highlight=10,10,20,20"],
		["page=1&highlight=-5,-5,700,700", "1:0,700 [1]", "page=1&highlight=0,0,700,700"],
		["nameddest=chapter", "5:0,0 [5]", "nameddest=chapter"],
		[
			range("page=2", "page=5"),
			"2:0,0-4:600,800 [2,3,4]",
			range("page=2", "page=4&highlight=600,600,800,800"),
		],
		[range("page=9", "page=11"), "9:0,0-10:600,800 [9,10]", null],
		[range("page=3", "page=4&highlight=5,5,6,6"), "3:0,0-4:5,6 [3,4]", null],
		[range("page=3&highlight=9,9,9,9", "page=3&highlight=5,5,20,20"), "3:9,9-3:9,20 [3]", null],
	])("%s leads to %s", async (fragment, place, selector) => {
		const location = await fetch(fragment);
		expect(write(location)).toBe(place);
		if (selector !== null) {
			expect(String(location.getLocator().getSelectors()[0])).toBe(selector);
		}
	});

	// As an end, page 11 was still accepted above; 12 is one too many.
	it.each([
		["page=11", "INVALID_LOCATOR", "Page number out of range: page=11"],
		["page=-2", "INVALID_LOCATOR", "Page number out of range: page=-2"],
		[range("page=2", "page=12"), "INVALID_LOCATOR", /^End page number out of range: selector\(/],
		[range("page=5", "page=2"), "INVALID_LOCATOR", /^End page number must be greater than start number: /],
		["nameddest=missing", "UNKNOWN_DEST_ARRAY_FORMAT", "Invalid destination: null"],
		["nameddest=broken", "UNKNOWN_DEST_ARRAY_FORMAT", 'Invalid destination: "x"'],
		["other=1", "UNSUPPORTED_PDF_SELECTOR", "Invalid pdf fragment selector. page or nameddest required"],
	])("%s is refused as %s", async (fragment, errorType, errorMessage) => {
		await expect(fetch(fragment)).rejects.toMatchObject({
			errorType,
			errorMessage: errorMessage instanceof RegExp ? expect.stringMatching(errorMessage) : errorMessage,
		});
	});

	it("names its documents before the pages are looked at", async () => {
		const unresolved = await reader.fetchUnresolvedContentLocation(`#${range("page=2", "page=5")}`);
		// Indexes count from 0, so these are pages 2 to 4. The excluded end page is left out
		// already at this stage.
		expect(unresolved.getReaderDocuments().map((document) => document.getIndexInSpine())).toEqual([1, 2, 3]);
	});
});

describe("PDF locations", () => {
	it("begin with the first of their lines and end behind all of them", async () => {
		const selectors = ["page=2&highlight=300,400,10,20", "page=2&highlight=5,90,20,30"];
		const lines = await reader.fetchContentLocation({ sourceUrl: reader.getDefaultLocatorUrl(), selectors });
		// The end combines the largest right edge, 400 from the first line, with the lowest
		// bottom, 30 from the second. Ending at 90,30 would leave out part of the first line.
		expect(write(lines)).toBe("2:300,10-2:400,30 [2]");
		expect(String(lines.collapseToEnd().getLocator().getSelectors())).toBe("page=2&highlight=400,400,30,30");
		expect(lines.intersects(await fetch("page=2&highlight=5,90,20,30"))).toBe(true);
		const starts = reader.getLocatorFactory().collapseRangeLocatorToStart(lines.getLocator());
		expect(write(await reader.fetchContentLocation(starts))).toBe("2:300,10 [2]");
	});

	it("are ordered by page, line and column, the end of a range excluded", async () => {
		const [a, b, later] = await Promise.all([
			fetch("page=2&highlight=50,50,10,10"),
			fetch("page=2&highlight=10,10,20,20"),
			fetch("page=3"),
		]);
		const span = a.createRangeTo(b);
		// The line counts before the column: a is further right, 50 against 10, but higher up, 10
		// against 20.
		expect(a.isBefore(b)).toBe(true);
		expect(span.contains(a)).toBe(true);
		expect(span.contains(b)).toBe(false);
		expect(span.isBefore(b)).toBe(true);
		expect(span.intersects(a)).toBe(true);
		expect(later.isAfter(span)).toBe(true);
		// A single point contains itself, although a range doesn't contain its end.
		expect(a.contains(a)).toBe(true);
		expect(a.createRangeTo(a)).toBe(a);
		// Starts where the span starts and ends at the very top of page 3, so page 3 is not among
		// its documents.
		expect(write(span.createRangeTo(later))).toBe("2:50,10-3:0,0 [2]");
		expect(() => later.createRangeTo(a)).toThrow(/INCOMPATIBLE_END_LOCATION.*page=3 endLocation: page=2/);
	});

	it("of two publications have nothing in common", async () => {
		// The same fragment in a second publication, so the difference can't come from the place.
		const other = await createReader().reader.fetchContentLocation("#page=2");
		const location = await fetch("page=2");
		for (const operation of ["equals", "contains", "intersects", "isAfter", "isBefore"] as const) {
			expect(location[operation](other)).toBe(false);
		}
		expect(() => location.createRangeTo(other)).toThrow(/different ReaderPublication instance/);
	});

	it("find the entries of the outline around them", async () => {
		const location = await fetch("page=7");
		const find = async (greedy: boolean) => {
			const references = await location.fetchNavigationItemReferences({ greedy });
			return [references.getItemsBefore(), references.getItemsInRange(), references.getItemsAfter()].map(
				(items) => items.map((item) => item.getNavigationItem().getTextContent()).join(),
			);
		};
		// The outline has entries on pages 1, 5 and 10. Page 7 has none of its own; the greedy
		// search counts Middle, the nearest before it, as in range, and Start moves up to be the
		// one before.
		expect(await find(false)).toEqual(["Middle", "", "End"]);
		expect(await find(true)).toEqual(["Start", "Middle", "End"]);
	});

	it("outside their page are moved to its edge, with a locator to match", () => {
		const start = { pageIndex: 0, pageSize: { width: 612, height: 792 }, point: { x: -5, y: 700 } };
		const [document] = reader.getSpine();
		const locator = document?.getLocator();
		// Built directly, with the locator of the whole document. The x of -5 becomes 0, and the
		// location then reports a locator for the moved point instead of the one passed in.
		const location = locator && new PdfContentLocation(locator, reader, reader.getSpine(), start, null);
		expect(location && write(location)).toBe("1:0,700 [1]");
		expect(String(location?.getLocator().getSelectors())).toBe("page=1&highlight=0,0,700,700");
	});
});
