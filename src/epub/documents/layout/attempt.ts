import { type StyleValues, tryImportantOnAll } from "./elementStyles.ts";
import type { Rounds } from "./runInRounds.ts";

/** Sets the values as `setImportant` does, but undoes what doesn't help. Answers whether it did. */
export function* attempt(
	elements: readonly HTMLElement[],
	values: StyleValues,
	hasHelped: () => boolean,
): Rounds<boolean> {
	yield;
	const undo = tryImportantOnAll(elements, values);
	yield;
	if (hasHelped()) {
		return true;
	}
	yield;
	undo();
	yield;
	return false;
}
