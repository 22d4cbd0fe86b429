/*
 * Pins how many grid lines a placement covers: `35 / 2 / 36 / 5` has 36 - 35 = 1 row and 5 - 2 = 3
 * columns, and the larger number counts.
 */
import { expect, it } from "vitest";
import { countSpannedLines } from "../../../../src/epub/documents/worker/countSpannedLines.ts";

it.each([
	["grid-row", "35", 1],
	["grid-row", "35 / 37", 2],
	["grid-column", "1 / -1", 2],
	["grid-row", "35 / span 40", 40],
	["grid-row", "span 40 / 35", 40],
	["grid-area", "35 / 2", 1],
	["grid-area", "35 / 2 / 36 / 5", 3],
	["grid-row-end", "35", null],
	["grid-area", "main", null],
])("%s: %s covers %s", (property, value, covered) => {
	expect(countSpannedLines(property, value)).toBe(covered);
});
