import { LumestraError, LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import { IoError, IoErrorType } from "../../../core/io/IoError.ts";
import { MediaType } from "../../../core/io/MediaType.ts";
import type { IResourceProvider } from "../../../core/io/resource.ts";
import { logFailure, logFailureAsWarning } from "../../../core/logging/logFailure.ts";
import { AsyncTaskQueue } from "../../../core/tasks/AsyncTaskQueue.ts";
import type { URL } from "../../../core/url/URL.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../EpubFormatAdapterError.ts";
import type { IProcessedDocument } from "../preparation/IProcessedDocument.ts";
import { redirectLocationAssignments } from "../preparation/scripts/locationAssignments.ts";
import { IFrameMessageType, type PageAnswer } from "./iframeMessages.ts";
import { type MessageFields, readNumber, readText } from "./messageFields.ts";

type ByteReader = ReadableStreamDefaultReader<Uint8Array>;

/** An answer whose bytes move to the document instead of being copied once more. */
interface MovedAnswer {
	message: PageAnswer;
	transfer: ArrayBuffer[];
}

/** As many as a document's own script asks at once, those of its frames included. */
const maxConcurrentRequests = 4;

/** Only a script that floods the page has more waiting. */
const maxWaitingRequests = 1000;

/** So many are remembered and logged. No honest document has more. */
const maxFailures = 1000;

// Documents pass the ids on for those in their frames, so no two documents may share one.
let nextStreamId = 1;

/** Gives a scripted document the resources of its book: its frame has no way to them. */
export class ScriptedDocumentResources {
	readonly #document: IProcessedDocument;
	readonly #getSource: (message: MessageFields) => IProcessedDocument;
	readonly #provider: IResourceProvider;
	readonly #streams = new Map<number, ByteReader>();
	readonly #requests = new AsyncTaskQueue(maxConcurrentRequests);
	/** What the book lacks, by type and address. */
	readonly #missing = new Map<string, unknown>();
	readonly #loggedFailures = new Set<string>();
	#isDestroyed = false;

	/** Messages may come from a document inside the document, which `getSource` finds. */
	constructor(document: IProcessedDocument, getSource: (message: MessageFields) => IProcessedDocument) {
		this.#document = document;
		this.#getSource = getSource;
		this.#provider = document.getPublicationResources().getResourceProvider();
	}

	async handleRequest(message: MessageFields): Promise<PageAnswer | MovedAnswer> {
		this.#assertUsable();
		if (this.#requests.getNumberOfTasksInQueue() >= maxWaitingRequests) {
			throw new EpubFormatAdapterError(LumestraErrorType.ABORTED, "Too many requests");
		}
		const answer = await this.#requests.scheduleTask(() => this.#answer(message));
		this.#assertUsable();
		return answer;
	}

	destroy(): void {
		this.#isDestroyed = true;
		this.#requests.destroy(new EpubFormatAdapterError(LumestraErrorType.ABORTED));
		for (const streamId of [...this.#streams.keys()]) {
			this.#cancelStream(streamId);
		}
	}

	#answer(message: MessageFields): Promise<PageAnswer | MovedAnswer> {
		switch (message.type) {
			case IFrameMessageType.OPEN_STREAM:
				return this.#logged(this.#openStream(message));
			case IFrameMessageType.FETCH_RESOURCE_METADATA:
				return this.#logged(this.#fetchMetadata(message));
			case IFrameMessageType.READ_STREAM:
				return this.#logged(this.#readStream(readNumber(message.streamId)));
			case IFrameMessageType.FETCH_RESOURCE_BUFFER:
				return this.#fetchBuffer(message);
			case IFrameMessageType.FETCH_RESOURCE_BLOB:
				return this.#fetchBlob(message).catch(rejectWithText);
			case IFrameMessageType.FETCH_RESOURCE_TEXT:
				return this.#fetchText(message).catch(rejectWithText);
			default:
				return this.#logged(Promise.reject("IFrameMessageType not implemented!"));
		}
	}

	async #openStream(message: MessageFields): Promise<PageAnswer> {
		const response = await this.#provider.fetch(this.#resolve(message, message.path));
		if (this.#isDestroyed) {
			response.abort();
			throw new EpubFormatAdapterError(LumestraErrorType.ABORTED);
		}
		const streamId = nextStreamId++;
		this.#streams.set(streamId, response.getReadableStream().getReader());
		return { type: IFrameMessageType.STREAM_OPENED, metadata: response.getMetadata(), streamId };
	}

	async #readStream(streamId: number): Promise<PageAnswer | MovedAnswer> {
		const stream = this.#streams.get(streamId);
		if (!stream) {
			throw new EpubFormatAdapterError(
				EpubFormatAdapterErrorType.INVALID_MESSAGE_FROM_SCRIPTED_IFRAME,
				`${this.#document.getContentUrl().pathname}: streamId=${streamId}`,
			);
		}
		try {
			const { done, value } = await stream.read();
			if (done) {
				this.#streams.delete(streamId);
			}
			const data = value ? toBuffer(value) : null;
			const chunk: PageAnswer = { type: IFrameMessageType.STREAM_CHUNK, done, data };
			return data ? { message: chunk, transfer: [data] } : chunk;
		} catch (error) {
			this.#cancelStream(streamId);
			throw error;
		}
	}

	async #fetchBuffer(message: MessageFields): Promise<PageAnswer> {
		const { data, metadata } = await this.#fetchCached(message, (url, accept) =>
			this.#document.getResourceCacheClient().fetchUint8Array(url, accept),
		);
		// Others may use the same bytes, so they are copied on their way and not moved.
		return { type: IFrameMessageType.RESOURCE_BUFFER, buffer: toBuffer(data), metadata };
	}

	async #fetchBlob(message: MessageFields): Promise<PageAnswer> {
		const { data } = await this.#fetchCached(message, (url, accept) =>
			this.#document.getResourceCacheClient().fetchBlob(url, accept),
		);
		return { type: IFrameMessageType.RESOURCE_BLOB, blob: data };
	}

	async #fetchText(message: MessageFields): Promise<PageAnswer> {
		const { data } = await this.#fetchCached(message, (url, accept) =>
			this.#document.getResourceCacheClient().fetchText(url, accept),
		);
		const isScript = message.mediaCategoryOrType === MediaType.TEXT_JAVASCRIPT;
		return {
			type: IFrameMessageType.RESOURCE_TEXT,
			data: isScript ? redirectLocationAssignments(data) : data,
		};
	}

	async #fetchMetadata(message: MessageFields): Promise<PageAnswer> {
		const { mediaType = "", size = 0 } = await this.#provider.fetchMetadata(
			this.#resolve(message, message.src),
			{ accept: readAccept(message) },
		);
		return { type: IFrameMessageType.RESOURCE_METADATA, mediaType, size };
	}

	/** The cache logs each failure itself, so it isn't asked again for what the book lacks. */
	async #fetchCached<Content>(
		message: MessageFields,
		fetch: (url: URL, accept: string[] | undefined) => Promise<Content>,
	): Promise<Content> {
		const url = this.#resolve(message, message.src);
		const accept = readAccept(message);
		const address = `${accept} ${url}`;
		if (this.#missing.has(address)) {
			throw this.#missing.get(address);
		}
		try {
			return await fetch(url, accept);
		} catch (error) {
			const isMissing =
				LumestraError.isLumestraError(error) && error.errorType === IoErrorType.RESOURCE_NOT_FOUND;
			if (isMissing && this.#missing.size < maxFailures) {
				this.#missing.set(address, error);
			}
			throw error;
		}
	}

	/** The provider fetches whatever it is asked for, other books and the web included. */
	#resolve(message: MessageFields, source: unknown): URL {
		const url = URLUtils.resolveOrNull(readText(source), this.#getSource(message).getContentUrl());
		if (!url || !this.#provider.acceptsUrl(url)) {
			const error = new IoError(IoErrorType.RESOURCE_NOT_FOUND, readText(source));
			this.#logOnce(error);
			throw error;
		}
		return url;
	}

	async #logged<Answer>(answer: Promise<Answer>): Promise<Answer> {
		try {
			return await answer;
		} catch (error) {
			this.#logOnce(error);
			throw error;
		}
	}

	/** Scripts ask again and again for what they don't get. */
	#logOnce(error: unknown): void {
		const text = String(error);
		if (!this.#loggedFailures.has(text) && this.#loggedFailures.size < maxFailures) {
			this.#loggedFailures.add(text);
			logFailure(error);
		}
	}

	#cancelStream(streamId: number): void {
		const stream = this.#streams.get(streamId);
		this.#streams.delete(streamId);
		stream?.cancel().catch(logFailureAsWarning);
	}

	#assertUsable(): void {
		if (this.#isDestroyed) {
			throw new EpubFormatAdapterError(LumestraErrorType.ABORTED);
		}
	}
}

function rejectWithText(error: unknown): never {
	throw LumestraError.isLumestraAbortedError(error) ? error : String(error);
}

/** Without what else the bytes' buffer may hold. */
function toBuffer(bytes: Uint8Array): ArrayBuffer {
	const { buffer } = bytes.byteLength === bytes.buffer.byteLength ? bytes : bytes.slice();
	return buffer as ArrayBuffer;
}

function readAccept({ mediaCategoryOrType }: MessageFields): string[] | undefined {
	return readText(mediaCategoryOrType) ? [readText(mediaCategoryOrType)] : undefined;
}
