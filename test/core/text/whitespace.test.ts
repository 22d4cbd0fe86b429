/*
 * Holds isWhitespace against the regular expression class \s for all 65,536 code units, then tries
 * isNonBlankText on blank, empty and null input.
 */
import { expect, it } from "vitest";
import { isNonBlankText, isWhitespace } from "../../../src/core/text/whitespace.ts";

it("agrees with the platform on every code unit, and adds the next-line character", () => {
	const different: number[] = [];
	for (let codeUnit = 0; codeUnit <= 0xffff; codeUnit++) {
		if (isWhitespace(codeUnit) !== /\s/.test(String.fromCharCode(codeUnit))) {
			different.push(codeUnit);
		}
	}
	// \s does not match U+0085, so this one difference means that isWhitespace accepts it.
	expect(different).toEqual([0x85]);
	expect([" a", "\u00a0\u0085\n", "", null].map(isNonBlankText)).toEqual([true, false, false, false]);
});
