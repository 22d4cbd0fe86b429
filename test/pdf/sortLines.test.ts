/*
 * Checks that sortLines puts right-to-left texts into reading order, whichever way the file lists
 * them. With a step of 10, "ב,א" has א further right, so it is read first.
 */
import { expect, it } from "vitest";
import { sortLines } from "../../src/pdf/library/sortLines.ts";

/** Each text is 10 points further along its line than the one before it in the file, or as far back. */
it.each([
	["as it stands on the page", 10, "עולם, ,שלום", "שלום, ,עולם"],
	["as it is read", -10, "שלום, ,עולם", "שלום, ,עולם"],
	["with a number of two parts", 10, "שנה, ,10,.,5, ,לפני", "לפני, ,10,.,5, ,שנה"],
	["in a text from left to right", 10, "They say, ,עולם, ,שלום, ,here", "They say, ,שלום, ,עולם, ,here"],
	["in two lines", 10, "ב,א\nד,ג", "א,ב,ג,ד"],
])("reads Hebrew written %s", (_, step, written, read) => {
	// Commas part the texts, blanks being texts of their own. All lines share one height, so
	// hasEOL alone tells them apart.
	const items = written.split("\n").flatMap((line) =>
		line.split(",").map((str, index, { length }) => ({
			str,
			dir: /[א-ת]/.test(str) ? "rtl" : "ltr",
			fontName: "",
			hasEOL: index === length - 1,
			height: 10,
			transform: [10, 0, 0, 10, 300 + index * step, 0],
			width: 10,
		})),
	);
	const sorted = sortLines(items);
	expect(sorted.map(({ str }) => str).join()).toBe(read);
	const lineEnds = (texts: typeof sorted) => texts.map(({ hasEOL }) => hasEOL);
	// Texts move, but the line ends stay at the same indexes.
	expect(lineEnds(sorted)).toEqual(lineEnds(items));
});
