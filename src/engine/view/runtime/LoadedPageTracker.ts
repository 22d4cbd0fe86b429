/*
 * Counts loads per page and loaded pages per document, and emits an event through the view model
 * when a count leaves zero or returns to it. A document's count rests on the load counts, since it
 * moves with a page's first load and last removal only. Loading tells of the document before its
 * first page, unloading tells of the last page before the document.
 */
import type { IReaderDocument } from "../../contracts/publication.ts";
import { ReaderDocumentEngineEvent } from "../../events/documentEvents.ts";
import { RenderablePageInternalEvent } from "../../events/internalReaderViewEvents.ts";
import type { IReaderViewModel } from "../readerViewModelTypes.ts";
import type { IRenderableDocumentPage } from "../renderableTypes.ts";

/** Knows which pages, and with them which documents, the runtimes of a view have loaded, and tells of changes. */
export class LoadedPageTracker {
	/**
	 * An entry exists only while its count is at least 1, so the keys alone are the loaded pages.
	 */
	readonly #loadCounts = new Map<IRenderableDocumentPage, number>();
	readonly #pageCounts = new Map<IReaderDocument, number>();
	#model: Pick<IReaderViewModel, "emit" | "getReaderView"> | null;

	constructor(model: Pick<IReaderViewModel, "emit" | "getReaderView">) {
		this.#model = model;
	}

	getPages(): IRenderableDocumentPage[] {
		return [...this.#loadCounts.keys()];
	}

	getReaderDocuments(): IReaderDocument[] {
		return [...this.#pageCounts.keys()];
	}

	isReaderDocumentLoaded(readerDocument: IReaderDocument): boolean {
		return this.#pageCounts.has(readerDocument);
	}

	addPage(page: IRenderableDocumentPage): void {
		if (!this.#model) {
			return;
		}
		const loadCount = (this.#loadCounts.get(page) ?? 0) + 1;
		this.#loadCounts.set(page, loadCount);
		// A page added twice has count 2 but was told of once; it then takes two removals to
		// unload it.
		if (loadCount > 1) {
			return;
		}
		const readerDocument = page.getReaderDocument();
		const pageCount = (this.#pageCounts.get(readerDocument) ?? 0) + 1;
		this.#pageCounts.set(readerDocument, pageCount);
		if (pageCount === 1) {
			this.#tellOfDocument("readerDocumentLoaded", readerDocument);
		}
		// A listener to the document event may have destroyed the tracker, so the model is tested
		// again.
		this.#model?.emit(new RenderablePageInternalEvent("renderablePageLoaded", page));
	}

	removePage(page: IRenderableDocumentPage): void {
		const loadCount = this.#loadCounts.get(page);
		if (!this.#model || !loadCount) {
			return;
		}
		if (loadCount > 1) {
			this.#loadCounts.set(page, loadCount - 1);
			return;
		}
		this.#loadCounts.delete(page);
		this.#model.emit(new RenderablePageInternalEvent("renderablePageUnloaded", page));
		const readerDocument = page.getReaderDocument();
		// If a listener to the page event called destroy, this reads 0 and the delete below
		// answers false, so no document event follows.
		const pageCount = this.#pageCounts.get(readerDocument) ?? 0;
		if (pageCount > 1) {
			this.#pageCounts.set(readerDocument, pageCount - 1);
		} else if (this.#pageCounts.delete(readerDocument)) {
			this.#tellOfDocument("readerDocumentUnloaded", readerDocument);
		}
	}

	/**
	 * Drops the counts without telling of any unloading; later calls to add or remove pages do
	 * nothing.
	 */
	destroy(): void {
		this.#model = null;
		this.#loadCounts.clear();
		this.#pageCounts.clear();
	}

	#tellOfDocument(
		type: "readerDocumentLoaded" | "readerDocumentUnloaded",
		readerDocument: IReaderDocument,
	): void {
		const readerView = this.#model?.getReaderView();
		if (readerView) {
			this.#model?.emit(new ReaderDocumentEngineEvent(type, { readerDocument, readerView }));
		}
	}
}
