/*
 * Searches a book in two ways at once. search takes hits in batches from an iterator and fills the
 * list, while a search agent reports the hits of single documents, which #mark turns into
 * annotations. load has to come before a search, as it sets the documents to look in and, the
 * first time, creates the layer and the agent.
 */
import type { BookHost, LoadResponse } from "./BookHost.ts";
import type { DevHost } from "./DevHost.ts";

interface Hit {
	locator: unknown;
	matchingText: string;
	textAfter: string;
	textBefore: string;
}

const layerId = 2;
const agentId = 1;
/** So many hits come at a time. */
const batchSize = 20;
/**
 * Hits beyond this are still counted, but get no entry in the list.
 */
const mostListed = 500;

/** Looks for a text in the whole book, lists the hits as they are found, and marks those on the pages. */
export class SearchControls {
	readonly #host: DevHost;
	readonly #book: BookHost;
	readonly #field = document.getElementById("search") as HTMLInputElement;
	readonly #list = document.getElementById("hits") as HTMLElement;
	readonly #count = document.getElementById("hitCount") as HTMLElement;
	/** Ids of the marks in each loaded document. */
	readonly #marks = new Map<unknown, readonly number[]>();
	#documents: object[] = [];
	#lastSearch = 0;
	#lastMark = 0;

	constructor(host: DevHost, book: BookHost) {
		this.#host = host;
		this.#book = book;
		// The change event comes when the input is committed, not with each key.
		this.#field.onchange = () => this.search(this.#field.value);
		host.listen((notification) => {
			const { items, publicationId, readerDocumentIndex, type } = notification;
			if (publicationId !== book.publicationId) {
				return;
			}
			if (type === "ISearchAgentReplaceAnnotationsNotification") {
				this.#mark(readerDocumentIndex, items as Hit[]);
			} else if (type === "ISearchAgentRemoveAnnotationsNotification") {
				this.#mark(readerDocumentIndex, []);
			}
		});
	}

	/** For the book that was just opened. */
	load({ publicationId, readerPublication }: LoadResponse): void {
		// The documents double as a flag: close leaves them in place, so later books reuse the
		// layer and the agent.
		if (this.#documents.length === 0) {
			this.#host.notify("VIEW", "IViewCreateAnnotationLayerNotification", { layerId });
			this.#host.notify("ANNOTATION_LAYER", "IAnnotationLayerSetDefaultViewAnnotationOptionsNotification", {
				layerId,
				defaultViewAnnotationOptions: { rangeStyle: { background: "rgba(255, 140, 0, 0.4)" } },
			});
			this.#notify("CreateAgent", { agentId });
		}
		this.#documents = readerPublication.spine.map((_, readerDocumentIndex) => ({
			publicationId,
			readerDocumentIndex,
		}));
	}

	/** To be called before the book is closed: its hits would mark words of the next one. */
	close(): void {
		if (this.#documents.length > 0) {
			this.#field.value = "";
			// An empty search takes the query from the agent, empties the list and outdates a
			// search that is still running.
			this.search("");
			this.#host.notify("ANNOTATION_LAYER", "IAnnotationLayerDestroyAllViewAnnotationsNotification", {
				layerId,
			});
			// These marks were just destroyed, so #mark must not try to remove them again.
			this.#marks.clear();
		}
	}

	async search(queryString: string): Promise<void> {
		const formerId = this.#lastSearch;
		// One number names the query and its iterator, and tells below whether this search is
		// still the last.
		const id = ++this.#lastSearch;
		this.#list.replaceChildren();
		this.#count.textContent = "";
		this.#notify("CreateTextQuery", { queryId: id, queryString });
		// The agent gets its new query, or none, before the former one is destroyed.
		this.#notify("AgentSetQuery", { agentId, queryId: queryString ? id : null });
		this.#notify("DestroyTextQuery", { queryId: formerId });
		this.#notify("DestroyIterator", { searchResultIteratorId: formerId });
		this.#notify("ExecuteQuery", {
			queryId: id,
			readerPublicationDocumentIndexes: this.#documents,
			searchResultIteratorId: id,
		});
		for (let count = 0, isAtEnd = queryString === ""; !isAtEnd; ) {
			const { items } = await this.#host.request<{ items: Hit[] }>(
				"READER_DOCUMENT_SEARCH",
				"ISearchIteratorTakeRequest",
				{ amount: batchSize, searchResultIteratorId: id },
			);
			// A newer search has emptied the list meanwhile, so these hits no longer belong there.
			if (id !== this.#lastSearch) {
				return;
			}
			count += items.length;
			// A short batch is the last: 45 hits come as 20, 20 and 5. With exactly 40, a third
			// and empty batch ends the loop.
			isAtEnd = items.length < batchSize;
			this.#count.textContent = `${count} found${isAtEnd ? "" : " so far"}`;
			if (count <= mostListed) {
				for (const hit of items) {
					this.#list.append(this.#createEntry(hit));
				}
			}
		}
	}

	#createEntry({ locator, matchingText, textAfter, textBefore }: Hit): HTMLElement {
		const button = document.createElement("button");
		const match = document.createElement("b");
		match.textContent = matchingText;
		const chapter = document.createElement("small");
		button.type = "button";
		button.dir = "auto";
		button.append(textBefore, match, textAfter, " ", chapter);
		button.onclick = () => this.#book.goTo(locator).catch(() => {});
		// The entry is returned with an empty chapter, which is filled in when the title arrives.
		// So the order of the list doesn't depend on the answers, and a failure just leaves the
		// title out.
		this.#book.fetchChapterTitle(locator).then(
			(title) => {
				chapter.textContent = title;
			},
			() => {},
		);
		return button;
	}

	#mark(readerDocumentIndex: unknown, hits: readonly Hit[]): void {
		// Replaces all marks of one document: the old ones go first, and an empty list of hits
		// leaves it without any.
		for (const viewAnnotationId of this.#marks.get(readerDocumentIndex) ?? []) {
			this.#host.notify("ANNOTATION_LAYER", "IAnnotationLayerDestroyViewAnnotationNotification", {
				layerId,
				viewAnnotationId,
			});
		}
		// Ids run on across documents and books: after 3 hits in one document, the next one starts
		// with 4. So no two marks on the layer share an id.
		const viewAnnotationDefs = hits.map(({ locator }) => ({ locator, viewAnnotationId: ++this.#lastMark }));
		this.#marks.set(
			readerDocumentIndex,
			viewAnnotationDefs.map(({ viewAnnotationId }) => viewAnnotationId),
		);
		this.#host.notify("ANNOTATION_LAYER", "IAnnotationLayerCreateViewAnnotationsNotification", {
			layerId,
			viewAnnotationDefs,
		});
	}

	#notify(action: string, fields: object): void {
		this.#host.notify("READER_DOCUMENT_SEARCH", `ISearch${action}Notification`, fields);
	}
}
