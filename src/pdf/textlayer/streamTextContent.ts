import { BackgroundWork } from "../../engine/support/BackgroundWork.ts";
import type { PdfTextContent } from "../library/pdfLibraryTypes.ts";

const itemsAtOnce = 4000;
/** A crowded page of a book has some 500 texts, but maps and technical drawings can hold a hundred thousand. */
const mostItems = 20_000;

/** Bit by bit, or very many texts would stop the page. Those beyond the limit can't be selected. */
export function streamTextContent(textContent: PdfTextContent): ReadableStream<PdfTextContent> {
	const items = textContent.items.slice(0, mostItems);
	const work = new BackgroundWork();
	let end = 0;
	return new ReadableStream({
		async pull(controller) {
			if (end > 0) {
				await work.rest();
			}
			controller.enqueue({ ...textContent, items: items.slice(end, end + itemsAtOnce) });
			end += itemsAtOnce;
			if (end >= items.length) {
				controller.close();
			}
		},
	});
}
