import type { PdfTextContent } from "../library/pdfLibraryTypes.ts";
import { runInFrame } from "../page/runInFrame.ts";

const itemsInFrame = 500;
/** A crowded page of a book has some 500 texts, but maps and technical drawings can hold a hundred thousand. */
const mostItems = 10_000;

/** Bit by bit, or very many texts would stop the page. Those beyond can't be selected. */
export function streamTextContent(textContent: PdfTextContent): ReadableStream<PdfTextContent> {
	const items = textContent.items.slice(0, mostItems);
	let end = 0;
	return new ReadableStream({
		async pull(controller) {
			if (end > 0) {
				await new Promise<void>(runInFrame);
			}
			controller.enqueue({ ...textContent, items: items.slice(end, end + itemsInFrame) });
			end += itemsInFrame;
			if (end >= items.length) {
				controller.close();
			}
		},
	});
}
