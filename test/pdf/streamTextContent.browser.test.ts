/*
 * Reads the stream of a page's texts to its end and joins its parts again. A page with more than
 * 10,000 texts gives just the first 10,000.
 */
import { expect, it } from "vitest";
import type { PdfTextContent, PdfTextItem } from "../../src/pdf/library/pdfLibraryTypes.ts";
import "../../src/pdf/library/streamIteration.ts";
import { streamTextContent } from "../../src/pdf/textlayer/streamTextContent.ts";

it.each([
	["an empty page", 0, 0],
	["a crowded page", 9500, 9500],
	["a map", 100_000, 10_000],
])("hands on the texts of %s in order", async (_name, count, expected) => {
	// Each text is its own index, so a lost, doubled or misplaced one shows.
	const items = Array.from({ length: count }, (_, index) => ({ str: String(index) }) as PdfTextItem);
	const texts: string[] = [];
	for await (const part of streamTextContent({
		items,
		styles: {},
	}) as unknown as AsyncIterable<PdfTextContent>) {
		texts.push(...part.items.map(({ str }) => str));
	}
	expect(texts).toEqual(items.slice(0, expected).map(({ str }) => str));
});
