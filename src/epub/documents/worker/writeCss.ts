/*
 * Turns parsed rules back into the text of a stylesheet, going down into groups and imported
 * sheets.
 */
import type { CssDeclaration, CssRule } from "./cssRules.ts";

export function writeRules(rules: readonly CssRule[]): string {
	return rules.map(writeRule).join("");
}

export function writeDeclarations(declarations: readonly CssDeclaration[]): string {
	return declarations.map(writeDeclaration).join(";");
}

function writeDeclaration({ name, value, important }: CssDeclaration): string {
	// A declaration without a name holds its whole text in the value, and its `important` is not
	// written.
	return name ? `${name}: ${value}${important ? " !important" : ""}` : value;
}

function writeRule(rule: CssRule): string {
	switch (rule.kind) {
		case "style":
		case "keyframe":
			// Rules that have lost all their declarations leave no text behind.
			return rule.declarations.length > 0
				? `${rule.selector} {${writeDeclarations(rule.declarations)}}\n`
				: "";
		case "descriptors":
			return `@${rule.name} ${rule.prelude} {${writeDeclarations(rule.declarations)}}\n`;
		case "group":
			// Even when it is empty: a layer counts from where it is named first.
			return `@${rule.name} ${rule.prelude} {\n${writeRules(rule.rules)}}\n`;
		case "statement":
			return `@${rule.name} ${rule.prelude};\n`;
		case "imported":
			// Imported rules are written where the import stood, with nothing around them.
			return writeRules(rule.rules);
		case "unknown":
			return `${rule.text}\n`;
	}
}
