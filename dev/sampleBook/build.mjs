// Packs the sample book's plain files into an EPUB.
import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { createZip } from "./createZip.mjs";

const folder = join(import.meta.dirname, "files");

/** Writes the book to the given path and answers that path. */
export function buildSampleBook(target) {
	const names = readdirSync(folder, { recursive: true })
		.map((name) => name.replaceAll("\\", "/"))
		.filter((name) => statSync(join(folder, name)).isFile())
		.sort();
	const files = names.map((name) => ({ name, bytes: readFileSync(join(folder, name)) }));
	mkdirSync(dirname(target), { recursive: true });
	writeFileSync(target, createEpub(files));
	return target;
}

/** The media type comes first and uncompressed, so that the file can be recognised by its first bytes. */
export function createEpub(files) {
	return createZip([
		{ name: "mimetype", bytes: Buffer.from("application/epub+zip"), stored: true },
		...files,
	]);
}
