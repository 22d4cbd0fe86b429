import { fontsOf, styleSheetsOf } from "../../../core/dom/documentMembers.ts";

/**
 * Begins to load the fonts that the styles of a document use. By itself a browser loads them when it lays out text in
 * them, which is too late for content that is laid out between two cuts.
 */
export function loadFontsAhead(document: Document): void {
	const usedFamilies = Array.from(styleSheetsOf(document), readFamilies).join().toLowerCase();
	// The set is missing in some web views.
	for (const font of (fontsOf(document) as FontFaceSet | undefined) ?? []) {
		const family = font.family.replace(/^["']|["']$/g, "").toLowerCase();
		if (font.status === "unloaded" && usedFamilies.includes(family)) {
			// The failure of a font is reported where it is waited for.
			font.load().catch(() => {});
		}
	}
}

function readFamilies(sheet: CSSStyleSheet): string {
	try {
		return readRules(sheet.cssRules);
	} catch {
		// Stylesheets of other origins can't be read.
		return "";
	}
}

/** Rules of both kinds may hold others. */
function readRules(rules: CSSRuleList): string {
	return Array.from(rules, (rule) => {
		const { style, cssRules } = rule as Partial<CSSStyleRule & CSSGroupingRule>;
		const isFontFace = rule.type === CSSRule.FONT_FACE_RULE;
		return `${isFontFace ? "" : (style?.fontFamily ?? "")},${cssRules ? readRules(cssRules) : ""}`;
	}).join();
}
