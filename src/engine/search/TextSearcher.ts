import { LumestraError } from "../../core/errors/LumestraError.ts";
import { Logger } from "../../core/logging/Logger.ts";
import { SearchResultItem } from "../../core/readingsystem/SearchResultItem.ts";
import type { IContentBlockTree, IContentLocation } from "../contracts/content.ts";
import type { IReaderDocument } from "../contracts/publication.ts";
import { EngineError, EngineErrorType } from "../EngineError.ts";
import { allBusyConditions, BackgroundWork } from "../support/BackgroundWork.ts";
import { createTextSearchPattern } from "./createTextSearchPattern.ts";
import { SearchedText, type TextMatch } from "./SearchedText.ts";
import type { IReaderDocumentSearcher, SearchHit } from "./searchTypes.ts";
import { getTextAfter, getTextBefore } from "./textContexts.ts";
import type { ITextSearchQueryOptions } from "./textSearchOptions.ts";

/** The reader waits for hits, too: only what he sees and does goes before them, not the pages beside. */
const busyConditions = { ...allBusyConditions, pauseOnOffscreenContentRendering: false };

/** Looks for a text in the text blocks of documents. */
export class TextSearcher implements IReaderDocumentSearcher {
	readonly #text: string;
	readonly #pattern: RegExp | null;
	readonly #options: ITextSearchQueryOptions;

	constructor(text: string, options: ITextSearchQueryOptions) {
		this.#text = text;
		this.#pattern = createTextSearchPattern(text, options);
		this.#options = options;
	}

	/** Never fails: a document that can't be read has no hits. The log says why, unless the book was closed. */
	async *search(readerDocument: IReaderDocument): AsyncGenerator<SearchHit, void> {
		if (!this.#pattern) {
			return;
		}
		try {
			const engine = readerDocument.getReaderPublication().getReadingSystemEngine();
			const work = new BackgroundWork(engine, busyConditions);
			// Documents that are missing take no time, but there may be ten thousands.
			await work.rest();
			const tree = await readerDocument.fetchContentBlockTree();
			const searched = await work.run(SearchedText.read(tree, await tree.fetchTextLayout()));
			const pattern = searched.hasLineHyphens()
				? createTextSearchPattern(this.#text, this.#options, true)
				: this.#pattern;
			for (const match of pattern ? searched.findMatches(pattern) : []) {
				yield this.#createHit(tree, searched, match, readerDocument);
				await work.rest();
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
		tree: IContentBlockTree,
		{ shown }: SearchedText,
		match: TextMatch,
		readerDocument: IReaderDocument,
	): SearchHit {
		const { searchResultOptions } = this.#options;
		const { place, text } = match;
		return new SearchResultItem({
			contentLocation: locate(tree, match),
			contentBlocks: searchResultOptions.includeContentBlocks ? shown.getBlocks(place) : undefined,
			matchingText: text,
			textBefore: getTextBefore(shown, place.start, searchResultOptions),
			textAfter: getTextAfter(shown, place.end, searchResultOptions),
			readerDocumentIndexInSpine: readerDocument.getIndexInSpine(),
		});
	}
}

/** Where blocks can't be joined to one place, the hit is found by its beginning. */
function locate(tree: IContentBlockTree, { endPoint, startPoint }: TextMatch): IContentLocation {
	const { block, offset } = startPoint;
	try {
		return withLocator(tree.createTextLocation(startPoint, endPoint));
	} catch (error) {
		if (endPoint.block === block) {
			throw error;
		}
		Logger.logWarning(error);
		return withLocator(block.getContentLocation(offset, block.getTextContent().length - offset));
	}
}

/** Without its locator a location holds on to the whole parsed document. */
function withLocator(location: IContentLocation): IContentLocation {
	location.getLocator();
	return location;
}
