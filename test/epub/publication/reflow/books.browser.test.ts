/// <reference types="vite/client" />
import { describe, expect, it } from "vitest";
import { ZipResourceProvider } from "../../../../src/containers/zip/ZipResourceProvider.ts";
import { cutPages, findFaults, openPageFrame } from "./pageFrame.ts";

/**
 * Maps the path of each sample book to its address. Without sample books the map is empty, and the
 * whole suite below is skipped.
 */
const books = import.meta.glob<string>("../../../../samples/books/*.epub", {
	query: "?url",
	import: "default",
	eager: true,
});

/** Chapters that are hard to cut, each for another reason. */
const chapters: [book: string, file: string, reason: string][] = [
	["moby-dick-mo", "chapter_054.xhtml", "plain prose with margins"],
	["wasteland-otf-obf", "wasteland-content.xhtml", "verse with numbered lines"],
	["regime-anticancer-arabic", "", "right to left"],
	["georgia-cfi", "georgia.xhtml", "nested sections and pictures"],
	["childrens-literature", "s04.xhtml", "forced breaks"],
	["mahabharata", "b01002.xhtml", "text straight in the body"],
	["kusamakura-preview", "一.xhtml", "ruby and no spaces"],
	["linear-algebra", "fcla-xml-2.30li100.xhtml", "formulas in every line"],
];

/** The chapter with its style sheets inside, as a frame without the book around it needs them. */
async function readChapter(address: string, file: string): Promise<Blob> {
	const archive = await (await fetch(address)).arrayBuffer();
	const provider = await ZipResourceProvider.createFromArrayBuffer(archive, true);
	const files = provider.getResourceManifest() ?? [];
	const readAll = async (suffix: string) => {
		// Addresses in the manifest can be percent-encoded, so they are decoded before a name such
		// as 一.xhtml is compared.
		const matching = files.filter(({ url }) => decodeURI(url).endsWith(suffix));
		return Promise.all(matching.map(async ({ url }) => (await provider.fetch(url)).asText()));
	};
	// An empty file name selects every .xhtml file, and the longest text among them becomes the
	// chapter.
	const texts = await readAll(file || ".xhtml");
	const longest = texts.reduce((best, text) => (text.length > best.length ? text : best), "");
	const styles = (await readAll(".css")).join("\n").replace(/@(import|charset)[^;]*;/g, "");
	provider.destroy();
	// CDATA keeps ampersands and angle brackets in the styles from being parsed as XML. The
	// replacement is a function because a string would have patterns such as $& expanded.
	const withStyles = longest.replace("</head>", () => `<style><![CDATA[${styles}]]></style></head>`);
	return new Blob([withStyles], { type: "application/xhtml+xml" });
}

describe.skipIf(Object.keys(books).length === 0)("chapters of real books", () => {
	it.each(chapters)("%s: %s (%s)", async (book, file) => {
		const address = Object.entries(books).find(([path]) => path.endsWith(`/${book}.epub`))?.[1] ?? "";
		const frame = await openPageFrame(await readChapter(address, file));
		// Read before findFaults runs, which replaces the frame's body with one page after
		// another.
		const text = frame.contentDocument?.body.textContent;
		const pages = cutPages(frame);
		expect(pages.length).toBeGreaterThan(9);
		// Compared without normalizing white space, so text that is lost, repeated or moved
		// between pages fails.
		expect(pages.map(({ pageContent }) => pageContent.textContent).join("")).toBe(text);
		expect(findFaults(frame, pages)).toEqual([]);
	});
});
