/*
 * Checks how CSS colours are read, written and converted to RGB, with fixed cases and, if the
 * sample file exists, with a public list of hsl() colours.
 */
import { existsSync, readFileSync } from "node:fs";
import { describe, expect, it } from "vitest";
import { CssColor, parseCssColor, parseHexColor } from "../../../../src/epub/documents/css/CssColor.ts";

describe("parseCssColor", () => {
	// Channels are clamped, so 300 becomes 255 and -5 becomes 0. Hues wrap, so -90 becomes 270. A
	// partial alpha is dropped here.
	it.each([
		["rgb(255, 0, 0)", "rgb(255, 0, 0)"],
		["RGB(100%, 50%, 0%)", "rgb(255, 127.5, 0)"],
		["rgb(300 -5 0 / 20%)", "rgb(255, 0, 0)"],
		["rgba(10, 20, 30, 0.5)", "rgb(10, 20, 30)"],
		["hsl(0.5turn, 0.5, 50%)", "hsl(180, 50%, 50%)"],
		["hsl(-90, 10%, 10%)", "hsl(270, 10%, 10%)"],
		["#fff", "rgb(255, 255, 255)"],
		["#ffffff80", "rgb(255, 255, 255)"],
		["RebeccaPurple", "rgb(102, 51, 153)"],
	])("reads %s", (text, color) => {
		expect(String(parseCssColor(text))).toBe(color);
	});

	// A fully transparent colour counts as none. "constructor" is here because plain objects
	// inherit a member of that name.
	it.each([
		"",
		" red",
		"rgba(0, 0, 0, 0)",
		"transparent",
		"inherit",
		"initial",
		"constructor",
		"rgb(1, 2)",
		"rgb(1deg, 2, 3)",
		"#ff",
		"12px",
		// A host's palette that lacks a colour.
		undefined as never,
	])("finds no visible colour in %j", (text) => {
		expect(parseCssColor(text)).toBeNull();
	});
});

describe("CssColor", () => {
	it("writes its alpha", () => {
		// The last two digits are the alpha: 0x80 is 128, and 128 / 255 rounds to 0.502.
		expect(String(parseHexColor("0a141e80"))).toBe("rgba(10, 20, 30, 0.502)");
		expect(String(CssColor.fromHsl(10, 20, 30, 0.5))).toBe("hsla(10, 20%, 30%, 0.5)");
		expect(String(CssColor.fromRgb(1, 2, 3, 0))).toBe("transparent");
	});
});

const publicTests = "samples/css/color_hsl_3.json";

describe.skipIf(!existsSync(publicTests))("the public tests of hsl()", () => {
	it("agree with the conversion to RGB", () => {
		const list = JSON.parse(readFileSync(publicTests, "utf8"));
		let compared = 0;
		// The list alternates between an input and its expected result.
		for (let index = 0; index < list.length; index += 2) {
			const color = parseCssColor(list[index]);
			const expected = /^rgb\((\d+), (\d+), (\d+)\)$/.exec(list[index + 1] ?? "");
			if (color && expected) {
				expect(color.toRgb().map(Math.round), list[index]).toEqual(expected.slice(1).map(Number));
				compared++;
			}
		}
		// Pairs with an alpha are skipped above, so this makes sure that enough were left to
		// compare.
		expect(compared).toBeGreaterThan(50);
	});
});
