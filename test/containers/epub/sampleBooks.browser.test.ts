/// <reference types="vite/client" />
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { EpubOcfResourceProvider } from "../../../src/containers/epub/EpubOcfResourceProvider.ts";
import { ZipResourceProvider } from "../../../src/containers/zip/ZipResourceProvider.ts";
import { RecordingSource } from "../zip/RecordingSource.ts";

/**
 * Maps each sample's path to its URL without loading the book. With no samples present the record
 * is empty, and the suite is skipped.
 */
const books = import.meta.glob<string>(
	["../../../samples/books/*.epub", "../../../samples/epub-tests/{ocf,pkg}-*.epub"],
	{ query: "?url", import: "default", eager: true },
);

const fetchBytes = async (url: string) => new Uint8Array(await (await fetch(url)).arrayBuffer());

beforeEach(() => {
	// The books' messages are silenced, not checked.
	for (const level of ["info", "warn", "error"] as const) {
		vi.spyOn(console, level).mockImplementation(() => {});
	}
});

afterEach(() => {
	vi.restoreAllMocks();
});

/** Opens the book both ways and compares it with its own files. */
async function checkBook(name: string, url: string): Promise<void> {
	const bytes = await fetchBytes(url);
	// `slice()` copies the bytes, so the zip provider and the `RecordingSource` below don't share
	// a buffer.
	const zip = await ZipResourceProvider.createFromArrayBuffer(bytes.slice().buffer, true);
	const signature = zip.getCentralDirectorySha1Signature();
	// The second container doesn't create its zip, so it gets a callback that destroys it.
	const containers = await Promise.all([
		EpubOcfResourceProvider.createFromRandomAccessDataSource(new RecordingSource(bytes)),
		EpubOcfResourceProvider.createFromBackingResourceProvider(zip, signature, null, () => zip.destroy()),
	]);
	const [publication, other] = containers.map((container) => container.getDefaultPublication());
	if (!publication || !other) {
		throw new Error(`${name} has no publication`);
	}
	expect(publication.toJSON()).toEqual(other.toJSON());

	const select = (selector: string) => Array.from(publication.getOpfDocument().querySelectorAll(selector));
	const spine = publication.getSpine().map((item) => item.getOpfSpineItemElement());
	// Holds just when no spine reference was dropped or moved.
	expect(spine, name).toEqual(select("spine > itemref"));
	const titles = publication.getMetadata().getTitles();
	expect(
		titles.map(({ content }) => content.value),
		name,
	).toEqual(select("metadata > title").map((title) => title.textContent?.trim()));
	const items = publication.getEpubResourceProvider().getResourceManifest();
	expect(items, name).toHaveLength(select("manifest > item").length);

	const files = zip.getResourceManifest();
	// Reads each file to its end and compares the length with the size listed in the zip.
	const lengths = files.map(async (file) => (await (await zip.fetch(file.url)).asUint8Array()).length);
	expect(await Promise.all(lengths), name).toEqual(files.map(({ size }) => size));
	// Comes last, because the length checks above still read from `zip`.
	for (const container of containers) {
		container.destroy();
	}
}

describe.skipIf(Object.keys(books).length === 0)("the sample books", () => {
	it("say what their package documents say, and give every file in its full length", async () => {
		const waiting = Object.entries(books);
		const checkNext = async (): Promise<void> => {
			// Four workers draw from one array. Nothing is awaited between `pop` and the test of
			// its result, so no book is taken twice, and at most four are open at a time.
			for (let book = waiting.pop(); book; book = waiting.pop()) {
				await checkBook(...book);
			}
		};
		await Promise.all(Array.from({ length: 4 }, checkNext));
	}, 120_000);

	it("have their obfuscated fonts restored", async () => {
		const url = Object.entries(books).find(([path]) => path.includes("wasteland-otf-obf"))?.[1] ?? "";
		const container = await EpubOcfResourceProvider.createFromBlob(new Blob([await fetchBytes(url)]));
		const entries = container.getDrmManager().getXmlEncryptionInfo()?.getEncryptedDataEntries() ?? [];
		// Without this check an empty list would skip the loop and prove nothing.
		expect(entries.length).toBeGreaterThan(0);
		for (const { cipherRefUrl } of entries) {
			const font = await (await container.fetch(cipherRefUrl)).asUint8Array();
			// An OpenType font with CFF outlines starts with the tag `OTTO`, which appears here
			// just when the bytes were restored.
			expect(String.fromCharCode(...font.subarray(0, 4))).toBe("OTTO");
		}
		container.destroy();
	});
});
