/**
 * What a chapter may cost. Books come from strangers, and an archive of a few bytes can hold more than any memory. All limits
 * lie far above what books hold that were made to be read. What freezes a browser by a trick is for the app to end.
 */
export const chapterLimits = {
	/** Of all kinds, with comments. A whole Bible with a mark at each verse has half of it. */
	tags: 500_000,
	/** Of text and markup. */
	characters: 10_000_000,
	/** In the archive. A chapter that is packed no tighter may be longer. */
	charactersInByte: 10,
	/** By the `use` elements of one drawing. Diagrams draw every letter so, and formulas do. */
	copiedShapes: 50_000,
	/** Of one picture. Chromium stops the page until one that takes more than 256 MB is decoded, and may run out of memory. */
	pixels: 2 ** 26,
} as const;
