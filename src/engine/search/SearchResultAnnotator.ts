/*
 * Marks the hits of a query as annotations of a layer, and follows the view as its documents load
 * and unload. Both events become tasks of one queue: a load searches the document, replaces its
 * old annotations and records which hit each new one stands for. Options are kept by hit rather
 * than by annotation, so they outlast the marks. The view holds the listeners until destroy is
 * called.
 */
import { LumestraErrorType } from "../../core/errors/LumestraError.ts";
import { logFailure } from "../../core/logging/logFailure.ts";
import { AsyncTaskQueue } from "../../core/tasks/AsyncTaskQueue.ts";
import type {
	IReaderViewAnnotation,
	IReaderViewAnnotationLayer,
	IReaderViewAnnotationOptions,
} from "../contracts/annotations.ts";
import type { IReaderDocument } from "../contracts/publication.ts";
import { EngineError } from "../EngineError.ts";
import type { ReaderDocumentEngineEvent } from "../events/documentEvents.ts";
import type { CustomSearchQuery, TextSearchQuery } from "./SearchQuery.ts";
import type { SearchHit } from "./searchTypes.ts";

type AnnotationOptions = Partial<IReaderViewAnnotationOptions>;

/** Keeps the hits of one query marked in all documents that a view has loaded. */
export class SearchResultAnnotator {
	readonly #query: TextSearchQuery | CustomSearchQuery;
	readonly #layer: IReaderViewAnnotationLayer;
	/** One document after the other, in the order in which they came and went. */
	readonly #queue = new AsyncTaskQueue(1);
	readonly #hits = new Map<IReaderViewAnnotation, SearchHit>();
	readonly #annotations = new Map<IReaderDocument, readonly IReaderViewAnnotation[]>();
	/**
	 * The query's cache yields the same hit objects on each run, so a document that is marked
	 * again gets its options back.
	 */
	readonly #options = new Map<SearchHit, AnnotationOptions>();

	constructor(query: TextSearchQuery | CustomSearchQuery, layer: IReaderViewAnnotationLayer) {
		this.#query = query;
		this.#layer = layer;
		const view = layer.getReaderView();
		view.addEngineEventListener("readerDocumentLoaded", this.#handleLoaded);
		view.addEngineEventListener("readerDocumentUnloaded", this.#handleUnloaded);
		// The listeners only see to later documents. One that comes both ways is annotated twice,
		// and the second run replaces the first one's marks.
		for (const readerDocument of view.getReaderDocumentsLoadedForRendering()) {
			this.#schedule(() => this.#annotate(readerDocument));
		}
	}

	destroy(): void {
		const view = this.#layer.getReaderView();
		view.removeEngineEventListener("readerDocumentLoaded", this.#handleLoaded);
		view.removeEngineEventListener("readerDocumentUnloaded", this.#handleUnloaded);
		// The queue must end before the marks are removed: a search that is still awaited then
		// sees this and adds none afterwards.
		this.#queue.destroy(new EngineError(LumestraErrorType.ABORTED));
		// Each step deletes the key that it visits, which a Map allows while it is iterated.
		for (const readerDocument of this.#annotations.keys()) {
			this.#removeAnnotations(readerDocument);
		}
	}

	getHit(annotation: IReaderViewAnnotation): SearchHit | null {
		return this.#hits.get(annotation) ?? null;
	}

	/** Hits that are marked later get them too. */
	setOptions(hits: readonly SearchHit[], options: AnnotationOptions): void {
		for (const hit of hits) {
			this.#options.set(hit, options);
		}
		const changed = new Set(hits);
		for (const [annotation, hit] of this.#hits) {
			if (changed.has(hit)) {
				annotation.setOptions(options);
			}
		}
	}

	forgetOptions(): void {
		this.#options.clear();
	}

	/**
	 * Arrow functions in fields keep `this` and stay the same objects, which removing the
	 * listeners depends on.
	 */
	readonly #handleLoaded = ({ readerDocument }: ReaderDocumentEngineEvent) =>
		this.#schedule(() => this.#annotate(readerDocument));

	readonly #handleUnloaded = ({ readerDocument }: ReaderDocumentEngineEvent) =>
		this.#schedule(() => this.#removeAnnotations(readerDocument));

	#schedule(task: () => Promise<void> | void): void {
		this.#queue
			.scheduleTask(task, 1)
			.catch((error) => logFailure(error, "Failed to create search highlights"));
	}

	async #annotate(readerDocument: IReaderDocument): Promise<void> {
		const hits = await this.#query.execute([readerDocument]).takeRemaining();
		// Marks made after destroy would have nobody left to remove them.
		if (this.#queue.isDestroyed()) {
			return;
		}
		this.#removeAnnotations(readerDocument);
		const annotations = this.#layer.createAnnotations(hits.map(({ contentLocation }) => contentLocation));
		this.#annotations.set(readerDocument, annotations);
		for (const [index, hit] of hits.entries()) {
			// Annotations are paired with hits by index, as the locations were passed in that
			// order.
			const annotation = annotations[index];
			if (annotation) {
				this.#hits.set(annotation, hit);
				const options = this.#options.get(hit);
				if (options) {
					annotation.setOptions(options);
				}
			}
		}
	}

	#removeAnnotations(readerDocument: IReaderDocument): void {
		for (const annotation of this.#annotations.get(readerDocument) ?? []) {
			this.#hits.delete(annotation);
			this.#layer.destroyAnnotation(annotation);
		}
		this.#annotations.delete(readerDocument);
	}
}
