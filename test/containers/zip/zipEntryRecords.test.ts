/*
 * Checks that an entry is found by its real name when the UTF-8 bytes of that name were decoded as
 * code page 437.
 */
import { expect, it } from "vitest";
import type { IZipEntry } from "../../../src/containers/zip/zipArchiveTypes.ts";
import { createBaseUrl } from "../../../src/containers/zip/zipBaseUrl.ts";
import { ZipEntryRecords } from "../../../src/containers/zip/zipEntryRecords.ts";
import { URL } from "../../../src/core/url/URL.ts";

it("finds names in UTF-8 that the archive doesn't mark as such", () => {
	const base = createBaseUrl("1");
	// The bytes of "é" are C3 A9, which that code page shows as "├⌐". "Æ" stands for the single
	// byte 92, which isn't valid UTF-8, so it keeps its own name.
	const paths = ["├⌐.xhtml", "╞É", "Æ"];
	const records = new ZipEntryRecords(
		base,
		paths.map((path) => ({ path, compressionMethod: 0, uncompressedSize: 1 }) as IZipEntry),
	);
	const find = (path: string) => records.find(new URL(path, base))?.entry.path;
	expect(["é.xhtml", "├⌐.xhtml", "Ɛ", "Æ", "è.xhtml"].map(find)).toEqual([
		"├⌐.xhtml",
		"├⌐.xhtml",
		"╞É",
		"Æ",
		undefined,
	]);
});
