import type { CssDeclaration, CssDeclarationBlock, CssRule, CssStyleRule } from "./cssRules.ts";
import { parseStylesheet } from "./parseCss.ts";

export interface Stylesheet {
	/** What the references of its rules count from. */
	baseUrl: string;
	rules: CssRule[];
}

/** Where a rule or a style attribute stands. */
export interface StylePlace {
	baseUrl: string;
	/** The rules around it, the outermost first. */
	parents: readonly CssRule[];
}

/** All styles of one document, which the plugins change one after the other. */
export class DocumentStyles {
	/** Stands in front of the document's own stylesheets. */
	readonly before: Stylesheet;
	readonly stylesheets: readonly Stylesheet[];
	/** Stands behind them. */
	readonly after: Stylesheet;
	/** One block for each style attribute. */
	readonly attributes: readonly CssDeclarationBlock[];
	readonly #documentUrl: string;

	constructor(
		documentUrl: string,
		stylesheets: readonly Stylesheet[],
		attributes: readonly CssDeclarationBlock[],
	) {
		this.#documentUrl = documentUrl;
		this.before = { baseUrl: documentUrl, rules: [] };
		this.stylesheets = stylesheets;
		this.after = { baseUrl: documentUrl, rules: [] };
		this.attributes = attributes;
	}

	addBefore(css: string): void {
		this.before.rules.push(...parseStylesheet(css));
	}

	addAfter(css: string): void {
		this.after.rules.push(...parseStylesheet(css));
	}

	/** In the order of the cascade. */
	getAllStylesheets(): Stylesheet[] {
		return [this.before, ...this.stylesheets, this.after];
	}

	/** Every rule, those inside other rules included. A visitor may change the rule, not its neighbours. */
	forEachRule(visit: (rule: CssRule, place: StylePlace) => void): void {
		for (const { baseUrl, rules } of this.getAllStylesheets()) {
			visitRules(rules, { baseUrl, parents: [] }, visit);
		}
	}

	/** Puts the rule that `make` gives, if any, right behind a style rule. */
	insertBehind(make: (rule: CssStyleRule) => CssStyleRule | null): void {
		const insert = (rules: readonly CssRule[]): CssRule[] =>
			rules.flatMap((rule) => {
				if ("rules" in rule) {
					rule.rules = insert(rule.rules);
				}
				const added = rule.kind === "style" ? make(rule) : null;
				return added ? [rule, added] : [rule];
			});
		for (const stylesheet of this.getAllStylesheets()) {
			stylesheet.rules = insert(stylesheet.rules);
		}
	}

	/** Every list of declarations that gives elements their look: style rules, animations, style attributes. */
	forEachBlock(visit: (block: CssDeclarationBlock, place: StylePlace) => void): void {
		this.forEachRule((rule, place) => {
			if (rule.kind === "style" || rule.kind === "keyframe") {
				visit(rule, place);
			}
		});
		for (const attribute of this.attributes) {
			visit(attribute, { baseUrl: this.#documentUrl, parents: [] });
		}
	}

	/** Puts the new value in place of a declaration's; null removes the declaration. */
	editValues(edit: (declaration: CssDeclaration) => string | null): void {
		this.forEachBlock((block) => {
			block.declarations = block.declarations.filter((declaration) => {
				const value = edit(declaration);
				declaration.value = value ?? declaration.value;
				return value !== null;
			});
		});
	}
}

function visitRules(
	rules: readonly CssRule[],
	place: StylePlace,
	visit: (rule: CssRule, place: StylePlace) => void,
): void {
	for (const rule of rules) {
		visit(rule, place);
		if ("rules" in rule) {
			const baseUrl = rule.kind === "imported" ? rule.baseUrl : place.baseUrl;
			visitRules(rule.rules, { baseUrl, parents: [...place.parents, rule] }, visit);
		}
	}
}
