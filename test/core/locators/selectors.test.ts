/*
 * Checks how selectors are written as strings and as records, and how the factory reads both back
 * through its parsers. The string form is compact and loses extra refinements, while the record
 * form keeps them. Unreadable entries of a record list are left out without harm to their
 * neighbours. The last test pairs start and end selectors to ranges, either within one fragment or
 * as a RangeSelector.
 */
import { describe, expect, it } from "vitest";
import { UnknownFragmentSelector } from "../../../src/core/locators/FragmentSelector.ts";
import { RangeSelector } from "../../../src/core/locators/RangeSelector.ts";
import { SelectorFactory } from "../../../src/core/locators/SelectorFactory.ts";
import { RangeSelectorDataParser } from "../../../src/core/locators/selectorParsers.ts";
import { TestFragmentParser, TestFragmentSelector } from "./TestFragmentSelector.ts";

const unknown = (value: string, ...refinements: TestFragmentSelector[]) =>
	new UnknownFragmentSelector(value, "", refinements);

const factory = new SelectorFactory([
	new TestFragmentParser("test:"),
	new TestFragmentParser("joinable:"),
	new RangeSelectorDataParser(),
]);

describe("selector strings", () => {
	it.each([
		["a plain fragment", unknown("epubcfi(/4[ä])"), "epubcfi(/4[ä])"],
		[
			"refinements, of which only the first has a place",
			unknown("a", new TestFragmentSelector("test:(1,2)"), new TestFragmentSelector("test:3")),
			"selector(refinedBy=selector(type=FragmentSelector,value=test%3A%281%2C2%29),type=FragmentSelector,value=a)",
		],
		[
			"a range, collapsed",
			new RangeSelector(new TestFragmentSelector("test:1-2"), new TestFragmentSelector("test:3-ü\uD800")),
			"selector(end=selector(type=FragmentSelector,value=test%3A%C3%BC%EF%BF%BD),start=selector(type=FragmentSelector,value=test%3A1),type=RangeSelector)",
		],
	])("write %s", (_, selector, expected) => {
		expect(selector.toString()).toBe(expected);
		// The plain fragment is not read back, since neither of the two prefixes takes it.
		if (expected.startsWith("selector(")) {
			expect(factory.createFromFragment(`#${expected}`)?.toString()).toBe(expected);
		}
	});

	// Reading is lenient with empty items, a part without "=", a repeated key, whose last value
	// counts, and text after the closing bracket. It refuses a missing bracket and an unescaped
	// one within a value. A refusal shows as undefined through the optional call.
	it.each([
		["selector(type=FragmentSelector,value=abc)", "abc"],
		["state(,value=x,,value=abc,type=FragmentSelector)trailing", "abc"],
		["selector(__proto__=(a=b),type=FragmentSelector,value=abc,rest)", "abc"],
		["selector(type=FragmentSelector,value=abc", undefined],
		["selector(type=FragmentSelector,value=epubcfi(/4))", undefined],
		["selector()", undefined],
		["abc", undefined],
	])("read %s as %s", (text, expected) => {
		expect(factory.createFromFragment(text)?.toString()).toBe(expected);
	});

	it("fail on malformed escapes", () => {
		// The error leaves the selector factory as it is; LocatorFactory turns it into an error
		// result.
		expect(() => factory.createFromFragment("selector(type=%E4)")).toThrow(URIError);
	});
});

describe("selector records", () => {
	it("keep all refinements", () => {
		const selector = unknown("a", new TestFragmentSelector("test:1"), new TestFragmentSelector("test:2"));
		const json = selector.toJSON();
		expect(JSON.stringify(json)).toBe(
			'{"refinedBy":[{"type":"FragmentSelector","value":"test:1"},{"type":"FragmentSelector","value":"test:2"}],"type":"FragmentSelector","value":"a"}',
		);
		// Null and the unknown type vanish from the result, and the good record beside them
		// survives.
		const read = factory.createFromSelectorData([json, null, { type: "Other" }]);
		expect(read.map((each) => each.toJSON())).toEqual([json]);
	});

	it("are read by the parser that they conform to, then by any that takes the value", () => {
		// An empty prefix accepts any value, so both parsers take "abc". General stands first to
		// show that order alone does not decide.
		const general = new TestFragmentParser("", "urn:general");
		const special = new TestFragmentParser("a", "urn:special");
		const parsed: string[] = [];
		for (const parser of [general, special]) {
			parser.parseFragment = (value) => {
				parsed.push(parser.getFragmentSpecificationIri());
				return unknown(value);
			};
		}
		const both = new SelectorFactory([general, special]);
		// "urn:special" picks the second parser by its iri. An iri that nobody has, or none, falls
		// back to the first parser accepting the value, which is general.
		for (const conformsTo of ["urn:special", "urn:other", undefined]) {
			both.createFromSelectorData({ type: "FragmentSelector", value: "abc", conformsTo });
		}
		expect(parsed).toEqual(["urn:special", "urn:general", "urn:general"]);
	});

	it("keep a fragment that nobody can read", () => {
		const [selector] = factory.createFromSelectorData({
			type: "FragmentSelector",
			value: "t=10",
			conformsTo: "urn:media",
		});
		// No prefix fits "t=10", so the value and its specification are kept unread and can be
		// written again unchanged. A record without a value gives no selector at all.
		expect(selector).toBeInstanceOf(UnknownFragmentSelector);
		expect((selector as UnknownFragmentSelector).getFragmentSpecificationIri()).toBe("urn:media");
		expect(String(selector)).toBe("t=10");
		expect(factory.createFromSelectorData({ type: "FragmentSelector" })).toEqual([]);
	});

	it("give ranges only where the format wants them", () => {
		const range = new RangeSelector(new TestFragmentSelector("test:1"), new TestFragmentSelector("test:2"));
		expect(factory.createFromSelectorData(range.toJSON()).map(String)).toEqual([String(range)]);
		// A text in place of the end record spoils the whole range rather than leaving half of
		// one. Without a parser for range data, as in the next check, even a valid record is
		// passed over.
		expect(factory.createFromSelectorData({ ...range.toJSON(), end: "test:2" })).toEqual([]);
		expect(new SelectorFactory([]).createFromSelectorData(range.toJSON())).toEqual([]);
	});
});

it("joins start and end selectors to ranges", () => {
	const join = (starts: string[], ends: string[]) =>
		factory
			.createRangeSelectors(
				starts.map((value) => new TestFragmentSelector(value)),
				ends.map((value) => new TestFragmentSelector(value)),
			)
			.map((range) => `${range.getType()} ${range.collapseToStart()} ${range.collapseToEnd()}`);
	// "joinable:1" makes its own range "joinable:1-3", which collapses to the two texts shown.
	// "test:2" cannot do so and gets a RangeSelector.
	expect(join(["joinable:1", "test:2"], ["test:3", "test:4"])).toEqual([
		"FragmentSelector joinable:1 joinable:3",
		"RangeSelector test:2 test:3",
	]);
	expect(join(["test:1"], [])).toEqual([]);
	const range = new RangeSelector(unknown("1"), unknown("2"));
	// An end that is itself a range counts by its end point, hence "2" and not "1". Equal ends are
	// not merged: two go in and two ranges come out.
	expect(factory.createRangeSelectors([unknown("0")], [range, range]).map(String)).toEqual([
		String(new RangeSelector(unknown("0"), unknown("2"))),
		String(new RangeSelector(unknown("0"), unknown("2"))),
	]);
});
