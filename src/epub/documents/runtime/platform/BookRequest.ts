/*
 * Answers a script's request for a file of the book through the host, and goes through the states
 * and events of an XMLHttpRequest meanwhile. After open, send starts an asynchronous load, whose
 * results land in private fields that the getters turn into text, JSON or a document. Listeners
 * run in the middle of a load and may open or abort, so a generation number tells which load is
 * current; an outdated one ends without touching the fields.
 */
import { Logger } from "../../../../core/logging/Logger.ts";
import type { HostChannel } from "../HostChannel.ts";
import { IframeRuntimeError } from "../IframeRuntimeError.ts";
import {
	abortedRequest,
	describeFailure,
	fetchMetadata,
	fetchResponse,
	type RequestFailure,
} from "./requestAnswers.ts";

export const requestStates = { UNSENT: 0, OPENED: 1, HEADERS_RECEIVED: 2, LOADING: 3, DONE: 4 } as const;

/** With the bytes that have come, and those expected; both 0 when unknown. */
export type EmitRequestEvent = (type: string, loaded: number, total: number) => void;

const forbiddenMethods: ReadonlySet<string> = new Set(["DELETE", "HEAD", "OPTIONS", "POST", "PUT"]);
const parsedTypes: ReadonlySet<string> = new Set(["text/html", "application/xhtml+xml"]);

/** Fetches files of the book from the host, with the members that the platform's requests have. */
export class BookRequest {
	readonly #host: HostChannel;
	readonly #emitEvent: EmitRequestEvent;
	/** Renewed with every request: answers to an older one are stale. */
	#generation = 0;
	#url = "";
	#mimeType = "";
	#metadata: { mediaType: string; size: number } | null = null;
	/**
	 * True from sending until the answer is complete or the request fails, is aborted or is reset.
	 */
	#isSent = false;
	#response: ArrayBuffer | Blob | string | null = null;
	#responseType: XMLHttpRequestResponseType = "";
	readyState: number = requestStates.UNSENT;
	responseURL = "";
	status = 0;
	statusText = "";

	constructor(host: HostChannel, emitEvent: EmitRequestEvent) {
		this.#host = host;
		this.#emitEvent = emitEvent;
	}

	get responseType(): XMLHttpRequestResponseType {
		return this.#responseType;
	}

	set responseType(type: XMLHttpRequestResponseType) {
		// Still allowed once the headers are in, as the load reads the type only after LOADING has
		// begun.
		if (this.readyState >= requestStates.LOADING) {
			throw invalidState("responseType: Cannot set responseType when readyState is LOADING or DONE");
		}
		this.#responseType = type;
	}

