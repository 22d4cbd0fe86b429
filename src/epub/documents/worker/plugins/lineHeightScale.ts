/*
 * Multiplies line heights by `scaleFactor`, both in `line-height` and within the `font` shorthand,
 * and gives the root a scaled default for text without one. Both kinds of declaration share
 * `scale`.
 */
import { editComponents, writeNumber } from "../cssValues.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";
import { parseFontShorthand } from "./fontShorthand.ts";

/** What browsers make of `normal` with most fonts. */
const normalLineHeight = 1.2;

export const lineHeightScale: StylesheetPlugin<"lineHeightScale"> = (styles, { scaleFactor }) => {
	const normal = writeNumber(normalLineHeight * scaleFactor);
	const scale = (lineHeight: string) =>
		editComponents(lineHeight, (component) => {
			switch (component.kind) {
				case "number":
				case "percentage":
				case "dimension":
					return writeNumber(component.value * scaleFactor) + component.unit;
				case "function-block":
					// The result of a function such as `var()` isn't known here, so the browser
					// does the multiplication.
					return `calc(${lineHeight.slice(component.start, component.end)} * ${writeNumber(scaleFactor)})`;
				case "ident":
					return component.value.toLowerCase() === "normal" ? normal : null;
				default:
					return null;
			}
		});
	styles.editValues(({ name, value }) => {
		if (name === "line-height") {
			return scale(value);
		}
		const font = name === "font" ? parseFontShorthand(value) : null;
		if (!font) {
			return value;
		}
		const { size, lineHeight } = font;
		// A shorthand without a line height resets it to `normal`, which would undo the scaling:
		// at a factor of 1.5, `16px serif` becomes `16px/1.8 serif`.
		return lineHeight
			? value.slice(0, lineHeight.start) +
					scale(value.slice(lineHeight.start, lineHeight.end)) +
					value.slice(lineHeight.end)
			: `${value.slice(0, size.end)}/${normal}${value.slice(size.end)}`;
	});
	styles.addBefore(`:where(:root) {line-height: ${normal}}`);
};
