// A folder of src/ imports only from itself and from the rooms above it in this list.
import { readdirSync, readFileSync } from "node:fs";
import { dirname, join, normalize, relative } from "node:path";

/**
 * The order is the rule: a smaller index is a room further up, which those below may import from.
 * An entry is the beginning of a path under src/, so it can also name a single file.
 */
const rooms = [
	["core/"],
	["containers/"],
	["engine/"],
	["renderers/"],
	["epub/contracts.ts"],
	["epub/documents/"],
	["epub/publication/"],
	["pdf/"],
	["bridge/"],
	["payment/"],
];
/** Formats don't know each other, and the payment pages stand alone. */
const closedTo = { "pdf/": ["epub/"], "payment/": [""] };

const source = "src";
const failures = [];

/**
 * Gives -1 for a path outside all rooms. The check below refuses that for either end of an import,
 * so a new folder needs its entry in the list first.
 */
function roomOf(file) {
	return rooms.findIndex((names) => names.some((name) => file.startsWith(name)));
}

for (const entry of readdirSync(source, { recursive: true })) {
	const file = entry.replaceAll("\\", "/");
	if (!/\.(ts|mts)$/.test(file) || file.endsWith(".d.ts")) {
		continue;
	}
	const room = roomOf(file);
	const text = readFileSync(join(source, file), "utf8");
	// Finds static imports, re-exports and import() calls, but only with a double-quoted path that
	// begins with a dot. Packages pass unseen.
	for (const [, path] of text.matchAll(/(?:from|import)\s*\(?\s*"(\.[^"]+)"/g)) {
		// In epub/documents/a.ts, "../contracts.ts" becomes epub/contracts.ts: room 4, imported
		// from room 5, which is allowed.
		const target = normalize(relative(source, join(source, dirname(file), path))).replaceAll("\\", "/");
		const targetRoom = roomOf(target);
		// This closes what the order alone would leave open, as epub/ stands above pdf/. The empty
		// string begins every path, so payment/ can import only from itself.
		const closed = Object.entries(closedTo).some(
			([folder, others]) =>
				file.startsWith(folder) &&
				!target.startsWith(folder) &&
				others.some((other) => target.startsWith(other)),
		);
		if (room < 0 || targetRoom < 0 || targetRoom > room || closed) {
			failures.push(`src/${file} must not import ${target}`);
		}
	}
}

if (failures.length > 0) {
	console.error(failures.join("\n"));
	process.exit(1);
}
