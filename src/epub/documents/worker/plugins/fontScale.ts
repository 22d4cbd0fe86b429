import type { CssDeclaration } from "../cssRules.ts";
import { editComponents, writeNumber } from "../cssValues.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";
import { toRootSelector } from "../selectors.ts";
import { parseFontShorthand } from "./fontShorthand.ts";

/** What browsers make of the words, with their standard size of 16 pixels. */
const pixelsByWord = new Map([
	["xx-small", 9],
	["x-small", 10],
	["small", 13],
	["medium", 16],
	["large", 18],
	["x-large", 24],
	["xx-large", 32],
	["xxx-large", 48],
]);
const absoluteUnit = /^(?:px|pt|pc|in|cm|mm|q|[sld]?v(?:w|h|i|b|min|max))$/i;

type IsScaled = (unit: string) => boolean;
const isAbsolute: IsScaled = (unit) => absoluteUnit.test(unit);
const isRelative: IsScaled = (unit) => !absoluteUnit.test(unit);

/**
 * Scales the root and all sizes that don't count from it. Line heights in absolute units grow with the text, or
 * its lines would overlap.
 */
export const fontScale: StylesheetPlugin<"fontScale"> = (styles, { scaleFactor }) => {
	styles.editValues((declaration) =>
		declaration.name === "line-height"
			? scaleLengths(declaration.value, scaleFactor, isAbsolute)
			: scaleFontSize(declaration, scaleFactor, isAbsolute),
	);
	// The root's own em, rem and % count from the browser's standard size.
	styles.insertBehind((rule) => {
		const declarations = rule.declarations
			.map((declaration) => ({ ...declaration, value: scaleFontSize(declaration, scaleFactor, isRelative) }))
			.filter(({ value }, index) => value !== rule.declarations[index]?.value);
		const selector = declarations.length > 0 ? toRootSelector(rule.selector) : "";
		return selector ? { kind: "style", selector, declarations } : null;
	});
	styles.addBefore(`:where(:root) {font-size: ${writeNumber(100 * scaleFactor)}%}`);
};

function scaleFontSize({ name, value }: CssDeclaration, factor: number, isScaled: IsScaled): string {
	if (name === "font-size") {
		return scaleLengths(value, factor, isScaled);
	}
	const font = name === "font" ? parseFontShorthand(value) : null;
	if (!font) {
		return value;
	}
	const { size, lineHeight } = font;
	const scaledSize = scaleLengths(value.slice(size.start, size.end), factor, isScaled);
	const behindSize = lineHeight && isScaled === isAbsolute ? lineHeight.end : size.end;
	const scaledLineHeight = scaleLengths(value.slice(size.end, behindSize), factor, isScaled);
	return value.slice(0, size.start) + scaledSize + scaledLineHeight + value.slice(behindSize);
}

function scaleLengths(value: string, factor: number, isScaled: IsScaled): string {
	return editComponents(value, (component) => {
		if (component.kind === "dimension" || component.kind === "percentage") {
			return isScaled(component.unit) ? writeNumber(component.value * factor) + component.unit : null;
		}
		const pixels = component.kind === "ident" ? pixelsByWord.get(component.value.toLowerCase()) : undefined;
		return pixels && isScaled("px") ? `${writeNumber(pixels * factor)}px` : null;
	});
}
