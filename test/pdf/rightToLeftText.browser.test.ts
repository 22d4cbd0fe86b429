import { expect, it } from "vitest";
import { fetchTextContent } from "../../src/pdf/library/fetchTextContent.ts";
import { createPdf } from "../support/createPdf.ts";
import { openPdf } from "../support/openPdf.ts";

/** Office programs draw a blank for it, and go back. */
const halfSpace = ") Tj /Span << /ActualText <feff200c> >> BDC [( ) 278] TJ EMC (";

/** Texts with their places in a line. The signs of each are drawn from left to right. */
it.each<[string, [string, number][], string]>([
	["a sign for two letters", [["aLb", 100]], "ב\u0644\u0627א"],
	["a vowel sign beside a blank", [["b Va", 100]], "א\u064b ב"],
	["a half-space", [[`b${halfSpace}a`, 100]], "א\u200cב"],
	[
		"a number between words",
		[
			["a", 130],
			["12", 115],
			["b", 107],
		],
		"א 12 ב",
	],
	[
		"a comma behind an English name in two parts",
		[
			["a", 140],
			["AB", 110],
			["C", 127],
			["b,", 101.7],
		],
		"א AB C,ב",
	],
])("reads %s from right to left", async (_, drawn, expected) => {
	const texts = drawn.map(([text, x]) => ({ text, x, y: 700, size: 10 }));
	const publication = await openPdf(createPdf({ isHebrew: true, pages: [{ texts }] }));
	const { items } = await fetchTextContent(await publication._getPdfDocumentProxy().getPage(1));
	publication.destroy();
	expect(items.map(({ str }) => str).join("")).toBe(expected);
});
