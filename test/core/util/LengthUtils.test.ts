/*
 * Checks the conversion of lengths to CSS pixels, with a stubbed device pixel ratio of 3.
 */
import { expect, it, vi } from "vitest";
import { type LengthUnit, LengthUtils } from "../../../src/core/util/LengthUtils.ts";

it.each([
	["CSS_PIXELS", 1.5, 1.5],
	["PERCENT", 50, 167],
	["DEVICE_PIXELS", 9.5, 10 / 3],
	["EM", 2, Number.NaN],
])("converts %s", (unit, value, expected) => {
	vi.stubGlobal("window", { devicePixelRatio: 3 });
	const length = { value, unit: unit as LengthUnit };
	// 50 percent of 333 is 166.5, rounded to 167. Device pixels are rounded first: 9.5 becomes 10,
	// then 10 / 3.
	expect(LengthUtils.getLengthAsCssPixels(length, 333)).toBe(expected);
	vi.unstubAllGlobals();
});
