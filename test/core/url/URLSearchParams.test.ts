/*
 * Checks how URLSearchParams reads and writes query texts, which kinds of input it copies, and how
 * its list behaves when it is changed, also in the middle of a walk.
 */
import { describe, expect, it } from "vitest";
import { URLSearchParams } from "../../../src/core/url/URLSearchParams.ts";

describe("URLSearchParams", () => {
	it.each([
		["?a=1&&b=2+3&c", "a=1&b=2+3&c="],
		["??a=%41%zz%C3", "%3Fa=A%25zz%EF%BF%BD"],
		["a=b=c&=", "a=b%3Dc&="],
		["a=!'()*-._~ä", "a=%21%27%28%29*-._%7E%C3%A4"],
		["", ""],
	])("reads %s and writes %s", (text, written) => {
		// "%zz" is no escape and stays as text, so its percent sign is written as %25. A lone %C3
		// is incomplete UTF-8 and becomes U+FFFD, written as %EF%BF%BD.
		expect(new URLSearchParams(text).toString()).toBe(written);
	});

	it("copies lists, maps, records and other parameters", () => {
		const pairs = [
			["a", "1"],
			["b", "\ud800"],
		] as const;
		const copies = [pairs, new Map(pairs), Object.fromEntries(pairs), new URLSearchParams(pairs)];
		for (const init of copies) {
			expect([...new URLSearchParams(init)]).toEqual([
				["a", "1"],
				["b", "\ufffd"],
			]);
		}
		expect(() => new URLSearchParams([["a"]])).toThrow(TypeError);
		expect([...new URLSearchParams(undefined)]).toEqual([]);
		// Libraries pass what they pass to the platform's class.
		expect(String(new URLSearchParams({ a: undefined as unknown as string }))).toBe("a=undefined");
	});

	it("sets, deletes and sorts", () => {
		const params = new URLSearchParams("b=1&a=2&b=0&c=3");
		// The sort is by name only and stable: b=1 stays before b=0.
		params.sort();
		expect(params.toString()).toBe("a=2&b=1&b=0&c=3");
		expect(params.getAll("b")).toEqual(["1", "0"]);
		// Replaces the first b in its place and drops the second, whereas the unknown d goes to
		// the end.
		params.set("b", "9");
		params.set("d", "4");
		params.delete("a");
		expect(params.toString()).toBe("b=9&c=3&d=4");
		expect([params.get("a"), params.get("b"), params.has("c")]).toEqual([null, "9", true]);
	});

	it("walks the live list, and copies of names and values", () => {
		const params = new URLSearchParams("a=1&b=2&c=3");
		const names = params.keys();
		const seen: string[] = [];
		params.forEach((value, name) => {
			seen.push(name + value);
			// The walk goes by position. Deleting b during the first step moves c to position 1,
			// so b is not visited.
			params.delete("b");
		});
		params.append("d", "4");
		expect(seen).toEqual(["a1", "c3"]);
		expect([...names]).toEqual(["a", "b", "c"]);
	});
});
