import type { PdfTextItem } from "./pdfLibraryTypes.ts";

export function isRightToLeft({ dir }: PdfTextItem): boolean {
	return dir === "rtl";
}

/** How far along its line a text begins, from the left. */
export function getProgress({ transform }: PdfTextItem): number {
	const [a = 1, b = 0, , , x = 0, y = 0] = transform;
	return (x * a + y * b) / (Math.hypot(a, b) || 1);
}
