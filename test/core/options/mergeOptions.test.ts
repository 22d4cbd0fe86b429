/*
 * Checks how a host's partial options are laid over complete ones. Records merge key by key, lists
 * are replaced as a whole, and unset keys leave the default in place. Changing options later takes
 * two merges, one over the current values and one over the defaults.
 */
import { expect, it } from "vitest";
import { copyOptions, mergeOptions } from "../../../src/core/options/mergeOptions.ts";

interface Options {
	margin?: { left: number; right: number } | null;
	urls?: string[] | null;
	zoom?: number;
	onChange?: () => void;
}

const defaults: Options = { margin: { left: 1, right: 2 }, urls: ["a", "b"], zoom: 3 };

// Null replaces a list, but a record such as margin has to stay a record, so null is skipped
// there, as is a value of the wrong kind.
it.each<[string, Parameters<typeof mergeOptions<Options>>[0], Options]>([
	["nothing", undefined, defaults],
	["a nested key", { margin: { left: 9 } }, { ...defaults, margin: { left: 9, right: 2 } }],
	["a list, which replaces the whole list", { urls: ["c"] }, { ...defaults, urls: ["c"] }],
	["null over a value, which replaces", { urls: null }, { ...defaults, urls: null }],
	["null over a record, which is skipped", { margin: null }, defaults],
	[
		"a mistaken value over a record or a list, which is skipped",
		{ margin: "wide", urls: 5 } as never,
		defaults,
	],
	["an unset key, which is skipped", { zoom: undefined, margin: { left: undefined } }, defaults],
])("merges %s", (_, given, expected) => {
	expect(mergeOptions(given, defaults)).toEqual(expected);
	// The rows share one defaults object; a merge that wrote into it would change the results of
	// later rows.
	expect(defaults).toEqual({ margin: { left: 1, right: 2 }, urls: ["a", "b"], zoom: 3 });
});

it("brings back the default of a key that is set to undefined", () => {
	const current: Options = { margin: { left: 7, right: 8 }, urls: [], zoom: 9 };
	// The third argument lets undefined overwrite a current value, which the second merge then
	// fills from the defaults. So margin.right goes from 8 through undefined to 2, while left
	// keeps 7 and the empty list stays empty.
	const setTo = (given: Parameters<typeof mergeOptions<Options>>[0]) =>
		mergeOptions(mergeOptions(given, current, true), defaults);
	expect(setTo({ margin: { right: undefined }, zoom: undefined })).toEqual({
		margin: { left: 7, right: 2 },
		urls: [],
		zoom: 3,
	});
	expect(setTo({ margin: null }).margin).toEqual(defaults.margin);
});

it("copies records and lists, and shares everything else", () => {
	const onChange = () => {};
	const date = new Date(0);
	const original = { list: [{ a: 1 }], onChange, date };
	const copy = copyOptions(original);
	expect(copy).toEqual(original);
	expect(copy.list[0]).not.toBe(original.list[0]);
	expect([copy.onChange, copy.date]).toEqual([onChange, date]);
	// toEqual() would accept an equal copy of the date, so identity is checked separately.
	expect(copy.date).toBe(date);
});

it("keeps a host's JSON away from prototypes", () => {
	// JSON.parse() creates "__proto__" as an ordinary own key, unlike an object literal. Merging
	// it by plain assignment would replace a prototype, and "admin" would then be readable as an
	// inherited true.
	const given = JSON.parse('{"__proto__": {"admin": true}, "margin": {"__proto__": {"left": 5}}}');
	const merged = mergeOptions<Options & { admin?: boolean }>(given, {});
	expect([merged.admin, merged.margin?.left]).toEqual([undefined, undefined]);
});
