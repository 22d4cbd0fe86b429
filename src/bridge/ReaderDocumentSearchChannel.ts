/*
 * Runs text searches for the host in two ways. With an iterator the host pulls: it creates a
 * query, executes it over chosen documents and then asks for the next hit, for some or for the
 * rest. With an agent the results are pushed: it gets the view and a query, and what it reports
 * goes out as notifications. Setting up and tearing down is done by notifications and only
 * fetching hits by requests, so the notification that executes a query has to arrive before the
 * first request for its hits.
 */
import { LumestraErrorType } from "../core/errors/LumestraError.ts";
import { Logger } from "../core/logging/Logger.ts";
import { AsyncTaskQueue } from "../core/tasks/AsyncTaskQueue.ts";
import type { IReaderDocument, IReaderPublication } from "../engine/contracts/publication.ts";
import type { ReaderDocumentSearch } from "../engine/search/ReaderDocumentSearch.ts";
import type { TextSearchQuery } from "../engine/search/SearchQuery.ts";
import type { SearchResultIterator } from "../engine/search/SearchResultIterator.ts";
import { BridgeChannel } from "./BridgeChannel.ts";
import { NativeSdkError } from "./bridgeErrors.ts";
import type { BridgePayload, ChannelId } from "./envelopes.ts";
import { findReaderDocuments } from "./findReaderDocuments.ts";
import { readList, readNumber, readOptionalNumber, readOptionalRecord, readText } from "./payloadFields.ts";
import { createResponse, rejectUnexpectedRequest } from "./responses.ts";
import { SearchAgent, type SearchedView } from "./SearchAgent.ts";
import { warnOfUnexpectedNotification } from "./unexpectedNames.ts";
import { unlessAborted } from "./unlessAborted.ts";

/**
 * The queue belongs to the id and not to the `SearchAgent`: when the query changes, the agent is
 * replaced but the queue stays. `agent` is null as long as no query is set.
 */
interface AgentRecord {
	agent: SearchAgent | null;
	readonly queue: AsyncTaskQueue;
}

interface SearchRecord {
	/** Aborted when one of its books is closed. */
	readonly closing: AbortController;
	readonly iterator: SearchResultIterator;
	/** How many requests of the host wait for hits. */
	openRequests: number;
	/**
	 * Can hold several books, since one search may run over documents of more than one.
	 */
	readonly readerPublications: ReadonlySet<IReaderPublication>;
}

/**
 * How soon a search that was given up looks again whether it may go on. Hosts ask for hits in portions: if each
 * answer woke the old search, it would read a chapter while the next portion is wanted.
 */
const lookAgainMs = 30;

/** Searches for the host, which chooses the ids of its queries, iterators and agents. */
export class ReaderDocumentSearchChannel extends BridgeChannel {
	readonly #search: Pick<ReaderDocumentSearch, "createTextQuery">;
	readonly #view: SearchedView;
	readonly #readerPublications: ReadonlyMap<number, IReaderPublication>;
	readonly #agents = new Map<number, AgentRecord>();
	readonly #queries = new Map<number, TextSearchQuery>();
	/**
	 * Holds the searches that the host still wants. One that was given up is missing here, though
	 * a request for its hits may still be running.
	 */
	readonly #searches = new Map<number, SearchRecord>();

	constructor(
		search: Pick<ReaderDocumentSearch, "createTextQuery">,
		view: SearchedView,
		readerPublications: ReadonlyMap<number, IReaderPublication>,
	) {
		super();
		this.#search = search;
		this.#view = view;
		this.#readerPublications = readerPublications;
	}

	getChannelId(): ChannelId {
		return "READER_DOCUMENT_SEARCH";
	}

