import { boxOf, childElementCountOf, findAll, textContentOf } from "../../../core/dom/documentMembers.ts";
import { tryImportant } from "./elementStyles.ts";
import type { Rounds } from "./runInRounds.ts";

/** Long names keep columns wide. Answers whether they could be broken into lines of the given width or more. */
export function* breakLongNames(table: HTMLElement, shortestLine: number): Rounds<boolean> {
	const names = findAll(table, "a, a *, code, code *").filter(isLongName);
	if (names.length === 0) {
		return false;
	}
	yield;
	const restores = names.map((name) =>
		// Unlike `overflow-wrap`, it counts when columns get their widths.
		tryImportant(name as HTMLElement, { "word-break": "break-word" }),
	);
	yield;
	if (names.every((name) => boxOf(name).width >= shortestLine)) {
		return true;
	}
	yield;
	for (const restore of restores) {
		restore();
	}
	yield;
	return false;
}

/** Lets columns be as wide as their texts: word processors give a width to every cell. Answers how to undo it. */
export function releaseColumns(table: HTMLElement): () => void {
	const cells = findAll(table, "col, td, th") as HTMLElement[];
	const restores = cells.map((cell) => tryImportant(cell, { width: "auto" }));
	return () => {
		for (const restore of restores) {
			restore();
		}
	};
}

/** Of web addresses, and of things in code. */
function isLongName(element: Element): boolean {
	return childElementCountOf(element) === 0 && /\S{25}/.test(textContentOf(element) ?? "");
}
