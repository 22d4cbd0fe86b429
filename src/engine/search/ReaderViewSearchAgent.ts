import type {
	IReaderViewAnnotation,
	IReaderViewAnnotationLayer,
	IReaderViewAnnotationOptions,
} from "../contracts/annotations.ts";
import type { CustomSearchQuery, TextSearchQuery } from "./SearchQuery.ts";
import { SearchResultAnnotator } from "./SearchResultAnnotator.ts";
import type { SearchHit } from "./searchTypes.ts";

/**
 * Marks the hits of one query at a time in a reader view.
 * For embedders of the engine: hosts of the reader page mark hits themselves, which `bridge/SearchAgent.ts` tells them.
 */
export class ReaderViewSearchAgent {
	readonly #layer: IReaderViewAnnotationLayer;
	#annotator: SearchResultAnnotator | null = null;

	constructor(layer: IReaderViewAnnotationLayer) {
		this.#layer = layer;
	}

	/** The hits of the query before it are no longer marked. */
	setSearchQuery(query: TextSearchQuery | CustomSearchQuery | null): void {
		this.#annotator?.destroy();
		this.#annotator = query && new SearchResultAnnotator(query, this.#layer);
	}

	getSearchResultItemByAnnotation(annotation: IReaderViewAnnotation): SearchHit | null {
		return this.#annotator?.getHit(annotation) ?? null;
	}

	setSearchResultItemAnnotationOptions(
		items: readonly SearchHit[],
		options: Partial<IReaderViewAnnotationOptions>,
	): void {
		this.#annotator?.setOptions(items, options);
	}

	/** All annotations of the layer go back to its own options. */
	clearAllSearchResultItemAnnotationOptions(): void {
		this.#annotator?.forgetOptions();
		for (const annotation of this.#layer.getAnnotations()) {
			annotation.setOptions(null);
		}
	}
}