	get response(): unknown {
		// Null, a Blob or an ArrayBuffer goes out as it is; only text may still need parsing.
		if (typeof this.#response !== "string") {
			return this.#response;
		}
		switch (this.#responseType) {
			case "document":
				return this.#parseDocument(this.#response);
			case "json":
				return parseJson(this.#response);
			default:
				return this.#response;
		}
	}

	get responseText(): string {
		if (this.#response !== null && typeof this.#response !== "string") {
			throw invalidState('responseText: responseType is not "" or "text"');
		}
		return this.#response ?? "";
	}

	get responseXML(): Document | null {
		if (this.#response === null) {
			return null;
		}
		if (typeof this.#response !== "string" || !["", "document"].includes(this.#responseType)) {
			throw invalidState('responseXML: responseType is not "" or "document"');
		}
		return this.#parseDocument(this.#response);
	}

	/** `url` is the text that the script gave, `resolved` what it means. */
	open(method: string, url: string, resolved: URL, async: boolean): void {
		// All checks throw before the reset, so a refused open leaves a request that is already
		// running here as it was.
		if (!async) {
			throw createRequestError(
				"open(): Sync requests for intra-publication request not supported",
				"InvalidAccessError",
			);
		}
		const name = method.toUpperCase();
		if (forbiddenMethods.has(name)) {
			throw createRequestError(
				`open(): Forbidden method for intra-publication request: ${method}`,
				"SecurityError",
			);
		}
		if (name !== "GET") {
			throw createRequestError(`open(): Invalid method: ${method}`, "SyntaxError");
		}
		this.#reset();
		this.#url = url;
		// Cuts off query and fragment: an address ending in a.xhtml?q=1#top is kept up to a.xhtml.
		this.responseURL = resolved.href.replace(/[?#].*$/s, "");
		// Opening twice in a row changes the request but not the state, so readystatechange isn't
		// told a second time.
		if (this.readyState !== requestStates.OPENED) {
			this.#setReadyState(requestStates.OPENED);
		}
	}

	/** As if it had never been opened; nobody is told. */
	close(): void {
		this.#reset();
		this.readyState = requestStates.UNSENT;
	}

	/** A `timeout` of 0 milliseconds means the usual one. */
	send(timeout: number): void {
		this.#checkUnsent("send");
		this.#isSent = true;
		const generation = this.#generation;
		const checkCurrent = () => {
			// A listener may have begun or aborted a request.
			if (generation !== this.#generation) {
				throw IframeRuntimeError.createAborted();
			}
		};
		// The load runs up to its first await within this call, so loadstart is told before send
		// returns. Errors of an outdated load, also the one that checkCurrent throws, are dropped
		// here.
		this.#load(timeout, checkCurrent).catch((error: unknown) => {
			if (generation === this.#generation) {
				this.#fail(describeFailure(error));
			}
		});
	}

	abort(): void {
		// Raised first, so that a load still waiting for the host finds itself outdated. A request
		// that was opened but not sent stays OPENED, and no event is told.
		this.#generation++;
		if (this.#isSent) {
			this.#fail(abortedRequest);
		}
		// A listener may have opened a new request during the failure events. The state is then no
		// longer DONE, and the new request must not be closed.
		if (this.readyState === requestStates.DONE) {
			this.close();
		}
	}

	/** The book's files are found without headers. */
	setRequestHeader(): void {
		this.#checkUnsent("setRequestHeader");
	}

	overrideMimeType(type: string): void {
		if (this.readyState >= requestStates.LOADING) {
			throw invalidState("overrideMimeType: readyState is already LOADING or DONE");
		}
		this.#mimeType = type;
	}

	getAllResponseHeaders(): string {
		// A file of 120 bytes and type text/css gives "content-length: 120" and "content-type:
		// text/css", each ended by a line break. Before the metadata has come the text is empty.
		const { size, mediaType } = this.#metadata ?? {};
		return this.#metadata ? `content-length: ${size}\r\ncontent-type: ${mediaType}\r\n` : "";
	}

	getResponseHeader(name: string): string | null {
		// Without metadata this switches on null and falls to the default. Names match in any
		// case, so Content-Type works too.
		switch (this.#metadata && name.toLowerCase()) {
			case "content-length":
				return String(this.#metadata?.size);
			case "content-type":
				return this.#metadata?.mediaType ?? null;
			default:
				return null;
		}
	}

	/**
	 * Asks the host twice, for the metadata and then for the content. The check after each answer
	 * and each event in between keeps an outdated load from writing over the request that replaced
	 * it.
	 */
	async #load(timeout: number, checkCurrent: () => void): Promise<void> {
		this.#emit("loadstart");
		const metadata = await fetchMetadata(this.#host, this.#url, this.#mimeType);
		const { mediaType, size } = metadata;
		checkCurrent();
		this.#metadata = metadata;
		this.#setReadyState(requestStates.HEADERS_RECEIVED);
		checkCurrent();
		this.status = 200;
		this.#setReadyState(requestStates.LOADING);
		checkCurrent();
		this.#emit("progress", 0, size);
		checkCurrent();
		const type = this.#mimeType || mediaType;
		const response = await fetchResponse(this.#host, this.#url, type, this.#responseType, timeout);
		checkCurrent();
		this.#response = response;
		this.#emit("progress", size, size);
		checkCurrent();
		// Cleared before DONE is told, so that an abort by a listener from here on closes the
		// request quietly instead of reporting a failure.
		this.#isSent = false;
		this.#setReadyState(requestStates.DONE);
		checkCurrent();
		this.#emit("load", size, size);
		checkCurrent();
		this.#emit("loadend", size, size);
	}

	/**
	 * The fields are set before the first event because listeners read them. They hear
	 * readystatechange, then the event of this failure, then loadend.
	 */
	#fail({ status, statusText, eventType }: RequestFailure): void {
		this.#isSent = false;
		this.#response = null;
		this.status = status;
		this.statusText = statusText;
		this.#setReadyState(requestStates.DONE);
		this.#emit(eventType);
		this.#emit("loadend");
	}

	#reset(): void {
		// Makes a running load outdated. The response type and the overriding MIME type aren't
		// touched, so they hold for the next request too.
		this.#generation++;
		this.#metadata = null;
		this.#response = null;
		this.#isSent = false;
		this.responseURL = "";
		this.status = 0;
		this.statusText = "";
	}

	#checkUnsent(operation: string): void {
		// The state stays OPENED after sending until the metadata comes, so the state alone
		// wouldn't stop a second send.
		if (this.#isSent || this.readyState !== requestStates.OPENED) {
			throw invalidState(`${operation}: readyState is not OPENED or the request has already been sent.`);
		}
	}

	#setReadyState(state: number): void {
		this.readyState = state;
		this.#emit("readystatechange");
	}

	#emit(type: string, loaded = 0, total = 0): void {
		this.#emitEvent(type, loaded, total);
	}

	#parseDocument(text: string): Document {
		const mediaType = this.#metadata?.mediaType ?? "";
		// Other types are read as plain XML: a file of type image/svg+xml is parsed as
		// application/xml.
		const type = parsedTypes.has(mediaType) ? mediaType : "application/xml";
		return new DOMParser().parseFromString(text, type as DOMParserSupportedType);
	}
}

export function createRequestError(message: string, name?: string): DOMException {
	return new DOMException(`XMLHttpRequest.${message}`, name);
}

function invalidState(message: string): DOMException {
	return createRequestError(message, "InvalidStateError");
}

function parseJson(text: string): unknown {
	try {
		return JSON.parse(text);
	} catch (error) {
		Logger.logError(error);
		// Broken JSON gives null, as with the platform's requests; the script sees no exception.
		return null;
	}
}
