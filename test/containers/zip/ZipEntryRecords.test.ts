/*
 * Checks how a URL leads to an entry when the archive spells the name differently: in another
 * encoding, case or accent form, or with backslashes. A small helper builds the records from bare
 * paths and returns the path of the entry found.
 */
import { expect, it } from "vitest";
import { ZipEntryRecords } from "../../../src/containers/zip/ZipEntryRecords.ts";
import type { IZipEntry } from "../../../src/containers/zip/zipArchiveTypes.ts";
import { createBaseUrl } from "../../../src/containers/zip/zipBaseUrl.ts";
import { URL } from "../../../src/core/url/URL.ts";

function createFind(paths: readonly string[]) {
	const base = createBaseUrl("1");
	const records = new ZipEntryRecords(
		base,
		paths.map((path) => ({ path, compressionMethod: 0, uncompressedSize: 1 }) as IZipEntry),
	);
	return (path: string) => records.find(new URL(path, base))?.entry.path;
}

it("finds names in UTF-8 that the archive doesn't mark as such", () => {
	// The first two names are UTF-8 bytes read as code page 437: "├⌐" stands for "é" and "╞É" for
	// "Ɛ". "Æ" alone is no valid UTF-8 when turned back, so it is found only as itself.
	const find = createFind(["├⌐.xhtml", "╞É", "Æ"]);
	expect(["é.xhtml", "├⌐.xhtml", "Ɛ", "Æ", "è.xhtml"].map(find)).toEqual([
		"├⌐.xhtml",
		"├⌐.xhtml",
		"╞É",
		"Æ",
		undefined,
	]);
});

it("finds names that the archive spells with accents of their own, or with backslashes", () => {
	// A plain U followed by a combining mark, which must match the single letter "Ü" and its lower
	// case.
	const decomposed = "U\u0308bung/a.xhtml";
	expect(["Übung/a.xhtml", "übung/A.xhtml", decomposed].map(createFind([decomposed]))).toEqual([
		decomposed,
		decomposed,
		decomposed,
	]);
	expect(createFind(["OPS\\a.xhtml", "mimetype"])("OPS/a.xhtml")).toBe("OPS\\a.xhtml");
	expect(createFind(["OPS\\├⌐.xhtml"])("OPS/é.xhtml")).toBe("OPS\\├⌐.xhtml");
	// One name with a slash is enough for backslashes to count as ordinary characters.
	expect(createFind(["OPS\\a.xhtml", "OPS/b.xhtml"])("OPS/a.xhtml")).toBeUndefined();
});

it("finds nothing in thousands of folders, which all links in it would repeat", () => {
	// Both names are in the archive, but only the one 50 folders deep can be found, not the one
	// with 5000.
	const [usual, endless] = ["a/".repeat(50), "a/".repeat(5000)];
	expect([usual, endless].map(createFind([usual, endless]))).toEqual([usual, undefined]);
});
