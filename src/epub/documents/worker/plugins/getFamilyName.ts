/*
 * Joins the words of the family with single spaces, so quoted and unquoted names compare equal;
 * without a family it's empty.
 */
import type { CssDescriptorRule } from "../cssRules.ts";
import { parseWords } from "../cssValues.ts";

/** Of a `@font-face`. */
export function getFamilyName({ declarations }: CssDescriptorRule): string {
	const family = declarations.find(({ name }) => name === "font-family");
	return parseWords(family?.value ?? "")
		.map((word) => (word.kind === "ident" || word.kind === "string" ? word.value : ""))
		.join(" ");
}
