import type { CssDeclaration, CssStyleRule } from "../cssRules.ts";
import { parseDeclarationList, parseStylesheet } from "../parseCss.ts";

/** CSS properties in camel case, such as `{fontFamily: "Literata, serif", fontWeight: 400}`. */
export type FontStyles = Readonly<Record<string, string | number>>;

/** Fonts that a host offers its readers. */
export interface FontSet {
	/** How text looks where the book names no font. A text stands for a font family. */
	readonly defaults?: FontStyles | string | null;
	/** The descriptors of one `@font-face` rule each. `src` is written as in CSS, with absolute URLs. */
	readonly fontFaces?: readonly FontStyles[] | null;
	/** Fonts that take the place of the book's on whatever `selector` names. */
	readonly selectors?: readonly (FontStyles & { readonly selector: string })[] | null;
}

/** The set comes from the host as it is: what has another form is left out. */
export function readFontSet(value: unknown): {
	defaults: CssDeclaration[];
	fontFaces: CssDeclaration[][];
	rules: CssStyleRule[];
} {
	const { defaults, fontFaces, selectors } = (isRecord(value) ? value : {}) as Record<keyof FontSet, unknown>;
	return {
		defaults: toDeclarations(typeof defaults === "string" ? { fontFamily: defaults } : defaults),
		fontFaces: toRecords(fontFaces).map(toDeclarations),
		rules: toRecords(selectors).flatMap(({ selector, ...styles }) => {
			const [rule] = typeof selector === "string" ? parseStylesheet(`${selector} {}`) : [];
			return rule?.kind === "style" ? [{ ...rule, declarations: toDeclarations(styles) }] : [];
		}),
	};
}

export function toDeclarations(styles: unknown): CssDeclaration[] {
	return Object.entries(isRecord(styles) ? styles : {}).flatMap(([name, value]) => {
		const property = name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);
		const isText = typeof value === "string" || typeof value === "number";
		return isText ? parseDeclarationList(`${property}: ${value}`).slice(0, 1) : [];
	});
}

function toRecords(value: unknown): Record<string, unknown>[] {
	return Array.isArray(value) ? value.filter(isRecord) : [];
}

function isRecord(value: unknown): value is Record<string, unknown> {
	return typeof value === "object" && value !== null;
}
