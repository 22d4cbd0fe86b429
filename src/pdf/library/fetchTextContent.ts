import type { PdfPageProxy, PdfTextContent } from "./pdfLibraryTypes.ts";
import { replaceRadicals } from "./radicals.ts";
import { sortLines } from "./sortLines.ts";

const controlCharacter = /\p{Cc}/gu;

/**
 * In reading order. Where a font doesn't tell what its signs mean, the library gives their numbers. The lowest ones are
 * mostly spaces.
 */
export async function fetchTextContent(page: PdfPageProxy): Promise<PdfTextContent> {
	const { items, styles } = await page.getTextContent();
	const texts = items.map((item) => ({
		...item,
		str: replaceRadicals(item.str.replace(controlCharacter, " ")),
	}));
	return { items: sortLines(texts), styles };
}
