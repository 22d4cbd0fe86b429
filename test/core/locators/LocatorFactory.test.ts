/*
 * Follows locators from outside data to Locator objects and back to text, JSON, URLs and
 * annotation records. The factory splits off the fragment, resolves the source against a base URL
 * and lets the selector parsers read the rest. A parse returns either a locator or an error, with
 * null in the other place, and a refused input is logged once. Links and range locators go through
 * methods of their own with slightly different rules.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { Locator } from "../../../src/core/locators/Locator.ts";
import { LocatorFactory } from "../../../src/core/locators/LocatorFactory.ts";
import { SelectorFactory } from "../../../src/core/locators/SelectorFactory.ts";
import { RangeSelectorDataParser } from "../../../src/core/locators/selectorParsers.ts";
import { Logger } from "../../../src/core/logging/Logger.ts";
import { URL } from "../../../src/core/url/URL.ts";
import { TestFragmentParser, TestFragmentSelector } from "./TestFragmentSelector.ts";

/**
 * Fragments such as "top" match neither parser, which the cases below use for fragments that
 * nobody can read.
 */
const factory = new LocatorFactory(
	new SelectorFactory([new TestFragmentParser("test:"), new RangeSelectorDataParser()]),
);
/**
 * Silences the log while recording its calls. They are cleared before each test, so that a count
 * belongs to one input.
 */
const logError = vi.spyOn(Logger, "logError").mockImplementation(() => {});
beforeEach(() => logError.mockClear());

const selectors = ["test:1", "test:2"].map((value) => new TestFragmentSelector(value));
const locator = new Locator("https://h/a", selectors);

it("writes all its forms", () => {
	expect(JSON.stringify(locator)).toBe('{"sourceUrl":"https://h/a","selectors":["test:1","test:2"]}');
	// Text and URL forms have room for the first selector alone, while the JSON form keeps both.
	// toString() takes any source, even the relative "b"; toUrl() needs an absolute one and throws
	// otherwise.
	expect([String(locator), locator.toString("b"), String(locator.toUrl("x:y"))]).toEqual([
		"https://h/a#test:1",
		"b#test:1",
		"x:y#test:1",
	]);
	expect(new Locator("https://h/a", []).toString()).toBe("https://h/a");
	expect(new Locator("https://h/a", []).toLegacyAnnotationTarget()).toEqual({ id: "https://h/a" });
	expect(() => locator.toUrl("relative")).toThrow(TypeError);
});

describe("parse", () => {
	// Runs after each case of this block, so an input that is read well but still logs an error
	// fails its test.
	afterEach(() => expect(logError).not.toHaveBeenCalled());

	// The columns are a title, the input, the expected source and the expected selectors. A
	// fragment in the "id" wins even when no parser reads it: "#top" leaves an empty list although
	// the record also has a selector for "test:1".
	it.each<[string, unknown, string, string[]]>([
		["a locator", locator, "https://h/a", ["test:1", "test:2"]],
		["its JSON form", locator.toJSON(), "https://h/a", ["test:1", "test:2"]],
		["its text form", locator.toString(), "https://h/a", ["test:1"]],
		["a URL", new URL("https://h/a?q#test:1"), "https://h/a?q", ["test:1"]],
		["a relative text", "c#test:1", "https://h/b/c", ["test:1"]],
		["a fragment that nobody reads", "https://h/a#top", "https://h/a", []],
		["a web annotation's resource", locator.toWebAnnotationResource(), "https://h/a", ["test:1"]],
		[
			"a web annotation's specific resource",
			locator.toWebAnnotationSpecificResource(),
			"https://h/a",
			["test:1", "test:2"],
		],
		["a legacy target", locator.toLegacyAnnotationTarget(), "https://h/a", ["test:1"]],
		[
			"a fragment, which outranks the selector of its record",
			{ id: "https://h/a#top", selector: selectors[0]?.toJSON() },
			"https://h/a",
			[],
		],
		["a selector alone", { selector: selectors[1]?.toJSON() }, "https://h/b/", ["test:2"]],
		["a list with other things", { sourceUrl: "x:y", selectors: [1, "top", "test:3"] }, "x:y", ["test:3"]],
	])("reads %s", (_, input, sourceUrl, expected) => {
		const { locator: parsed, error } = factory.parse(input, "https://h/b/");
		expect([error, parsed?.toJSON()]).toEqual([null, { sourceUrl, selectors: expected }]);
	});

	// Reading and writing must be exact inverses here: the escapes of the first text come back
	// unchanged, and "=", "&" and commas of the second do not become escaped.
	it.each([
		"selector(end=selector(type=FragmentSelector,value=test%3A%28%25%26%C3%BC),start=selector(type=FragmentSelector,value=test%3A1),type=RangeSelector)",
		"test:page=2&rect=1,2,3",
	])("gives a text back as it was: %s", (fragment) => {
		expect(String(factory.parse(`https://h/a#${fragment}`).locator)).toBe(`https://h/a#${fragment}`);
	});
});

