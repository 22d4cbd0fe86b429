/*
 * Hands out text queries, queries around a caller's own searcher, and agents that mark hits in an
 * annotation layer. Queries aren't tied to agents here: the caller passes one to an agent's
 * setSearchQuery. Only the agents are remembered, so that destroy can reach their marks.
 */
import { mergeOptions, type OptionsPatch } from "../../core/options/mergeOptions.ts";
import type { IReaderViewAnnotationLayer } from "../contracts/annotations.ts";
import { ReaderViewSearchAgent } from "./ReaderViewSearchAgent.ts";
import { CustomSearchQuery, TextSearchQuery } from "./SearchQuery.ts";
import type { IReaderDocumentSearcher } from "./searchTypes.ts";
import { defaultTextSearchQueryOptions, type ITextSearchQueryOptions } from "./textSearchOptions.ts";

/** Makes the queries of an engine, and the agents that show their hits. */
export class ReaderDocumentSearch {
	readonly #agents: ReaderViewSearchAgent[] = [];

	createTextQuery(
		queryString: string,
		options?: OptionsPatch<ITextSearchQueryOptions> | null,
	): TextSearchQuery {
		return new TextSearchQuery(queryString, mergeOptions(options, defaultTextSearchQueryOptions));
	}

	/** For embedders. */
	createCustomQuery(searcher: IReaderDocumentSearcher): CustomSearchQuery {
		return new CustomSearchQuery(searcher);
	}

	/** For embedders. */
	createReaderViewSearchAgent(annotationLayer: IReaderViewAnnotationLayer): ReaderViewSearchAgent {
		const agent = new ReaderViewSearchAgent(annotationLayer);
		this.#agents.push(agent);
		return agent;
	}

	/** Takes all marks away. */
	destroy(): void {
		// The splice empties the list as it hands the agents over, so a second call finds none.
		for (const agent of this.#agents.splice(0)) {
			agent.setSearchQuery(null);
		}
	}
}
