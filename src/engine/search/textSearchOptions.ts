import {
	TextSearchQueryWhitespaceMode,
	TextSearchResultExpandMode,
} from "../../core/readingsystem/searchEnumerations.ts";

/** What surrounds a hit in its result. Lengths are UTF-16 code units. */
export interface ITextSearchResultOptions {
	/** How far the context goes on beyond its length. */
	expandMode: TextSearchResultExpandMode;
	/** Such a hit keeps its whole document in memory. */
	includeContentBlocks: boolean;
	numberOfCharactersAfter: number;
	numberOfCharactersBefore: number;
}

export interface ITextSearchQueryOptions {
	ignoreCase: boolean;
	searchResultOptions: ITextSearchResultOptions;
	whitespaceMode: TextSearchQueryWhitespaceMode;
}

export const defaultTextSearchQueryOptions: ITextSearchQueryOptions = {
	ignoreCase: true,
	searchResultOptions: {
		expandMode: TextSearchResultExpandMode.EXPAND_TO_WORD_BOUNDARY,
		includeContentBlocks: false,
		numberOfCharactersAfter: 40,
		numberOfCharactersBefore: 40,
	},
	whitespaceMode: TextSearchQueryWhitespaceMode.COLLAPSE,
};
