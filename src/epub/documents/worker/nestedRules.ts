import { chapterLimits } from "../preparation/limits/chapterLimits.ts";
import type { CssDeclaration } from "./cssRules.ts";
import { parseValue, splitList } from "./cssValues.ts";
import { parseDeclarationList } from "./parseCss.ts";

/** With the declarations of rules inside the rule. Those that lie too deep stay texts. */
export function flatten(declarations: readonly CssDeclaration[], depth = 0): readonly CssDeclaration[] {
	if (depth > chapterLimits.depthOfRules || !declarations.some(isNested)) {
		return declarations;
	}
	return declarations.flatMap((declaration) =>
		isNested(declaration) ? flatten(readNested(declaration.value), depth + 1) : declaration,
	);
}

/** The rule and those inside it, each for itself. Conditions around them are left out. */
export function separate(
	selector: string,
	declarations: readonly CssDeclaration[],
	depth = 0,
): { selector: string; declarations: readonly CssDeclaration[] }[] {
	const inner = depth < chapterLimits.depthOfRules ? declarations.filter(isNested) : [];
	return [
		{ selector, declarations: declarations.filter((declaration) => !isNested(declaration)) },
		...inner.flatMap(({ value }) =>
			separate(
				resolveNested(value.slice(0, value.indexOf("{")).trim(), selector),
				readNested(value),
				depth + 1,
			),
		),
	];
}

/** How long the selectors of a rule and those inside it get at most, without writing them: a few signs can ask for millions. */
export function measureNested(rule: string, lengthAround: number): number {
	const selector = rule.slice(0, rule.indexOf("{"));
	const length = selector.length + lengthAround * selector.split(/[&,]/).length;
	return readNested(rule)
		.filter(isNested)
		.reduce((sum, { value }) => sum + measureNested(value, length), length);
}

function resolveNested(selector: string, outer: string): string {
	if (selector.startsWith("@")) {
		return outer;
	}
	const around = `:is(${outer})`;
	return splitList(selector)
		.map((each) => (each.includes("&") ? each.replaceAll("&", around) : `${around} ${each}`))
		.join();
}

export function isNested({ name, value }: Pick<CssDeclaration, "name" | "value">): boolean {
	return name === "" && value.includes("{");
}

function readNested(text: string): CssDeclaration[] {
	const block = parseValue(text).find((component) => component.kind === "block" && component.opening === "{");
	return parseDeclarationList(text.slice((block?.start ?? 0) + 1, block ? block.end - 1 : 0));
}
