/// <reference types="vite/client" />
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { ContentBlockTreeBuilder } from "../../../../src/epub/publication/blocks/ContentBlockTreeBuilder.ts";
import {
	packContentBlockHeaders,
	unpackContentBlockHeaders,
} from "../../../../src/epub/publication/blocks/contentBlockHeaders.ts";
import type { EpubReaderDocument } from "../../../../src/epub/publication/documents/EpubReaderDocument.ts";
import { openArchive } from "../openBook.ts";

/**
 * With eager, the glob is resolved to a ready map from file path to URL, which is empty when the
 * folder holds no books. The suite is then skipped.
 */
const books = import.meta.glob<string>("../../../../samples/books/*.epub", {
	query: "?url",
	import: "default",
	eager: true,
});

let close = () => {};
beforeEach(() => {
	for (const level of ["info", "warn", "error"] as const) {
		vi.spyOn(console, level).mockImplementation(() => {});
	}
});
afterEach(() => {
	vi.restoreAllMocks();
	close();
	close = () => {};
});

/** Some books have thousands of chapters. */
const chaptersPerBook = 20;

/**
 * Takes chapters at even distances, at most chaptersPerBook of them. A spine of 45 gives a
 * distance of 3 and so the 15 chapters 0, 3, up to 42; a spine of up to 20 is taken whole.
 */
async function openChapters(url: string): Promise<EpubReaderDocument[]> {
	const { readerPublication, close: closeBook } = await openArchive(url);
	close = closeBook;
	const spine = readerPublication.getSpine();
	const distance = Math.ceil(spine.length / chaptersPerBook);
	return spine.filter((_, index) => index % distance === 0);
}

const unread = "base, head, link, meta, noscript, script, style, title, audio, img, picture, video";

/** All that is read in a document, without white space. */
function readLetters(document: Document): string {
	// The caller's document must stay whole, so the elements are removed from a copy.
	const read = document.cloneNode(true) as Document;
	for (const element of Array.from(read.querySelectorAll(unread))) {
		element.remove();
	}
	// In JavaScript \s doesn't match U+0085, so it is named on its own.
	return read.documentElement.textContent?.replace(/[\s\u0085]+/g, "") ?? "";
}

describe.skipIf(Object.keys(books).length === 0)("the blocks of a book", () => {
	it.each(Object.entries(books))(
		"%s",
		async (_, url) => {
			let numberOfBlocks = 0;
			for (const readerDocument of await openChapters(url)) {
				const document = await readerDocument.fetchDomDocument();
				const { pathname } = readerDocument.getSourceContentDocument().getContentUrl();
				const headers = new ContentBlockTreeBuilder().build(document);
				expect(unpackContentBlockHeaders(packContentBlockHeaders(headers)), pathname).toEqual(headers);

				const tree = await readerDocument.fetchContentBlockTree();
				const blocks = tree.getBlocks(tree.getHeaders());
				const letters = blocks
					.map((block) => block.getTextContent())
					.join("")
					.replace(/[\s\u0085]+/g, "");
				// Fails on a letter that is lost, doubled or out of order, as the blocks are
				// joined in the order of their headers.
				expect(letters, pathname).toBe(readLetters(document));

				// Else each question would read the headers anew.
				vi.spyOn(readerDocument, "fetchContentBlockTree").mockResolvedValue(tree);
				const lost = [];
				for (const block of blocks) {
					// The location of a whole block must lead back to that block first, from
					// offset 0 over its full length. A second target may follow only if the block
					// has children.
					const [target, next] = await block.getContentLocation().fetchContentBlockTargets("INTERSECTING");
					if (
						target?.getContentBlock() !== block ||
						target.getCharOffset() !== 0 ||
						target.getCharLength() !== block.getTextContent().length ||
						(next === undefined) !== block.isLeaf()
					) {
						lost.push(block.getId());
					}
				}
				expect(lost, pathname).toEqual([]);
				numberOfBlocks += blocks.length;
			}
			// A book without a single block would pass all the checks above.
			expect(numberOfBlocks).toBeGreaterThan(0);
		},
		120_000,
	);
});
