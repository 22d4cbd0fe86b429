/** How a text query treats white space. */
export const TextSearchQueryWhitespaceMode = {
	COLLAPSE: "COLLAPSE",
	IGNORE: "IGNORE",
} as const;
export type TextSearchQueryWhitespaceMode =
	(typeof TextSearchQueryWhitespaceMode)[keyof typeof TextSearchQueryWhitespaceMode];

/** How the context of a search result is widened. */
export const TextSearchResultExpandMode = {
	NO_EXPAND: "NO_EXPAND",
	EXPAND_TO_WORD_BOUNDARY: "EXPAND_TO_WORD_BOUNDARY",
	EXPAND_TO_CONTENT_BLOCK_BOUNDARY: "EXPAND_TO_CONTENT_BLOCK_BOUNDARY",
} as const;
export type TextSearchResultExpandMode =
	(typeof TextSearchResultExpandMode)[keyof typeof TextSearchResultExpandMode];
