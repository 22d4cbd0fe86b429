/*
 * Parses CFIs and checks the tree, the reported errors and the text written back from the tree.
 * Correct CFIs must return character for character. Broken ones must still yield a tree, and its
 * written form shows how much of the input was kept.
 */
import { describe, expect, it } from "vitest";
import { EpubCfiParser } from "../../../src/containers/epubcfi/EpubCfiParser.ts";
import { EpubCfiStringifier } from "../../../src/containers/epubcfi/EpubCfiStringifier.ts";
import { EpubCfiUtils } from "../../../src/containers/epubcfi/EpubCfiUtils.ts";

const rewrite = (text: string) => EpubCfiStringifier.stringifyRootNode(EpubCfiParser.parse(text));

describe("a CFI", () => {
	it("becomes a tree", () => {
		// Places count from the `e` of `epubcfi`, so the parent path is at 8 although `see `
		// stands before it. The caret makes the first comma part of `a,b`; the second one
		// separates, and since nothing follows it, `textAfter` is null and an error is reported.
		const root = EpubCfiParser.parse("see epubcfi(/6/4[chap01ref]!/4/3:10[a^,b,;s=b])");
		expect(root).toMatchObject({
			srcModified: true,
			errors: [{ type: "INVALID_ASSERTION" }],
			parentPath: {
				complete: true,
				srcOffset: 8,
				localPaths: [
					{
						indirection: false,
						srcOffset: 9,
						steps: [{ stepValue: 6 }, { assertion: { type: "ASSERTION_XML_ID", xmlId: "chap01ref" } }],
					},
					{ indirection: true, steps: [{ type: "STEP_ELEMENT" }, { type: "STEP_TEXT", stepValue: 3 }] },
				],
				offset: {
					characterOffset: 10,
					assertion: { textBefore: "a,b", textAfter: null, parameters: [{ name: "s", values: ["b"] }] },
				},
			},
		});
		// A copy starts without errors and has its own list of local paths, so shortening it
		// leaves the original at two.
		const copy = EpubCfiUtils.copyRootNode(root);
		expect(copy).toEqual({ ...root, errors: [] });
		copy.parentPath?.localPaths.pop();
		expect(root.parentPath?.localPaths).toHaveLength(2);
	});

	it.each([
		"epubcfi(/6/4[chap01ref]!/4[body01]/10[para05]/3:10)",
		"epubcfi(/6/4!/4/10,/2/1:1,/3:4)",
		"epubcfi(/4/2,,/1:5)",
		"epubcfi(/6/4!)",
		"epubcfi()",
		"epubcfi(/4[a^,b^]^^])",
		"epubcfi(/4[;s=b,c d;t=1]/1[;s=a])",
		"epubcfi(/4/1:3[,after;s=a])",
		"epubcfi(/4~1.5@10:99.5[;s=a])",
		"epubcfi(/4@0:100)",
	])("is written as it was read: %s", (text) => {
		expect(EpubCfiParser.parse(text).errors).toEqual([]);
		expect(rewrite(text)).toBe(text);
	});

	/** Errors as type, place and text. */
	const broken: [text: string, errors: string[], rest: string][] = [
		["/4/2", ["INVALID_EPUBCFI_START 0 /4/2"], "epubcfi()"],
		["epubcfi(/4/2", ["INVALID_EPUBCFI_END 12 "], "epubcfi(/4/2)"],
		["epubcfi(/4,/2)", ["MISSING_END_RANGE 13 )"], "epubcfi(/4,/2)"],
		["epubcfi(/4!!/2)", ["INVALID_INDIRECTION 11 !"], "epubcfi(/4!/2)"],
		["epubcfi(/4@150:50)", ["INVALID_SPATIAL_OFFSET_VALUE 11 150"], "epubcfi(/4@100:50)"],
		["epubcfi(/4@1)", ["INVALID_SPATIAL_OFFSET 12 )"], "epubcfi(/4)"],
		["epubcfi(/4~x)", ["INVALID_TEMPORAL_OFFSET 11 x", "INVALID_EPUBCFI_END 11 x"], "epubcfi(/4)"],
		["epubcfi(/4~3@x)", ["INVALID_SPATIAL_OFFSET 13 x", "INVALID_EPUBCFI_END 13 x"], "epubcfi(/4~3)"],
		["epubcfi(/4:)", ["INVALID_CHARACTER_OFFSET 11 )"], "epubcfi(/4)"],
		["epubcfi(/4/2xyé1/6)", ["INVALID_EPUBCFI_END 12 xyé"], "epubcfi(/4/2)"],
		["epubcfi(/4/2x[a])", ["INVALID_EPUBCFI_END 12 x"], "epubcfi(/4/2)"],
		["epubcfi(/4/)", ["INVALID_EPUBCFI_END 10 /"], "epubcfi(/4)"],
		["epubcfi(/4[])", ["INVALID_ASSERTION 10 []"], "epubcfi(/4[])"],
		["epubcfi(/3[a])", ["INVALID_PARAMETER 11 a", "INVALID_ASSERTION 10 [a]"], "epubcfi(/3)"],
		[
			"epubcfi(/4[x;a b=c;d=e,,f])",
			[
				"INVALID_PARAMETER 13 a b",
				"INVALID_PARAMETER 16 =",
				"INVALID_PARAMETER 17 c",
				"INVALID_PARAMETER 22 ,",
			],
			"epubcfi(/4[x;d=e,f])",
		],
		["epubcfi(/4[a", ["INVALID_PARAMETER 12 ", "INVALID_EPUBCFI_END 12 "], "epubcfi(/4[a])"],
	];
	// In `epubcfi(/4@150:50)` the prefix takes places 0 to 7 and `/4@` 8 to 10, so the bad 150 is
	// reported at 11; it is written back as the limit, 100.
	it.each(broken)("with mistakes gives what it can: %s", (text, errors, rest) => {
		const root = EpubCfiParser.parse(text);
		// Errors stand in the order they were found, not by place: for `epubcfi(/3[a])` the
		// parameter at 11 comes before the assertion at 10 that contains it.
		expect(root.errors.map(({ type, srcOffset, value }) => `${type} ${srcOffset} ${value}`)).toEqual(errors);
		expect(EpubCfiStringifier.stringifyRootNode(root)).toBe(rest);
	});
});
