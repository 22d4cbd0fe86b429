/*
 * Tests CFI selectors the way locators use them: joining two into a range, collapsing a range to
 * one end, and writing them into records and URLs. The selectors come from `parse`, which throws
 * where the parser returns none, so the tests needn't handle null.
 */
import { describe, expect, it } from "vitest";
import { EpubCfiFragmentSelectorParser } from "../../../src/containers/epubcfi/EpubCfiFragmentSelectorParser.ts";
import { UnknownFragmentSelector } from "../../../src/core/locators/FragmentSelector.ts";
import { LocatorFactory } from "../../../src/core/locators/LocatorFactory.ts";
import { SelectorFactory } from "../../../src/core/locators/SelectorFactory.ts";

function parse(text: string) {
	const selector = new EpubCfiFragmentSelectorParser().parseFragment(text);
	if (!selector) {
		throw new Error(`no selector for ${text}`);
	}
	return selector;
}

describe("a range from one CFI to another", () => {
	// The common beginning becomes the parent path: `/6/4!…` and `/6/8!…` share `/6`, and the rest
	// forms the two ends. If all steps agree, the offsets alone remain, as in `/1,:3,:5`. A step
	// with an id differs from the same step without one. From two ranges, the start of the first
	// and the end of the second are used.
	const cases: [start: string, end: string, range: string][] = [
		["/6/4!/4/2/1:3", "/6/4!/4/6/1:5", "/6/4!/4,/2/1:3,/6/1:5"],
		["/6/4!/4/2/1:3", "/6/8!/4/2/1:5", "/6,/4!/4/2/1:3,/8!/4/2/1:5"],
		["/6/4!/4/2", "/6/4!/4/2/1:5", "/6/4!/4/2,,/1:5"],
		["/6/4!/4/2/1:3", "/6/4!/4/2/1:5", "/6/4!/4/2/1,:3,:5"],
		["/6/4!/0", "/6/4!/4/2/1:9", "/6/4,!/0,!/4/2/1:9"],
		["/6/4[a]!/4", "/6/4!/4", "/6,/4[a]!/4,/4!/4"],
		["/6/4", "/6/4!/4", "/6/4,,!/4"],
		["/6/4!/4,/2/1:1,/3:4", "/6/4!/4,/8/1:2,/10/1:6", "/6/4!/4,/2/1:1,/10/1:6"],
		["/6/4!/4/2/1:3[;s=a]", "/6/4!/4/2/1:3[;s=a]", "/6/4!/4/2/1:3[;s=a]"],
		["/6/4!/4/2~1@2:3", "/6/4!/4/2~1@2:4", "/6/4!/4/2,~1@2:3,~1@2:4"],
	];
	it.each(cases)("%s to %s is %s", (start, end, range) => {
		const selector = parse(`epubcfi(${start})`).createRangeSelectorTo(parse(`epubcfi(${end})`));
		expect(selector?.getValue()).toBe(`epubcfi(${range})`);
		// Equal ends give a plain position, not a range with empty ends.
		expect(selector?.isRangeSelector()).toBe(start !== end);
	});

	it("needs two CFIs", () => {
		expect(
			parse("epubcfi(/4)").createRangeSelectorTo(new UnknownFragmentSelector("page=1", "", [])),
		).toBeNull();
	});
});

it("collapses ranges without changing them, and leaves positions as they are", () => {
	const range = parse("epubcfi(/6/4!/4/10,/2/1:1,/3:4)");
	expect(range.collapseToStart().getValue()).toBe("epubcfi(/6/4!/4/10/2/1:1)");
	expect(range.collapseToEnd().getValue()).toBe("epubcfi(/6/4!/4/10/3:4)");
	expect(range.toJSON()).toEqual({ type: "FragmentSelector", value: "epubcfi(/6/4!/4/10,/2/1:1,/3:4)" });
	expect(parse("epubcfi(/4/2/1,:3,:7)").collapseToStart().getValue()).toBe("epubcfi(/4/2/1:3)");
	// The end of the range is missing, so this counts as a position and collapsing returns the
	// same object.
	const position = parse("epubcfi(/4,/2)");
	expect(position.collapseToStart()).toBe(position);
});

it("keeps the letters of an id in a locator's record, while its text form is a URL", () => {
	const factory = new LocatorFactory(new SelectorFactory([new EpubCfiFragmentSelectorParser()]));
	const record = { sourceUrl: "urn:book", selectors: ["epubcfi(/6/4!/4[süd]/1:3)"] };
	const locator = factory.parse(record).locator;
	expect(locator?.toJSON()).toEqual(record);
	// `ü` is written as its UTF-8 bytes `%C3%BC`. Parsing this form and writing it again must not
	// encode the percent signs a second time.
	const encoded = "urn:book#epubcfi(/6/4!/4[s%C3%BCd]/1:3)";
	expect(String(factory.parse(String(locator)).locator)).toBe(encoded);
	expect(String(factory.parse(encoded).locator)).toBe(encoded);
});
