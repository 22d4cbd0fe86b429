import { logFailure } from "../core/logging/logFailure.ts";
import type { AsyncTaskQueue } from "../core/tasks/AsyncTaskQueue.ts";
import type { IReaderDocument } from "../engine/contracts/publication.ts";
import type { ReaderDocumentEngineEvent } from "../engine/events/documentEvents.ts";
import type { TextSearchQuery } from "../engine/search/SearchQuery.ts";
import type { SearchHit } from "../engine/search/searchTypes.ts";
import type { ReaderView } from "../engine/view/ReaderView.ts";

export type SearchedView = Pick<
	ReaderView,
	"addEngineEventListener" | "getReaderDocumentsLoadedForRendering" | "removeEngineEventListener"
>;

/** Tells which hits of one query lie in the documents that the view has loaded. */
export class SearchAgent {
	readonly #view: SearchedView;
	readonly #query: TextSearchQuery;
	/** Shared with the agents before and after this one, so that their news come in order. */
	readonly #queue: AsyncTaskQueue;
	readonly #onAdd: (readerDocument: IReaderDocument, hits: readonly SearchHit[]) => Promise<void>;
	readonly #onRemove: (readerDocument: IReaderDocument) => Promise<void>;
	/** Their hits were told, and not taken back yet. */
	readonly #activeDocuments = new Set<IReaderDocument>();
	#destroyed = false;

	/** Both functions settle when the news are sent. */
	constructor(
		view: SearchedView,
		query: TextSearchQuery,
		queue: AsyncTaskQueue,
		onAdd: (readerDocument: IReaderDocument, hits: readonly SearchHit[]) => Promise<void>,
		onRemove: (readerDocument: IReaderDocument) => Promise<void>,
	) {
		this.#view = view;
		this.#query = query;
		this.#queue = queue;
		this.#onAdd = onAdd;
		this.#onRemove = onRemove;
		view.addEngineEventListener("readerDocumentLoaded", this.#handleLoaded);
		view.addEngineEventListener("readerDocumentUnloaded", this.#handleUnloaded);
		for (const readerDocument of view.getReaderDocumentsLoadedForRendering()) {
			this.#schedule(() => this.#add(readerDocument));
		}
	}

	/** All hits that were told are taken back. */
	destroy(): void {
		this.#destroyed = true;
		this.#view.removeEngineEventListener("readerDocumentLoaded", this.#handleLoaded);
		this.#view.removeEngineEventListener("readerDocumentUnloaded", this.#handleUnloaded);
		for (const readerDocument of this.#activeDocuments) {
			this.#schedule(() => this.#remove(readerDocument));
		}
	}

	getQuery(): TextSearchQuery {
		return this.#query;
	}

	readonly #handleLoaded = ({ readerDocument }: ReaderDocumentEngineEvent) =>
		this.#schedule(() => this.#add(readerDocument));

	readonly #handleUnloaded = ({ readerDocument }: ReaderDocumentEngineEvent) =>
		this.#schedule(() => this.#remove(readerDocument));

	#schedule(task: () => Promise<void>): void {
		this.#queue.scheduleTask(task).catch(logFailure);
	}

	async #add(readerDocument: IReaderDocument): Promise<void> {
		if (this.#destroyed || this.#activeDocuments.has(readerDocument)) {
			return;
		}
		const hits: SearchHit[] = [];
		for await (const hit of this.#query.execute([readerDocument])) {
			// The next query waits: a first letter has thousands of hits.
			if (this.#destroyed) {
				return;
			}
			hits.push(hit);
		}
		if (!this.#destroyed) {
			this.#activeDocuments.add(readerDocument);
			await this.#onAdd(readerDocument, hits);
		}
	}

	async #remove(readerDocument: IReaderDocument): Promise<void> {
		if (this.#activeDocuments.delete(readerDocument)) {
			await this.#onRemove(readerDocument);
		}
	}
}
