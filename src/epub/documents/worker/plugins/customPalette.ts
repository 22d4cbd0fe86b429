import type { IPaletteOptions } from "../../../../engine/view/readerViewOptions.ts";
import { CssColor, readCssColor } from "../../css/CssColor.ts";
import type { CssComponentValue } from "../../css/componentValues.ts";
import { CustomPropertyCopies } from "../CustomPropertyCopies.ts";
import type { CssDeclarationBlock } from "../cssRules.ts";
import { editComponents, parseWords, splitList } from "../cssValues.ts";
import type { DocumentStyles } from "../DocumentStyles.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";

const backgroundProperty = /^background(?:-color|-image)?$/;
const foregroundProperty =
	/^(?:color|fill|stroke|(?:border|outline|column-rule|text-decoration|(?:-\w+-)?text-emphasis)(?:-.+)?|caret-color|(?:-\w+-)?text-(?:fill-color|stroke(?:-color)?))$/;
const modernColor = /^(?:(?:ok)?l(?:ab|ch)|hwb|color|color-mix|light-dark|contrast-color|device-cmyk)$/;
const systemTextColor =
	/^(?:active|button|canvas|(?:inactive)?caption|field|gray|info|link|menu|visited|window)text$/i;
const systemGroundColor = /^(?:buttonface|canvas|field|infobackground|menu|window)$/i;
/** Of 255. What is lighter counts as light. */
const middle = 127.5;
/** On paper, books print captions and notes in greys up to this one. */
const lightestInk = 190;
/** Nobody prints lighter links than these on paper. */
const lightestLink = 230;
const link = /^a\b|:(?:link|visited|any-link)\b/i;
/** Between scenes. Many books draw it by the ground of a low box. */
const separator = /^hr\b/i;
/** Each box with a ground hands this colour down to the text in it, whether rules or attributes colour the two. */
const inkOnDark = "--lumestra-ink-on-dark";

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
	const copiesFor = (purpose: string, shades: Shades, unreadable: CssColor, limit: number) =>
		new CustomPropertyCopies(styles, purpose, (value) =>
			recolor(value, shades, unreadable, (color) =>
				color.getBrightness() > limit ? shades.light : shades.dark,
			),
		);
	const grounds = copiesFor("ground", background, background.light, middle);
	const texts = copiesFor("text", foreground, foreground.dark, lightestInk);
	const textsOnDark = copiesFor("text-on-dark", foreground, foreground.dark, middle);
	const paperAndInk = { light: background.light, dark: foreground.dark };
	const separators = copiesFor("separator", paperAndInk, foreground.dark, lightestLink);
	const shapes = new CustomPropertyCopies(styles, "shape", (value) =>
		recolor(value, paperAndInk, foreground.dark, (color) => moveBetween(color, paperAndInk)),
	);
	const links = copiesFor("link", { light: foreground.light, dark: accent }, accent, lightestLink);
	const darkBlocks = findDarkBlocks(styles);
	// What stands in such boxes is found by selectors that begin with theirs.
	const darkBoxes = new Set([...darkBlocks].flatMap(readSelectors));
	const isPageDark = darkBoxes.has("body") || darkBoxes.has("html");
	styles.forEachBlock((block) => {
		const selectors = readSelectors(block);
		const isLink = isAbout(selectors, link);
		const isSeparator = isAbout(selectors, separator);
		const isInDarkBox = selectors.some((selector) => darkBoxes.has(selector.split(/[\s>]/, 1)[0] ?? ""));
		const isOnPaper = !isPageDark && !isInDarkBox && !darkBlocks.has(block);
		for (const declaration of block.declarations) {
			const { name, value } = declaration;
			if (backgroundProperty.test(name)) {
				declaration.value = (isSeparator ? separators : grounds).edit(value);
			} else if (name === "color" && value.toLowerCase() === "initial") {
				declaration.value = foreground.dark.toString();
			} else if (foregroundProperty.test(name)) {
				// Shapes of a drawing are the ground of the labels on them, so their colours must stay apart.
				const isShape = /^(?:fill|stroke)$/.test(name);
				const inks = isOnPaper ? (isShape ? shapes : texts) : textsOnDark;
				declaration.value = (isLink && name === "color" ? links : inks).edit(value);
			}
		}
	});
	for (const copies of [grounds, texts, textsOnDark, separators, shapes, links]) {
		copies.write();
	}
	// In front of the book's own rules, but behind a page colour that another plugin set for light pages.
	styles.addBefore(`
		:where(:root) {color: ${foreground.dark}}
		:where(a[href]) {color: ${accent}}
	`);
	if (darkBlocks.size > 0 && foreground.dark.getBrightness() < middle) {
		lightenInkOnDark(styles, [foreground.dark, accent], foreground.light);
	}
};

