import { boxOf, childElementCountOf, findAll, textContentOf } from "../../../../core/dom/documentMembers.ts";
import { attempt } from "../attempt.ts";
import { tryImportantOnAll } from "../elementStyles.ts";
import type { Rounds } from "../runInRounds.ts";

/** Long names keep columns wide. Answers whether they could be broken into lines of the given width or more. */
export function* breakLongNames(table: HTMLElement, shortestLine: number): Rounds<boolean> {
	const names = findAll(table, "a, a *, code, code *").filter(isLongName) as HTMLElement[];
	// Unlike `overflow-wrap`, it counts when columns get their widths.
	return (
		names.length > 0 &&
		(yield* attempt(names, { "word-break": "break-word" }, () =>
			names.every((name) => boxOf(name).width >= shortestLine),
		))
	);
}

/** Lets columns be as wide as their texts: word processors give a width to every cell. Answers how to undo it. */
export function releaseColumns(table: HTMLElement): () => void {
	return tryImportantOnAll(findAll(table, "col, td, th") as HTMLElement[], { width: "auto" });
}

/** Of web addresses, and of things in code. */
function isLongName(element: Element): boolean {
	return childElementCountOf(element) === 0 && /\S{25}/.test(textContentOf(element) ?? "");
}
