/*
 * Checks what the version parser accepts, how it writes the result, and how versions compare.
 */
import { expect, it } from "vitest";
import { parseVersion, type Version } from "../../src/core/Version.ts";

// Missing numbers become 0, and a malformed pre-release is dropped without losing the build part
// behind it.
it.each([
	["1.2", "1.2.0"],
	[" 16 ", "16.0.0"],
	["1.2.3-beta.2+build7", "1.2.3-beta.2+build7"],
	["1.2.3+a-b", "1.2.3+a-b"],
	["1.2.3-be_ta", "1.2.3"],
	["1.2.3-be_ta+7", "1.2.3+7"],
	["1.2.3.4", "1.2.3"],
	["v1", undefined],
	["", undefined],
])("reads %j as %s", (text, expected) => {
	expect(parseVersion(text)?.toString()).toBe(expected);
});

it("orders versions", () => {
	const ordered = [
		"1.2.3-1",
		"1.2.3-2",
		"1.2.3-10",
		"1.2.3-alpha",
		"1.2.3-alpha.1",
		"1.2.3-alpha.beta",
		"1.2.3",
		"1.9.9",
		"1.10.0",
		"2",
	];
	const compare = (a: string, b: string) =>
		(parseVersion(a) as Version).compareTo(parseVersion(b) as Version);
	// Reversed first, so that an order left untouched would fail. Numeric parts compare as
	// numbers, 2 before 10.
	expect([...ordered].reverse().sort(compare)).toEqual(ordered);
	expect(compare("1+a", "1+b")).toBe(0);
});
