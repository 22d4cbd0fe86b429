/*
 * Multiplies the text sizes of a document by `scaleFactor`, in passes that share `scaleLengths`
 * and differ in the units they let through. Absolute sizes are scaled where they stand. Relative
 * ones are scaled only in extra copies of rules that reach the root, since elsewhere they follow
 * the scaled root by themselves. The order matters: `keepCodeSmall` has to see the word `medium`
 * before the absolute pass turns it into pixels.
 */
import { CustomPropertyCopies } from "../CustomPropertyCopies.ts";
import type { CssDeclaration, CssStyleRule } from "../cssRules.ts";
import { editComponents, writeNumber } from "../cssValues.ts";
import type { DocumentStyles } from "../DocumentStyles.ts";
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
/**
 * Viewport units belong here too: they don't follow the root's font size, so they have to be
 * scaled themselves.
 */
const absoluteUnit = /^(?:px|pt|pc|in|cm|mm|q|[sld]?v(?:w|h|i|b|min|max))$/i;

type IsScaled = (unit: string) => boolean;
const isAbsolute: IsScaled = (unit) => absoluteUnit.test(unit);
const isRelative: IsScaled = (unit) => !absoluteUnit.test(unit);
const isEm: IsScaled = (unit) => /^r?em$/i.test(unit);

/**
 * Scales the root and all sizes that don't count from it. Line heights in absolute units grow with the text, or
 * its lines would overlap.
 */
export const fontScale: StylesheetPlugin<"fontScale"> = (
	styles,
	{ scaleFactor, rootClasses, emFactor = 1 },
) => {
	keepCodeSmall(styles, rootClasses);
	if (emFactor !== 1) {
		styles.editValues(({ name, value }) =>
			/^(?:font|line-height|--)/.test(name) ? value : scaleLengths(value, emFactor, isEm),
		);
	}
	const sizes = new CustomPropertyCopies(styles, "size", (value) =>
		scaleLengths(value, scaleFactor, isAbsolute),
	);
	styles.editValues((declaration) =>
		declaration.name === "line-height"
			? sizes.edit(declaration.value)
			: scaleFontSize(declaration, sizes, true),
	);
	sizes.write();
	// The root's own em, rem and % count from the browser's standard size.
	const rootSizes = new CustomPropertyCopies(styles, "root-size", (value) =>
		scaleLengths(value, scaleFactor, isRelative),
	);
	// With a factor of 1.2, `html {font-size: 1.5em}` gets a copy with 1.8em. Pixels were scaled
	// above and are not relative, so nothing grows twice.
	styles.insertBehind((rule) => {
		const selector = toRootSelector(rule.selector, rootClasses);
		if (!selector) {
			return null;
		}
		// Filtering comes after mapping, so that each index still fits the rule's own
		// declarations. Only changed ones go into the copy.
		const declarations = rule.declarations
			.map((declaration) => ({ ...declaration, value: scaleFontSize(declaration, rootSizes, false) }))
			.filter(({ value }, index) => value !== rule.declarations[index]?.value);
		return declarations.length > 0 ? { kind: "style", selector, declarations } : null;
	});
	rootSizes.write();
	// `:where` has no specificity, so a root size set by the book wins over this one.
	styles.addBefore(`:where(:root) {font-size: ${writeNumber(100 * scaleFactor)}%}`);
};

/** Browsers make code smaller than the text around it, but not where the text has its size in pixels. */
function keepCodeSmall(styles: DocumentStyles, rootClasses: readonly string[]): void {
	const rules: CssStyleRule[] = [];
	styles.forEachRule((rule) => {
		if (rule.kind === "style" && rule.declarations.some(({ name }) => /^font(?:-size)?$/.test(name))) {
			rules.push(rule);
		}
	});
	// 100% equals `medium` only while no rule sets the root's size. At a factor of 1.25 both come
	// to 20px, but the percentage keeps code smaller.
	const isRootPlain = rules.every(({ selector }) => !toRootSelector(selector, rootClasses));
	for (const { declarations } of rules.filter(({ selector }) => isRootPlain && selector === "body")) {
		for (const declaration of declarations) {
			if (declaration.name === "font-size" && declaration.value === "medium") {
				declaration.value = "100%";
			}
		}
	}
}

function scaleFontSize(
	{ name, value }: CssDeclaration,
	sizes: CustomPropertyCopies,
	withLineHeight: boolean,
): string {
	if (name === "font-size") {
		return sizes.edit(value);
	}
	const font = name === "font" ? parseFontShorthand(value) : null;
	if (!font) {
		return value;
	}
	// At a factor of 1.5, `italic 12px/18px serif` becomes `italic 18px/27px serif`. The root pass
	// leaves the line height out, because em and % there count from the font size, which is scaled
	// already.
	const { size, lineHeight } = font;
	const scaledSize = sizes.edit(value.slice(size.start, size.end));
	const behindSize = lineHeight && withLineHeight ? lineHeight.end : size.end;
	const scaledLineHeight = sizes.edit(value.slice(size.end, behindSize));
	return value.slice(0, size.start) + scaledSize + scaledLineHeight + value.slice(behindSize);
}

function scaleLengths(value: string, factor: number, isScaled: IsScaled): string {
	return editComponents(value, (component) => {
		if (component.kind === "dimension" || component.kind === "percentage") {
			return isScaled(component.unit) ? writeNumber(component.value * factor) + component.unit : null;
		}
		// `large` becomes 27px at a factor of 1.5, but only in the pass for absolute units.
		// `smaller` and `larger` have no entry and stay relative.
		const pixels = component.kind === "ident" ? pixelsByWord.get(component.value.toLowerCase()) : undefined;
		return pixels && isScaled("px") ? `${writeNumber(pixels * factor)}px` : null;
	});
}
