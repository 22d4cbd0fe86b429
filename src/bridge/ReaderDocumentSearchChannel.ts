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
import { readList, readNumber, readOptionalRecord, readText } from "./payloadFields.ts";
import { createResponse, rejectUnexpectedRequest } from "./responses.ts";
import { SearchAgent, type SearchedView } from "./SearchAgent.ts";
import { warnOfUnexpectedNotification } from "./unexpectedNames.ts";

interface AgentRecord {
	agent: SearchAgent | null;
	readonly queue: AsyncTaskQueue;
}

/** Searches for the host, which chooses the ids of its queries, iterators and agents. */
export class ReaderDocumentSearchChannel extends BridgeChannel {
	readonly #search: Pick<ReaderDocumentSearch, "createTextQuery">;
	readonly #view: SearchedView;
	readonly #readerPublications: ReadonlyMap<number, IReaderPublication>;
	readonly #agents = new Map<number, AgentRecord>();
	readonly #queries = new Map<number, TextSearchQuery>();
	readonly #iterators = new Map<number, SearchResultIterator>();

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
				this.#queries.delete(readNumber(payload, "queryId"));
				break;
			case "ISearchExecuteQueryNotification":
				this.#executeQuery(payload);
				break;
			case "ISearchDestroyIteratorNotification":
				this.#iterators.delete(readNumber(payload, "searchResultIteratorId"));
				break;
			default:
				warnOfUnexpectedNotification(payload);
		}
	}

	override async handleIncomingRequest(payload: BridgePayload): Promise<BridgePayload> {
		switch (payload.type) {
			case "ISearchIteratorNextRequest": {
				const { value } = await this.#getIterator(payload).next();
				return createResponse(payload, { item: value ?? null });
			}
			case "ISearchIteratorTakeRequest":
				return createResponse(payload, {
					items: await this.#getIterator(payload).take(readNumber(payload, "amount")),
				});
			case "ISearchIteratorTakeRemainingRequest":
				return createResponse(payload, { items: await this.#getIterator(payload).takeRemaining() });
			default:
				return rejectUnexpectedRequest(payload);
		}
	}

	#createAgent(agentId: number): void {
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
		const query = payload.queryId === null ? null : this.#queries.get(readNumber(payload, "queryId"));
		if (query === undefined) {
			logInvalidId(payload, "queryId");
		} else if (query !== (record.agent?.getQuery() ?? null)) {
			record.agent?.destroy();
			record.agent =
				query &&
				new SearchAgent(this.#view, query, record.queue, {
					onAdd: (readerDocument, items) =>
						this.#report(agentId, readerDocument, "ISearchAgentReplaceAnnotationsNotification", { items }),
					onRemove: (readerDocument) =>
						this.#report(agentId, readerDocument, "ISearchAgentRemoveAnnotationsNotification"),
				});
		}
	}

	#destroyAgent(payload: BridgePayload): void {
		if (!this.#endAgent(readNumber(payload, "agentId"))) {
			logInvalidId(payload, "agentId");
		}
	}

	/** Nothing more is told of it. */
	#endAgent(agentId: number): boolean {
		const record = this.#agents.get(agentId);
		record?.agent?.destroy();
		record?.queue.destroy(new NativeSdkError(LumestraErrorType.ABORTED));
		return this.#agents.delete(agentId);
	}

	#report(agentId: number, readerDocument: IReaderDocument, type: string, fields: object = {}): void {
		const publication = readerDocument.getReaderPublication();
		for (const [publicationId, loaded] of this.#readerPublications) {
			if (loaded === publication && this.#agents.has(agentId)) {
				const readerDocumentIndex = readerDocument.getIndexInSpine();
				this.sendNotification({ type, agentId, ...fields, publicationId, readerDocumentIndex });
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
		this.#iterators.set(readNumber(payload, "searchResultIteratorId"), query.execute(readerDocuments));
	}

	#getIterator(payload: BridgePayload): SearchResultIterator {
		const id = payload.searchResultIteratorId;
		const iterator = typeof id === "number" ? this.#iterators.get(id) : undefined;
		if (!iterator) {
			throw new NativeSdkError("INVALID_SEARCH_RESULT_ITERATOR_ID", `No iterator found for id ${id}`);
		}
		return iterator;
	}
}

function logInvalidId(payload: BridgePayload, field: "agentId" | "queryId"): void {
	Logger.logError(`Failed to execute ${payload.type}: Invalid ${field}: ${payload[field]}`);
}
