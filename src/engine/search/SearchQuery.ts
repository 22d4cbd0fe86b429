import { getOrCreate } from "../../core/collections/getOrCreate.ts";
import type { IReaderDocument } from "../contracts/publication.ts";
import { SearchResultCache } from "./SearchResultCache.ts";
import { SearchResultIterator } from "./SearchResultIterator.ts";
import type { IReaderDocumentSearcher, SearchHit } from "./searchTypes.ts";
import { TextSearcher } from "./TextSearcher.ts";
import type { ITextSearchQueryOptions } from "./textSearchOptions.ts";

/** Searches documents, each of them once in its life. */
abstract class SearchQuery {
	readonly #searcher: IReaderDocumentSearcher;
	/** Weak, since hosts may keep a query when its books are closed. */
	readonly #caches = new WeakMap<IReaderDocument, SearchResultCache>();

	protected constructor(searcher: IReaderDocumentSearcher) {
		this.#searcher = searcher;
	}

	/** The hits come in the order of the documents. `waitForTurn` is called before each document and hit. */
	execute(
		readerDocuments: readonly IReaderDocument[],
		waitForTurn: () => Promise<void> | undefined = () => undefined,
	): SearchResultIterator {
		return new SearchResultIterator(this.#iterate([...readerDocuments], waitForTurn));
	}

	async *#iterate(
		readerDocuments: readonly IReaderDocument[],
		waitForTurn: () => Promise<void> | undefined,
	): AsyncGenerator<SearchHit, void> {
		for (const readerDocument of readerDocuments) {
			await waitForTurn();
			for await (const hit of this.#getCache(readerDocument).iterate()) {
				yield hit;
				await waitForTurn();
			}
		}
	}

	#getCache(readerDocument: IReaderDocument): SearchResultCache {
		return getOrCreate(
			this.#caches,
			readerDocument,
			() => new SearchResultCache(readerDocument, this.#searcher),
		);
	}
}

export class TextSearchQuery extends SearchQuery {
	constructor(text: string, options: ITextSearchQueryOptions) {
		super(new TextSearcher(text, options));
	}
}

/** Searches in a way of the caller's own. */
export class CustomSearchQuery extends SearchQuery {
	constructor(searcher: IReaderDocumentSearcher) {
		super(searcher);
	}
}