// The columns are the input, the base URL and the message after its prefix. "%E4" is no complete
// UTF-8 sequence, so decoding it fails; in a text this is reported as INVALID_URL, in the "id" of
// a record as INVALID_LOCATOR_DATA.
it.each<[unknown, string | undefined, string]>([
	["a", undefined, "INVALID_URL :: a"],
	["x:y#selector(a=%E4)", undefined, "INVALID_URL :: x:y#selector(a=%E4)"],
	[{ sourceUrl: "a", selectors: [] }, "x:y", 'INVALID_LOCATOR_DATA :: Invalid "sourceUrl": a'],
	[
		{ sourceUrl: "x:y", selectors: ["selector(a=%E4)"] },
		"",
		'INVALID_LOCATOR_DATA :: Invalid "sourceUrl": x:y',
	],
	[{ source: "a" }, "x:y", 'INVALID_LOCATOR_DATA :: Invalid "source": a'],
	[{ id: "a" }, "x:y", 'INVALID_LOCATOR_DATA :: Invalid "id": a'],
	[{ id: "x:y#selector(a=%E4)" }, "", "INVALID_LOCATOR_DATA :: URIError: URI malformed"],
	[{ sourceUrl: "x:y", selectors: "" }, "x:y", 'INVALID_LOCATOR_DATA :: Missing "source" or "id"'],
	[{ selector: {} }, undefined, 'INVALID_LOCATOR_DATA :: Missing "source" or "id"'],
	[{ selector: {} }, "a", "INVALID_URL :: Invalid baseUrl: a"],
	[undefined, "x:y", "INVALID_LOCATOR_DATA :: Must be an object or string. Got: undefined"],
	[[], "x:y", "INVALID_LOCATOR_DATA :: Must be an object or string. Got: object"],
])("refuses %j against %s, and logs it once", (input, baseUrl, message) => {
	const { locator: parsed, error } = factory.parse(input, baseUrl);
	expect([parsed, error?.message]).toEqual([null, `[core.locator] ${message}`]);
	expect(logError.mock.calls).toEqual([[error]]);
});

// Unlike parse(), which drops an unreadable fragment, parseLink() keeps it as a selector, with
// "%20" still escaped. A bare "#" adds no selector.
it("keeps the fragment of a link that no parser reads", () => {
	expect(factory.parseLink("https://web.test/a#b%20c")?.toJSON().selectors).toEqual(["b%20c"]);
	expect(factory.parseLink(new URL("https://web.test/a#test:1"))?.toJSON().selectors).toEqual(["test:1"]);
	expect(factory.parseLink("https://web.test/a#")?.toJSON().selectors).toEqual([]);
});

it("joins two locators to a range and collapses it again", () => {
	const at = (value: string, sourceUrl = "x:y") => new Locator(sourceUrl, [new TestFragmentSelector(value)]);
	// createRangeLocator() returns a pair of locator and error as parse() does. Should the locator
	// be null, the checks below compare null with a text and fail.
	const { locator: range } = factory.createRangeLocator(at("test:1"), at("test:2"));
	expect(range && String(factory.collapseRangeLocatorToStart(range))).toBe("x:y#test:1");
	expect(range && String(factory.collapseRangeLocatorToEnd(range))).toBe("x:y#test:2");
	expect(factory.createRangeLocator(at("test:1"), at("test:2", "x:z")).error?.message).toBe(
		"[core.locator] INVALID_URL :: startLocator and endLocator have different sourceUrls.",
	);
	expect(factory.createRangeLocator(at("test:1"), new Locator("x:y", [])).error?.message).toBe(
		"[core.locator] UNABLE_TO_CREATE_RANGE_SELECTORS :: Unable to create rangeSelectors",
	);
	// The two refusals above come back as errors but are not logged, in contrast to those of
	// parse().
	expect(logError).not.toHaveBeenCalled();
});
