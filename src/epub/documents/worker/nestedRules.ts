import { chapterLimits } from "../preparation/limits/chapterLimits.ts";
import type { CssDeclaration } from "./cssRules.ts";
import { parseValue } from "./cssValues.ts";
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

export function isNested({ name, value }: Pick<CssDeclaration, "name" | "value">): boolean {
	return name === "" && value.includes("{");
}

function readNested(text: string): CssDeclaration[] {
	const block = parseValue(text).find((component) => component.kind === "block" && component.opening === "{");
	return parseDeclarationList(text.slice((block?.start ?? 0) + 1, block ? block.end - 1 : 0));
}
