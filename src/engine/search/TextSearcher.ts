import { LumestraError } from "../../core/errors/LumestraError.ts";
import { Logger } from "../../core/logging/Logger.ts";
import { SearchResultItem } from "../../core/readingsystem/SearchResultItem.ts";
import type { IReaderDocument } from "../contracts/publication.ts";
import { EngineError, EngineErrorType } from "../EngineError.ts";
import { createTextSearchPattern } from "./createTextSearchPattern.ts";
import { pauseForPage } from "./pauseForPage.ts";
import { SearchedText } from "./SearchedText.ts";
import type { IReaderDocumentSearcher, SearchHit } from "./searchTypes.ts";
import type { ITextSearchQueryOptions } from "./textSearchOptions.ts";

/** Looks for a text in the text blocks of documents. */
export class TextSearcher implements IReaderDocumentSearcher {
	readonly #pattern: RegExp | null;
	readonly #options: ITextSearchQueryOptions;

	constructor(text: string, options: ITextSearchQueryOptions) {
		this.#pattern = createTextSearchPattern(text, options);
		this.#options = options;
	}

	/** Never fails: a document that can't be read has no hits. The log says why, unless the book was closed. */
	async *search(readerDocument: IReaderDocument): AsyncGenerator<SearchHit, void> {
		if (!this.#pattern) {
			return;
		}
		try {
			const searched = await SearchedText.read(await readerDocument.fetchContentBlockTree());
			for (const match of searched.text.matchAll(this.#pattern)) {
				const hit = this.#createHit(searched, match, readerDocument);
				if (hit) {
					yield hit;
				}
				await pauseForPage();
			}
		} catch (error) {
			if (LumestraError.isLumestraAbortedError(error)) {
				return;
			}
			Logger.logError(error);
			Logger.logError(
				new EngineError(
					EngineErrorType.READER_DOCUMENT_SEARCH_ERROR,
					`Failed to search in ReaderDocument with indexInSpine=${readerDocument.getIndexInSpine()}: ` +
						readerDocument.getSourceContentDocument().getContentUrl(),
				),
			);
		}
	}

	#createHit(
		searched: SearchedText,
		{ 0: matchingText, index: start = 0 }: RegExpMatchArray,
		readerDocument: IReaderDocument,
	): SearchHit | null {
		const { searchResultOptions } = this.#options;
		const end = start + matchingText.length;
		const contentLocation = searched.getContentLocation(start, end);
		if (!contentLocation) {
			return null;
		}
		// Without its locator a location holds on to the whole parsed document.
		contentLocation.getLocator();
		return new SearchResultItem({
			contentLocation,
			contentBlocks: searchResultOptions.includeContentBlocks ? searched.getBlocks(start, end) : undefined,
			matchingText,
			textBefore: searched.getTextBefore(start, searchResultOptions),
			textAfter: searched.getTextAfter(end, searchResultOptions),
			readerDocumentIndexInSpine: readerDocument.getIndexInSpine(),
		});
	}
}
