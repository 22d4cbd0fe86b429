import type { IPaletteOptions } from "../../../../engine/view/readerViewOptions.ts";
import { type CssColor, readCssColor } from "../../css/CssColor.ts";
import type { CssDeclaration } from "../cssRules.ts";
import { editComponents, parseWords, splitList } from "../cssValues.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";

const backgroundProperty = /^background(?:-color|-image)?$/;
const foregroundProperty =
	/^(?:color|fill|stroke|(?:border|outline|column-rule|text-decoration|(?:-\w+-)?text-emphasis)(?:-.+)?|caret-color|(?:-\w+-)?text-(?:fill-color|stroke(?:-color)?))$/;
const link = /^a\b|:(?:link|visited|any-link)\b/i;

/** The palette's colours for light and for dark parts of the book. */
interface Shades {
	light: CssColor;
	dark: CssColor;
}

/** Gives the document the colours of the palette; what was light or dark in the book is told apart. */
export const customPalette: StylesheetPlugin<"customPalette"> = (styles, palette) => {
	const colors = readPalette(palette);
	if (!colors) {
		return;
	}
	const { background, foreground, accent } = colors;
	const links: Shades = { light: accent, dark: accent };
	styles.forEachBlock((block) => {
		const isLink = "selector" in block && splitList(String(block.selector)).every(isLinkSelector);
		for (const declaration of block.declarations) {
			const { name } = declaration;
			if (backgroundProperty.test(name)) {
				recolor(declaration, background);
			} else if (foregroundProperty.test(name)) {
				recolor(declaration, isLink && name === "color" ? links : foreground);
			}
		}
	});
	// In front of the book's own rules, but behind a page colour that another plugin set for light pages.
	styles.addBefore(`
		:where(:root) {color: ${foreground.dark}}
		:where(a[href]) {color: ${accent}}
	`);
};

function readPalette(palette: IPaletteOptions) {
	const read = (color: string) => {
		const [word] = parseWords(String(color));
		return word ? readCssColor(word) : null;
	};
	const accent = read(palette.accent);
	const background = toShades(read(palette.backgroundLight), read(palette.backgroundDark));
	const foreground = toShades(read(palette.foregroundLight), read(palette.foregroundDark));
	return accent && background && foreground ? { accent, background, foreground } : null;
}

function toShades(light: CssColor | null, dark: CssColor | null): Shades | null {
	return light && dark ? { light, dark } : null;
}

/** Whether the last part of the selector names a link. */
function isLinkSelector(selector: string): boolean {
	return link.test(selector.split(/[\s>+~]+/).pop() ?? "");
}

function recolor(declaration: CssDeclaration, shades: Shades): void {
	declaration.value = editComponents(declaration.value, (component) => {
		const color = readCssColor(component);
		if (!color || color.alpha === 0) {
			return null;
		}
		const shade = (isLight(color) ? shades.light : shades.dark).clone();
		shade.alpha *= color.alpha;
		return shade.toString();
	});
}

/** By the brightness that eyes see. */
function isLight(color: CssColor): boolean {
	const [red, green, blue] = color.toRgb();
	return 0.299 * red + 0.587 * green + 0.114 * blue > 127.5;
}