/** The palettes of light pages have inks that nobody could read on their dark grounds. */
function lightenInkOnDark(styles: DocumentStyles, inks: readonly CssColor[], light: CssColor): void {
	const lost = new Set(inks.map(String));
	styles.forEachBlock((block) => {
		block.declarations = block.declarations.flatMap((declaration) => {
			const { name, value } = declaration;
			if (name === "color" && lost.has(value)) {
				return [{ ...declaration, value: `var(${inkOnDark}, ${value})` }];
			}
			if (!/^background(?:-color)?$/.test(name)) {
				return [declaration];
			}
			const isDark = isGroundDark(value);
			const ink = isDark === null ? "inherit" : isDark ? light.toString() : "initial";
			return [declaration, { ...declaration, name: inkOnDark, value: ink }];
		});
	});
}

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

/** Whether the last part of each selector names such an element. */
function isAbout(selectors: readonly string[], name: RegExp): boolean {
	return (
		selectors.length > 0 && selectors.every((selector) => name.test(selector.split(/[\s>+~]+/).pop() ?? ""))
	);
}

function findDarkBlocks(styles: DocumentStyles): ReadonlySet<CssDeclarationBlock> {
	const found = new Set<CssDeclarationBlock>();
	styles.forEachBlock((block) => {
		if (hasDarkGround(block)) {
			found.add(block);
		}
	});
	return found;
}

/** None for style attributes. */
function readSelectors(block: CssDeclarationBlock): string[] {
	return "selector" in block ? splitList(String(block.selector)) : [];
}

function hasDarkGround({ declarations }: CssDeclarationBlock): boolean {
	return declarations.some(({ name, value }) => backgroundProperty.test(name) && isGroundDark(value));
}

/** Null where the ground of the box around shows, for the most part. */
function isGroundDark(value: string): boolean | null {
	let isDark: boolean | null = null;
	editComponents(value, (component) => {
		const color = readCssColor(component);
		if (color && color.alpha > 0.5) {
			isDark ||= color.getBrightness() <= middle;
		}
		return null;
	});
	return isDark;
}

/** What is a colour but can't be read gets one that can be seen. */
function recolor(
	value: string,
	shades: Shades,
	unreadable: CssColor,
	replace: (color: CssColor) => CssColor,
): string {
	return editComponents(value, (component) => {
		const color = readCssColor(component);
		if (!color) {
			return findUnreadShade(component, shades, unreadable)?.toString() ?? null;
		}
		if (color.alpha === 0) {
			return null;
		}
		const shade = replace(color).clone();
		shade.alpha *= color.alpha;
		return shade.toString();
	});
}

/** White becomes the colour of the page and black that of its text, and all others lie between them as before. */
function moveBetween(color: CssColor, { light: paper, dark: ink }: Shades): CssColor {
	const isNight = paper.getBrightness() < ink.getBrightness();
	const rgb = color.toRgb();
	// Light and dark change places, but red stays red.
	const turn = isNight ? 255 - Math.max(...rgb) - Math.min(...rgb) : 0;
	const darkest = (isNight ? paper : ink).toRgb();
	const lightest = (isNight ? ink : paper).toRgb();
	const move = (index: 0 | 1 | 2) =>
		Math.round(darkest[index] + ((lightest[index] - darkest[index]) * (rgb[index] + turn)) / 255);
	return CssColor.fromRgb(move(0), move(1), move(2));
}

/** Null for what is no colour. */
function findUnreadShade(
	component: CssComponentValue,
	shades: Shades,
	unreadable: CssColor,
): CssColor | null {
	if (component.kind === "ident") {
		return systemTextColor.test(component.value)
			? shades.dark
			: systemGroundColor.test(component.value)
				? shades.light
				: null;
	}
	if (component.kind !== "function-block" || !modernColor.test(component.name)) {
		return null;
	}
	const lightness = component.values.find(({ kind }) => kind === "number" || kind === "percentage");
	if (!/l(?:ab|ch)$/.test(component.name) || !lightness || !("unit" in lightness)) {
		return unreadable;
	}
	// Of 1 in the "ok" spaces, else of 100.
	const isShare = lightness.kind === "number" && component.name.startsWith("ok");
	return lightness.value > (isShare ? 0.5 : 50) ? shades.light : shades.dark;
}
