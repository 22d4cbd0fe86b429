/*
 * Tests how bytes become text: by a byte order mark, by the pattern of the bytes, or by the
 * encoding that the document names.
 */
import { expect, it, vi } from "vitest";
import { BomAwareTextDecoder } from "../../../src/core/io/BomAwareTextDecoder.ts";

// Without a mark, "<" followed by a zero byte gives little-endian UTF-16 away.
it.each([
	["UTF-16 big-endian", [0xfe, 0xff, 0x00, 0x41], "A"],
	["UTF-16 little-endian", [0xff, 0xfe, 0x41, 0x00], "A"],
	["UTF-8 with a mark", [0xef, 0xbb, 0xbf, 0x41], "A"],
	["UTF-16 without a mark", [0x3c, 0x00, 0x61, 0x00], "<a"],
	["half a mark", [0xfe], "\uFFFD"],
	["nothing", [], ""],
])("decodes %s", (_, bytes, expected) => {
	expect(new BomAwareTextDecoder().decode(Uint8Array.from(bytes))).toBe(expected);
});

// Each character stands for one byte. The declared encoding yields to the content: a lone E9 under
// "utf-8" is read as Windows text, while EF BF BD under "latin1" stays one U+FFFD.
it.each([
	["the encoding that a chapter names", '<?xml version="1.0" encoding="windows-1251"?><p>\xcf</p>', "П"],
	["letters of Windows in what says to be UTF-8", '<meta charset="utf-8"><p>\xe9</p>', "é"],
	["nothing else where most is UTF-8", "<p>\xc3\xa9 \xe9</p>", "é \uFFFD"],
	["a sign for what was lost before", '<meta charset="latin1"><p>\xef\xbf\xbd</p>', "\uFFFD"],
])("reads %s", (_, text, expected) => {
	const bytes = Uint8Array.from(text, (letter) => letter.charCodeAt(0));
	expect(new BomAwareTextDecoder().decode(bytes)).toContain(`<p>${expected}</p>`);
});

it("reads UTF-16 as UTF-8 where the platform lacks it, and says so once", () => {
	const log = vi.spyOn(console, "error").mockImplementation(() => {});
	const decoder = new BomAwareTextDecoder();
	// Building any TextDecoder fails from here on, so the fallback has to manage without a new
	// one. FE and FF are invalid in UTF-8 and become one replacement sign each.
	vi.stubGlobal("TextDecoder", () => {
		throw new RangeError();
	});
	const bytes = Uint8Array.of(0xfe, 0xff, 0x41);
	expect([decoder.decode(bytes), decoder.decode(bytes)]).toEqual(["\uFFFD\uFFFDA", "\uFFFD\uFFFDA"]);
	expect(log).toHaveBeenCalledTimes(1);
	vi.unstubAllGlobals();
	log.mockRestore();
});
