/*
 * Makes PDFs of any length by cutting generated paragraphs into lines of at most 70 characters.
 */
import { createPdf } from "../test/support/createPdf.ts";
import { createParagraphs } from "./texts.ts";

/**
 * At 20 units a line from 750 down, the last one lies at 70.
 */
const linesOnPage = 35;

/** Pages full of text. */
export function createLongPdf(numberOfPages: number): Uint8Array {
	const lines = createParagraphs(numberOfPages * 2000).flatMap((text) => text.match(/.{1,70}/g) ?? []);
	return createPdf({
		pages: Array.from({ length: numberOfPages }, (_, page) => ({
			texts: Array.from({ length: linesOnPage }, (_, line) => ({
				text: lines[(page * linesOnPage + line) % lines.length] ?? "",
				x: 40,
				y: 750 - line * 20,
				size: 12,
			})),
		})),
	});
}
