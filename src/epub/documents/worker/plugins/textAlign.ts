/*
 * Puts the given alignment in place of the book's own, except for values to be preserved, and does
 * nothing if it is unknown.
 */
import { TextAlignment } from "../../../../core/readingsystem/viewEnumerations.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";

export const textAlign: StylesheetPlugin<"textAlign"> = (styles, { defaultAlignment, preserved }) => {
	if (!Object.values(TextAlignment).includes(defaultAlignment)) {
		return;
	}
	const kept: readonly string[] = Array.isArray(preserved) ? preserved : [];
	if (preserved !== true) {
		styles.editValues(({ name, value }) =>
			name === "text-align" && !kept.includes(value.toLowerCase()) ? defaultAlignment : value,
		);
	}
	// `:where()` has no weight, so a `text-align` that the book's root keeps still wins.
	styles.addBefore(`:where(:root) {text-align: ${defaultAlignment}}`);
};
