/*
 * Runs `parseSmilClockValue` over full clocks, partial clocks and counts with a unit, where a bare
 * `12` means seconds and malformed text gives null.
 */
import { expect, it } from "vitest";
import { parseSmilClockValue } from "../../../src/containers/epub/smilClockValue.ts";

const cases: [text: string, milliseconds: number | null][] = [
	["01:02:03.5", 3723500],
	["02:03", 123000],
	[" 00:75 ", 75000],
	["1.5h", 5400000],
	["2min", 120000],
	["250ms", 250],
	["12", 12000],
	["12s", 12000],
	["1:2:03", null],
	["12 s", null],
	["", null],
];
it.each(cases)("reads the clock value %j as %s", (text, milliseconds) => {
	expect(parseSmilClockValue(text)).toBe(milliseconds);
});