	override handleIncomingNotification(payload: BridgePayload): void {
		switch (payload.type) {
			case "ISearchCreateAgentNotification":
				this.#createAgent(readNumber(payload, "agentId"));
				break;
			case "ISearchAgentSetQueryNotification":
				this.#setAgentQuery(payload);
				break;
			case "ISearchDestroyAgentNotification":
				this.#destroyAgent(payload);
				break;
			case "ISearchCreateTextQueryNotification":
				this.#queries.set(
					readNumber(payload, "queryId"),
					this.#search.createTextQuery(
						readText(payload, "queryString"),
						readOptionalRecord(payload, "options"),
					),
				);
				break;
			case "ISearchDestroyTextQueryNotification":
				// Only the id is forgotten. Agents and searches made from the query hold the
				// object itself and carry on.
				this.#queries.delete(readNumber(payload, "queryId"));
				break;
			case "ISearchExecuteQueryNotification":
				this.#executeQuery(payload);
				break;
			case "ISearchDestroyIteratorNotification":
				// A request that is under way is not aborted. That the entry is gone is what makes
				// the search step back, by way of the callback in `#executeQuery`.
				this.#searches.delete(readNumber(payload, "searchResultIteratorId"));
				break;
			default:
				warnOfUnexpectedNotification(payload);
		}
	}

	override async handleIncomingRequest(payload: BridgePayload): Promise<BridgePayload> {
		switch (payload.type) {
			case "ISearchIteratorNextRequest": {
				// `value` is undefined when there are no more hits, and the host is then told
				// null.
				const { value } = await this.#findHits(payload, (iterator) => iterator.next());
				return createResponse(payload, { item: value ?? null });
			}
			case "ISearchIteratorTakeRequest": {
				const items = await this.#findHits(payload, (iterator) =>
					iterator.take(readNumber(payload, "amount")),
				);
				return createResponse(payload, { items });
			}
			case "ISearchIteratorTakeRemainingRequest": {
				const items = await this.#findHits(payload, (iterator) => iterator.takeRemaining());
				return createResponse(payload, { items });
			}
			default:
				return rejectUnexpectedRequest(payload);
		}
	}

	/** Ends its searches: a closed book would answer as if it had no more hits. */
	handlePublicationUnloaded(publication: IReaderPublication): void {
		// The whole search ends even if only one of its books is closed. Requests that wait for
		// hits fail through the signal, later ones because the id is no longer found.
		for (const [id, { closing, readerPublications }] of this.#searches) {
			if (readerPublications.has(publication)) {
				this.#searches.delete(id);
				closing.abort();
			}
		}
	}

	#createAgent(agentId: number): void {
		// If the host uses an id again, the earlier agent is ended first, so that its queue and
		// reports don't mix with those of the new one.
		this.#endAgent(agentId);
		this.#agents.set(agentId, { agent: null, queue: new AsyncTaskQueue(1) });
	}

	#setAgentQuery(payload: BridgePayload): void {
		const agentId = readNumber(payload, "agentId");
		const record = this.#agents.get(agentId);
		if (!record) {
			logInvalidId(payload, "agentId");
			return;
		}
		const queryId = readOptionalNumber(payload, "queryId");
		// Null and undefined mean different things here. Without a `queryId` the result is null,
		// which takes the query away from the agent. An id that is not known gives undefined,
		// which is logged and leaves the agent as it was.
		const query = queryId === null ? null : this.#queries.get(queryId);
		if (query === undefined) {
			logInvalidId(payload, "queryId");
		} else if (query !== (record.agent?.getQuery() ?? null)) {
			// Reached only when the query is another object than the current one, so setting the
			// same query twice does not start the search over.
			record.agent?.destroy();
			record.agent =
				query &&
				new SearchAgent(
					this.#view,
					query,
					record.queue,
					(readerDocument, items) =>
						this.#report(agentId, readerDocument, "ISearchAgentReplaceAnnotationsNotification", { items }),
					(readerDocument) =>
						this.#report(agentId, readerDocument, "ISearchAgentRemoveAnnotationsNotification"),
				);
		}
	}

	#destroyAgent(payload: BridgePayload): void {
		if (!this.#endAgent(readNumber(payload, "agentId"))) {
			logInvalidId(payload, "agentId");
		}
	}

	/** Nothing more is told of it. */
	#endAgent(agentId: number): boolean {
		// Tells whether there was such an agent. Tasks left in the queue are ended with the
		// "ABORTED" error, and removing the record also stops reports that are still to be sent.
		const record = this.#agents.get(agentId);
		record?.agent?.destroy();
		record?.queue.destroy(new NativeSdkError(LumestraErrorType.ABORTED));
		return this.#agents.delete(agentId);
	}

	async #report(
		agentId: number,
		readerDocument: IReaderDocument,
		type: string,
		fields: object = {},
	): Promise<void> {
		const publication = readerDocument.getReaderPublication();
		// Kept for the check below, which compares records and not just ids: if the host has
		// meanwhile made a new agent with the same id, a late report of the old one must not pass
		// for its own.
		const record = this.#agents.get(agentId);
		for (const [publicationId, loaded] of this.#readerPublications) {
			if (loaded === publication && record) {
				const readerDocumentIndex = readerDocument.getIndexInSpine();
				await this.sendListNotification(
					{ type, agentId, ...fields, publicationId, readerDocumentIndex },
					() => this.#agents.get(agentId) === record && this.#readerPublications.has(publicationId),
				);
				return;
			}
		}
	}

	#executeQuery(payload: BridgePayload): void {
		const query = this.#queries.get(readNumber(payload, "queryId"));
		if (!query) {
			logInvalidId(payload, "queryId");
			return;
		}
		const readerDocuments = findReaderDocuments(
			readList(payload, "readerPublicationDocumentIndexes"),
			this.#readerPublications,
			payload.type,
		);
		const id = readNumber(payload, "searchResultIteratorId");
		// While the map holds this very record, the callback returns undefined and the search goes
		// on at once. After the record is removed, or replaced under the same id, the search waits
		// for the others. The callback refers to `search`, so it may only be called once `execute`
		// has returned.
		const search: SearchRecord = {
			closing: new AbortController(),
			iterator: query.execute(readerDocuments, () =>
				this.#searches.get(id) === search ? undefined : this.#letOthersPass(),
			),
			openRequests: 0,
			readerPublications: new Set(readerDocuments.map((document) => document.getReaderPublication())),
		};
		this.#searches.set(id, search);
	}

	/**
	 * For a search that the host gave up before it had its hits, as with each letter that a reader types. It still owes an answer:
	 * a host may give a search up as soon as it has asked, and use what comes.
	 */
	async #letOthersPass(): Promise<void> {
		// Given-up searches are not in the map and so never wait for each other. If a reader types
		// three letters, the first two searches are gone from it and the third has one open
		// request: both look again every 30 ms until that one is answered.
		while ([...this.#searches.values()].some(({ openRequests }) => openRequests > 0)) {
			await new Promise((resolve) => setTimeout(resolve, lookAgainMs));
		}
	}

	#findHits<Result>(
		payload: BridgePayload,
		find: (iterator: SearchResultIterator) => Promise<Result>,
	): Promise<Result> {
		const id = payload.searchResultIteratorId;
		const search = typeof id === "number" ? this.#searches.get(id) : undefined;
		if (!search) {
			throw new NativeSdkError("INVALID_SEARCH_RESULT_ITERATOR_ID", `No iterator found for id ${id}`);
		}
		// Counted before the search begins, so that given-up searches make way from the start. The
		// `finally` takes it back after success, failure and abort alike. A count that stayed
		// above 0 would keep them waiting as long as this search is in the map.
		search.openRequests++;
		return unlessAborted(search.closing.signal, () => find(search.iterator)).finally(() => {
			search.openRequests--;
		});
	}
}

/**
 * Logs and doesn't throw, as a notification has no answer that could carry an error.
 */
function logInvalidId(payload: BridgePayload, field: "agentId" | "queryId"): void {
	Logger.logError(`Failed to execute ${payload.type}: Invalid ${field}: ${payload[field]}`);
}
