import type { IReaderDocument } from "../contracts/publication.ts";
import type { IReaderDocumentSearcher, SearchHit } from "./searchTypes.ts";

const finishedSearch: AsyncIterator<SearchHit> = { next: async () => ({ done: true, value: undefined }) };

/** What a query found in one document. The search runs once, however many ask for its hits. */
export class SearchResultCache {
	readonly #readerDocument: IReaderDocument;
	readonly #searcher: IReaderDocumentSearcher;
	readonly #hits: SearchHit[] = [];
	#search: AsyncIterator<SearchHit> | null = null;

	constructor(readerDocument: IReaderDocument, searcher: IReaderDocumentSearcher) {
		this.#readerDocument = readerDocument;
		this.#searcher = searcher;
	}

	/** All hits from the first on: those that are known, then those that are found further on. */
	async *iterate(): AsyncGenerator<SearchHit, void> {
		let index = 0;
		let isAtEnd = false;
		while (!isAtEnd || index < this.#hits.length) {
			const hit = this.#hits[index];
			if (hit) {
				index++;
				yield hit;
			} else {
				isAtEnd = await this.#findNext();
			}
		}
	}

	/** Whether the search has ended. A loop over it would close it for the others that wait for its hits. */
	async #findNext(): Promise<boolean> {
		this.#search ??= this.#searcher.search(this.#readerDocument)[Symbol.asyncIterator]();
		const result = await this.#search.next();
		if (result.done) {
			// Even then the old one would hold on to its parsed document.
			this.#search = finishedSearch;
		} else {
			this.#hits.push(result.value);
		}
		return result.done === true;
	}
}
