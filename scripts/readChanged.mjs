import { readFileSync } from "node:fs";

/** Each change has the text before and after it. */
export function readChanged(path, changes) {
	let contents = readFileSync(path, "utf8");
	for (const [before, after] of changes) {
		if (contents.split(before).length !== 2) {
			throw new Error(`${path} works in another way than before: look whether it still needs changes`);
		}
		contents = contents.replace(before, () => after);
	}
	return contents;
}
