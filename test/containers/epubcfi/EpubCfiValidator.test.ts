/*
 * Gives the validator CFIs that parse without errors but break rules of structure, and checks the
 * repaired text, the reported errors and the returned value.
 */
import { expect, it } from "vitest";
import { EpubCfiParser } from "../../../src/containers/epubcfi/EpubCfiParser.ts";
import { EpubCfiStringifier } from "../../../src/containers/epubcfi/EpubCfiStringifier.ts";
import { EpubCfiValidator } from "../../../src/containers/epubcfi/EpubCfiValidator.ts";

/**
 * In `/4/3/2:1` the odd step 3 is text and can't have children, so the path is cut there and gets
 * offset 0; the error points at the `3`, place 11.
 */
const cases: [cfi: string, repaired: string, errors: string][] = [
	["/4/3/2:1", "/4/3:0", "INVALID_STEP@11"],
	["/4/3!/2", "/4/3:0", ""],
	["/4/3,/2,:4", "/4/3:0,,:4", ""],
	["!/4/2", "/4/2", "INVALID_INDIRECTION@10"],
	["/4/2:5,/2,/4", "/4/2:5", "INVALID_RANGE_PATH@15 INVALID_RANGE_PATH@18"],
	["/4/2~5,@10:10,@20:20", "/4/2~5,@10:10,@20:20", ""],
	["/4/2~5,:1,:2", "/4/2~5", "INCOMPATIBLE_OFFSET_TYPE@15 INCOMPATIBLE_OFFSET_TYPE@18"],
	["/4/2,/1:3,/4", "/4/2,/1:0,/4", "INCOMPATIBLE_OFFSET_TYPE@undefined"],
	["/4/2,/2~1@2:3,/4~5", "/4/2,/2~1,/4~5", "INCOMPATIBLE_OFFSET_TYPE@undefined"],
	["/4/2,/2,/1:7", "/4/2,/2,/1:7", ""],
	["/4/2,/1:3,/1:7", "/4/2,/1:3,/1:7", ""],
	["/4/2/1,:3,:7", "/4/2/1:0,:3,:7", ""],
	["/4,/2,", "/4", "PATH_EMPTY@14"],
	["", "", "PATH_EMPTY@0"],
	["/6/4!", "/6/4!/0", "PATH_ENDS_WITH_INDIRECTION@13"],
	["/6/4!,/4,:3", "/6/4,!/4,:3", "PATH_ENDS_WITH_INDIRECTION@13 PATH_ENDS_WITH_INDIRECTION@undefined"],
	["/6/4!:3", "/6/4:3", "PATH_ENDS_WITH_INDIRECTION@13"],
];
it.each(cases)("epubcfi(%s) is repaired to epubcfi(%s)", (cfi, repaired, errors) => {
	// The validator changes the tree it is given, so each pass parses anew. The silent pass must
	// repair just the same but record no errors.
	for (const silent of [false, true]) {
		const root = EpubCfiParser.parse(`epubcfi(${cfi})`);
		expect(root.errors).toEqual([]);
		// True means a repair or an empty CFI, not a reported error: `/4/3!/2` is cut without any.
		expect(EpubCfiValidator.runAllValidations(root, silent)).toBe(cfi !== repaired || cfi === "");
		expect(EpubCfiStringifier.stringifyRootNode(root)).toBe(`epubcfi(${repaired})`);
		const found = root.errors.map(({ type, srcOffset }) => `${type}@${srcOffset}`).join(" ");
		expect(found).toBe(silent ? "" : errors);
	}
});
