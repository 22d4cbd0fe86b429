export interface CssDeclaration {
	/** In lower case, custom properties excepted. Empty for a piece of a block that is no declaration. */
	name: string;
	/** As it was written, without the mark of importance. */
	value: string;
	important: boolean;
}

/** What has a list of declarations: a rule, or an element with its style attribute. */
export interface CssDeclarationBlock {
	declarations: CssDeclaration[];
}

export interface CssStyleRule extends CssDeclarationBlock {
	kind: "style";
	selector: string;
}

/** One step of an animation; `selector` is "from" or "50%". */
export interface CssKeyframe extends CssDeclarationBlock {
	kind: "keyframe";
	selector: string;
}

/** A rule such as `@font-face`. */
export interface CssDescriptorRule extends CssDeclarationBlock {
	kind: "descriptors";
	name: string;
	prelude: string;
}

/** A rule with rules inside, such as `@media`. */
export interface CssGroupRule {
	kind: "group";
	name: string;
	prelude: string;
	rules: CssRule[];
}

/** A rule without a block, such as `@import`. */
export interface CssStatement {
	kind: "statement";
	name: string;
	prelude: string;
}

/** The rules of an imported stylesheet, which keep the URL that their own references count from. */
export interface CssImportedRules {
	kind: "imported";
	baseUrl: string;
	rules: CssRule[];
}

/** A rule that nothing here knows, copied as it stands. */
export interface CssUnknownRule {
	kind: "unknown";
	text: string;
}

export type CssRule =
	| CssStyleRule
	| CssKeyframe
	| CssDescriptorRule
	| CssGroupRule
	| CssStatement
	| CssImportedRules
	| CssUnknownRule;

/** Plugins change rules in place, so each document works on rules of its own. */
export function cloneRules(rules: readonly CssRule[]): CssRule[] {
	return rules.map((rule) => {
		if ("rules" in rule) {
			return { ...rule, rules: cloneRules(rule.rules) };
		}
		return "declarations" in rule
			? { ...rule, declarations: rule.declarations.map((declaration) => ({ ...declaration })) }
			: { ...rule };
	});
}
