/*
 * Plays the host of the search channel: envelopes go in through a recording bridge, and the
 * answers are read from what the bridge was told to send. Iterators answer requests one at a time,
 * while an agent sends news unasked whenever its query or the loaded documents change. Before each
 * test, three short documents and a new channel are set up under publication 7, with the first two
 * documents loaded.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { ReaderDocumentSearchChannel } from "../../src/bridge/ReaderDocumentSearchChannel.ts";
import { SearchAgent } from "../../src/bridge/SearchAgent.ts";
import { Logger } from "../../src/core/logging/Logger.ts";
import { AsyncTaskQueue } from "../../src/core/tasks/AsyncTaskQueue.ts";
import type { IReaderDocument, IReaderPublication } from "../../src/engine/contracts/publication.ts";
import { ReaderDocumentSearch } from "../../src/engine/search/ReaderDocumentSearch.ts";
import { CustomSearchQuery } from "../../src/engine/search/SearchQuery.ts";
import type { SearchHit } from "../../src/engine/search/searchTypes.ts";
import { createSearchedDocument } from "../engine/search/searchedDocuments.ts";
import { RecordingBridge } from "./RecordingBridge.ts";

type Listener = (event: { readerDocument: IReaderDocument }) => void;

/**
 * Expected errors stay out of the output but can still be read. Clearing the spy before each test
 * forgets its calls and keeps the silent implementation.
 */
const log = vi.spyOn(Logger, "logError").mockImplementation(() => {});
let bridge: RecordingBridge;
let documents: IReaderDocument[];
let loaded: IReaderDocument[];
/**
 * Holds one listener for each type, and removing one works only with the very function that was
 * added. An empty map at the end therefore shows that the agent took back what it had registered.
 */
const listeners = new Map<string, Listener>();
const view = {
	addEngineEventListener: (type: string, listener: Listener) => void listeners.set(type, listener),
	getReaderDocumentsLoadedForRendering: () => loaded,
	removeEngineEventListener: (type: string, listener: Listener) =>
		void (listeners.get(type) === listener && listeners.delete(type)),
};

beforeEach(() => {
	bridge = RecordingBridge.install();
	log.mockClear();
	const publication = {
		getReadingSystemEngine: () => ({ getReaderViews: () => [] }),
		getSpine: () => documents,
	} as unknown as IReaderPublication;
	// `a` occurs in documents 0 and 2, `b` in document 1. As 0 and 1 are loaded, a query for `a`
	// has a hit in one loaded document and none in the other.
	documents = ["a one", "b", "a two"].map((text, index) =>
		Object.assign(createSearchedDocument([text], index), { getReaderPublication: () => publication }),
	);
	loaded = documents.slice(0, 2);
	new ReaderDocumentSearchChannel(new ReaderDocumentSearch(), view as never, new Map([[7, publication]]));
});

const notify = (type: string, fields: object) =>
	bridge.handleIncomingEnvelope({
		channel: "READER_DOCUMENT_SEARCH",
		data: { type: `ISearch${type}Notification`, ...fields },
		id: 1,
		type: "NOTIFICATION",
	});
const request = (type: string, fields: object) =>
	new Promise((resolve) => {
		// The callback is set before the envelope goes in, or an immediate answer would be lost.
		// Each request replaces the callback of the one before, so overlapping requests have to be
		// read from `bridge.sent`.
		bridge.onSend = ({ data }) => resolve(data);
		bridge.handleIncomingEnvelope({
			channel: "READER_DOCUMENT_SEARCH",
			data: { type: `ISearchIterator${type}Request`, searchResultIteratorId: 5, ...fields },
			id: 2,
			type: "REQUEST",
		});
	});
/** What the host heard of its agent, and forgets. */
const readNews = async (count: number) => {
	// Waits for exactly this many messages, then empties the list so that the next call counts
	// from zero.
	await vi.waitFor(() => expect(bridge.sent.length).toBe(count));
	return bridge.sent.splice(0).map(({ data }) => {
		const { type, items, readerDocumentIndex } = data as Record<string, unknown>;
		const texts = (items as { matchingText: string }[] | undefined)?.map(({ matchingText }) => matchingText);
		// The news as short text: `Replace 0 a` for a document with a hit, `Replace 1` for one
		// without, `Remove 0` where hits are taken away.
		return `${/Replace|Remove/.exec(String(type))} ${readerDocumentIndex} ${texts ?? ""}`.trim();
	});
};

it("gives the hits of a query as the host asks for them", async () => {
	notify("CreateTextQuery", { queryId: 1, queryString: "a", options: null });
	const reference = (publicationId: number, readerDocumentIndex: number) => ({
		publicationId,
		readerDocumentIndex,
	});
	// Of the four references, 8 is a publication that the channel does not know, and it is logged.
	// Document 9 is beyond the spine and adds no hits. The search goes on with documents 0 and 2.
	notify("ExecuteQuery", {
		queryId: 1,
		readerPublicationDocumentIndexes: [reference(8, 0), reference(7, 0), reference(7, 2), reference(7, 9)],
		searchResultIteratorId: 5,
	});
	expect(String(log.mock.lastCall)).toContain(
		"READER_PUBLICATION_NOT_FOUND :: ISearchExecuteQueryNotification: Got publicationId: 8.",
	);
	expect(await request("Next", {})).toEqual({
		type: "ISearchIteratorNextResponse",
		item: {
			locator: "0:0-1",
			matchingText: "a",
			readerDocumentIndexInSpine: 0,
			textAfter: " one",
			textBefore: "",
		},
	});
	// One of the two hits is already taken, so asking for 9 gives the one that is left. At the end
	// a list is empty and a single item is null, whereas a destroyed iterator gives an error.
	expect(await request("Take", { amount: 9 })).toMatchObject({ items: [{ textAfter: " two" }] });
	expect(await request("TakeRemaining", {})).toMatchObject({ items: [] });
	expect(await request("Next", {})).toMatchObject({ item: null });
	notify("DestroyIterator", { searchResultIteratorId: 5 });
	expect(await request("Next", {})).toMatchObject({ errorType: "INVALID_SEARCH_RESULT_ITERATOR_ID" });
});

