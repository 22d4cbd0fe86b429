/*
 * Checks how getTextRangeEdges cuts the box of a text down to some of its characters. The start
 * edge tells where the text begins, and right-to-left text begins at the opposite one.
 */
import { describe, expect, it } from "vitest";
import type { TextItemPlace } from "../../src/pdf/blocks/textItemPlace.ts";
import { getTextRangeEdges } from "../../src/pdf/blocks/textRange.ts";

/**
 * Four equal letters on a length of 100 take 25 each, so an offset of 3 starts at 100 + 75 = 175.
 * An offset behind the text stops at 200 and leaves a box without width.
 */
const edges = { left: 100, top: 10, right: 200, bottom: 20 };
const tall = { left: 10, top: 100, right: 20, bottom: 200 };

describe("A part of a text", () => {
	it.each<[string, TextItemPlace, rightToLeft: boolean, offset?: number, length?: number, expected?: object]>(
		[
			["all characters", { edges, startEdge: "left" }, false, 0, 4, edges],
			["the first half", { edges, startEdge: "left" }, false, 0, 2, { ...edges, right: 150 }],
			["an offset alone", { edges, startEdge: "left" }, false, 3, undefined, { ...edges, left: 175 }],
			["a length alone", { edges, startEdge: "left" }, false, undefined, 1, { ...edges, right: 125 }],
			["an offset behind the text", { edges, startEdge: "left" }, false, 9, 5, { ...edges, left: 200 }],
			["text from right to left", { edges, startEdge: "left" }, true, 0, 1, { ...edges, left: 175 }],
			["text upside down", { edges, startEdge: "right" }, false, 0, 1, { ...edges, left: 175 }],
			["text downward", { edges: tall, startEdge: "top" }, false, 0, 1, { ...tall, bottom: 125 }],
			["text upward", { edges: tall, startEdge: "bottom" }, false, 0, 1, { ...tall, top: 175 }],
		],
	)("is found for %s", (_, place, isRightToLeft, offset, length, expected) => {
		expect(getTextRangeEdges(place, "oooo", isRightToLeft, offset, length)).toEqual(expected);
	});

	it("is as wide as in the text's kind of font", () => {
		// In a proportional font "ii" would be narrower than "MM" and end before 150.
		const place: TextItemPlace = { edges, fontFamily: "monospace", startEdge: "left" };
		expect(getTextRangeEdges(place, "iiMM", false, 0, 2)).toEqual({ ...edges, right: 150 });
	});

	it("is all of a text without width", () => {
		// An empty text has no width to take a share of, so the whole box comes back.
		expect(getTextRangeEdges({ edges, startEdge: "left" }, "", true, 0, 1)).toEqual(edges);
	});
});
