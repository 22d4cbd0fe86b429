/*
 * Finds one background colour for the whole page by going through the rules in their order and
 * keeping the winner for the root and for the body apart. An empty string stands for no visible
 * colour, so that a transparent root lets the body's colour through.
 */
import { readCssColor } from "../../css/CssColor.ts";
import type { CssDeclaration } from "../cssRules.ts";
import { parseWords, splitList } from "../cssValues.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";

/** The colour that the page shows around the document: the root's, else the body's. */
export const pageBackgroundGetter: StylesheetPlugin<"pageBackgroundGetter"> = (styles) => {
	const colors = { root: "", body: "" };
	const importance = { root: false, body: false };
	styles.forEachRule((rule, { parents }) => {
		// Whether a condition holds is not known here.
		if (rule.kind !== "style" || parents.some(({ kind }) => kind === "group")) {
			return;
		}
		const selectors = splitList(rule.selector.toLowerCase());
		const element = selectors.some((selector) => /^(?:html|:root|:where\(:root\))$/.test(selector))
			? "root"
			: "body";
		if (element === "body" && !selectors.includes("body")) {
			return;
		}
		for (const declaration of rule.declarations) {
			const color = readBackgroundColor(declaration);
			// A later declaration wins unless only the earlier one is important: after `#fff
			// !important` a plain `black` changes nothing.
			if (color !== null && (declaration.important || !importance[element])) {
				colors[element] = color;
				importance[element] = declaration.important;
			}
		}
	});
	return { backgroundColor: colors.root || colors.body };
};

/**
 * Answers null if the declaration says nothing about the colour, which keeps an earlier one, but
 * an empty string if it takes the colour away, as `transparent` or `background: none` do.
 */
function readBackgroundColor({ name, value }: CssDeclaration): string | null {
	if (name !== "background" && name !== "background-color") {
		return null;
	}
	for (const word of parseWords(value)) {
		const color = readCssColor(word);
		if (color) {
			return color.alpha > 0 ? color.toString() : "";
		}
	}
	// The shorthand resets what it doesn't name.
	return name === "background" ? "" : null;
}