it("answers a new search before one that was given up, which finds its hits nevertheless", async () => {
	notify("CreateTextQuery", { queryId: 1, queryString: "a" });
	const search = (searchResultIteratorId: number, indexes: number[]) => {
		notify("ExecuteQuery", {
			queryId: 1,
			readerPublicationDocumentIndexes: indexes.map((readerDocumentIndex) => ({
				publicationId: 7,
				readerDocumentIndex,
			})),
			searchResultIteratorId,
		});
		void request("TakeRemaining", { searchResultIteratorId });
	};
	search(5, [0]);
	// The first search is given up directly after its request, before anything was awaited, so its
	// answer is still due when the second search arrives.
	notify("DestroyIterator", { searchResultIteratorId: 5 });
	search(6, [0, 2]);
	await vi.waitFor(() => expect(bridge.sent.length).toBe(2));
	// The lengths tell the answers apart: documents 0 and 2 give the new search two hits, document
	// 0 gives the old one a single hit.
	expect(bridge.sent.map(({ data }) => (data as { items: unknown[] }).items.length)).toEqual([2, 1]);
});

it("marks the hits of a new query without looking for the rest of the old one's", async () => {
	let hits = 0;
	const endless = {
		async *search() {
			for (;;) {
				// A timer between hits lets other work run, or this loop would block the test
				// itself.
				await new Promise((resolve) => setTimeout(resolve));
				hits++;
				yield {} as SearchHit;
			}
		},
	};
	const queue = new AsyncTaskQueue(1);
	const tell = async () => {};
	const agent = new SearchAgent(view as never, new CustomSearchQuery(endless), queue, tell, tell);
	await vi.waitFor(() => expect(hits).toBeGreaterThan(1));
	agent.destroy();
	// This task goes into the queue that the agent searches in. If the endless search still held
	// its place there, the task would not get its turn and the test would time out.
	await queue.scheduleTask(async () => {});
});

it("keeps the host informed of the hits in the loaded documents", async () => {
	notify("CreateTextQuery", { queryId: 1, queryString: "a" });
	notify("CreateTextQuery", { queryId: 2, queryString: "b" });
	notify("CreateAgent", { agentId: 3 });
	notify("AgentSetQuery", { agentId: 3, queryId: 1 });
	expect(await readNews(2)).toEqual(["Replace 0 a", "Replace 1"]);
	// The query is already set, so repeating it adds no news: the four messages that follow are
	// those of the change to `b` alone.
	notify("AgentSetQuery", { agentId: 3, queryId: 1 });
	notify("AgentSetQuery", { agentId: 3, queryId: 2 });
	expect(await readNews(4)).toEqual(["Remove 0", "Remove 1", "Replace 0", "Replace 1 b"]);

	const tell = (type: string, index: number) =>
		listeners.get(type)?.({ readerDocument: documents[index] as IReaderDocument });
	// Document 1 goes and comes back without a pause. Its removal must be told before its new
	// hits, or the host would drop what it has just been given.
	tell("readerDocumentLoaded", 2);
	tell("readerDocumentUnloaded", 1);
	tell("readerDocumentLoaded", 1);
	expect(await readNews(3), "a document that is back before its hits were removed").toEqual([
		"Replace 2",
		"Remove 1",
		"Replace 1 b",
	]);

	notify("AgentSetQuery", { agentId: 3, queryId: null });
	// Document 1 comes last because it was marked again after document 2.
	expect(await readNews(3)).toEqual(["Remove 0", "Remove 2", "Remove 1"]);
	// The list of loaded documents was never changed by `tell`, so a new query covers 0 and 1
	// again.
	notify("AgentSetQuery", { agentId: 3, queryId: 1 });
	await readNews(2);
	notify("AgentSetQuery", { agentId: 3 });
	expect(await readNews(2), "an app whose JSON leaves null out").toEqual(["Remove 0", "Remove 1"]);
	notify("AgentSetQuery", { agentId: 3, queryId: 1 });
	// The query was set just before, and its hits must not be told any more once the agent is
	// gone.
	notify("DestroyAgent", { agentId: 3 });
	notify("AgentSetQuery", { agentId: 3, queryId: 1 });
	notify("AgentSetQuery", { agentId: 4, queryId: 1 });
	expect(log.mock.lastCall).toEqual([
		"Failed to execute ISearchAgentSetQueryNotification: Invalid agentId: 4",
	]);
	// Silence cannot be waited for, so late messages get 20 milliseconds to turn up.
	await new Promise((resolve) => setTimeout(resolve, 20));
	expect([bridge.sent, listeners.size]).toEqual([[], 0]);
});
