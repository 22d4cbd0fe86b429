/*
 * Joins searchers to queries: hits come one by one from an async iterable, so a search need only
 * go as far as asked.
 */
import type { SearchResultItem } from "../../core/readingsystem/SearchResultItem.ts";
import type { IContentBlock, IContentLocation } from "../contracts/content.ts";
import type { IReaderDocument } from "../contracts/publication.ts";

export type SearchHit = SearchResultItem<IContentLocation, IContentBlock>;

/** Finds the hits of one document, in order. */
export interface IReaderDocumentSearcher {
	search(readerDocument: IReaderDocument): AsyncIterable<SearchHit>;
}
