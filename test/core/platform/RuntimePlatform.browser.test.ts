/*
 * Asks a real browser which CSS declarations it supports.
 */
import { expect, it } from "vitest";
import { RuntimePlatform } from "../../../src/core/platform/RuntimePlatform.ts";

it.each([
	["display", "flex", true],
	["display", "nonsense", false],
	["no-such-property", "flex", false],
	["color", "RED", false],
])("supports %s: %s: %s", (property, value, expected) => {
	expect(RuntimePlatform.isCssDeclarationSupported(property, value)).toBe(expected);
	// The second call must agree with the first, even if the answer was remembered in between.
	expect(RuntimePlatform.isCssDeclarationSupported(property, value)).toBe(expected);
});
