import { createPdf } from "../support/createPdf.ts";

/** A PDF of one line of text for each page, 300 by 400 points. */
export function createTextPdf(texts: readonly string[]): Buffer {
	const pages = texts.map((text) => ({
		box: [0, 0, 300, 400] as const,
		texts: [{ text, x: 40, y: 300, size: 18 }],
	}));
	return Buffer.from(createPdf({ pages }));
}
