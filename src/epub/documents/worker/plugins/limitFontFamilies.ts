/*
 * Bounds how many font families the styles can name beyond the loaded ones. A first pass finds out
 * whether fonts use variables, a second one admits declarations in order while `known` grows.
 * Earlier declarations thus take the room, and later ones with new names are dropped.
 */
import { chapterLimits } from "../../preparation/limits/chapterLimits.ts";
import type { CssDeclaration } from "../cssRules.ts";
import { splitList } from "../cssValues.ts";
import type { DocumentStyles } from "../DocumentStyles.ts";
import { flatten } from "../nestedRules.ts";
import { parseFontShorthand } from "./fontShorthand.ts";

/** Numbers, colours and functions, which most custom properties hold. */
const otherValue = /^-?[\d.#+]|^[^"']*\(/;

/** Drops declarations that name too many fonts which nobody brings along. */
export function limitFontFamilies(styles: DocumentStyles, loadedFamilies: readonly string[]): void {
	const known = new Set(loadedFamilies.map(normalize));
	// Fixed before `known` grows: with 2 loaded families and an allowance of 5 it stays 7.
	const limit = known.size + chapterLimits.fontFamilies;
	let areVariablesUsed = false;
	styles.forEachBlock(({ declarations }) => {
		areVariablesUsed ||= declarations.some(
			({ name, value }) => /^(?:font|$)/.test(name) && /var\(/i.test(value),
		);
	});
	const isAdmitted = (declaration: CssDeclaration) => {
		const added = readFamilies(declaration, areVariablesUsed).filter((family) => !known.has(family));
		// A declaration without new names passes even when there is no room left.
		if (known.size + added.length > limit) {
			return added.length === 0;
		}
		for (const family of added) {
			known.add(family);
		}
		return true;
	};
	styles.forEachBlock((block) => {
		block.declarations = block.declarations.filter((declaration) => flatten([declaration]).every(isAdmitted));
	});
}

function readFamilies({ name, value }: CssDeclaration, areVariablesUsed: boolean): string[] {
	if (name === "font") {
		const shorthand = parseFontShorthand(value);
		return shorthand ? readList(value.slice((shorthand.lineHeight ?? shorthand.size).end)) : [];
	}
	// Custom properties count only if a font value uses `var()`; otherwise unrelated lists of
	// words would take up room.
	return name === "font-family" || (areVariablesUsed && name.startsWith("--")) ? readList(value) : [];
}

function readList(value: string): string[] {
	return splitList(value)
		.filter((text) => !otherValue.test(text))
		.map(normalize);
}

/**
 * Makes `"Open Sans"` and `open sans` one family. Loaded names go through this as well, or they
 * wouldn't match.
 */
function normalize(family: string): string {
	return family.replace(/["']/g, "").trim().toLowerCase();
}
