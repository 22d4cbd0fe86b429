/*
 * Checks that restoreBlanks puts back blanks which the source has between words, while the
 * letters, case and line breaks of the given text stay.
 */
import { expect, it } from "vitest";
import { restoreBlanks } from "../../../../src/epub/documents/behaviours/getPlacedText.ts";

it.each([
	["SummerinParis\nat night", " Summer in  Paris at\nnight ", "Summer in Paris\nat night"],
	["縦\n書き", "縦書き", "縦\n書き"],
	["SUMMER", "summer in", "SUMMER"],
	["tobe", "\nto\nbe\n", "to be"],
	["Summer", "S\nu\nm\nm\ne\nr", "Summer"],
	["", " ", ""],
])("puts missing blanks into %j", (text, source, expected) => {
	expect(restoreBlanks(text, source)).toBe(expected);
});
