/*
 * Replaces XMLHttpRequest, Request and fetch in the window, so that scripts get files of the book
 * through the host. Each request object holds a platform request and a BookRequest; open picks one
 * of them by the resolved address, and the state, the answer, send and abort then belong to that
 * one. Events of both are dispatched anew on the object itself. The replaced fetch uses the same
 * class for files of the book and leaves other addresses to the platform.
 */
import { Logger } from "../../../../core/logging/Logger.ts";
import { urlScheme } from "../../../../core/url/urlScheme.ts";
import type { HostChannel } from "../HostChannel.ts";
import { BookRequest, createRequestError, requestStates } from "./BookRequest.ts";
import { overrideMethod } from "./memberOverride.ts";

export interface RequestShimOptions {
	readonly host: HostChannel;
	/** Address of the document. */
	readonly baseUrl: string;
	/**
	 * When set, addresses that begin with this count as the book's, even if their scheme is one
	 * that the platform serves.
	 */
	readonly resourceProviderBaseUrl?: string | undefined;
	readonly allowRemoteResources: boolean;
}

type Handler = ((event: Event) => unknown) | null;

const eventTypes = [
	"abort",
	"error",
	"load",
	"loadend",
	"loadstart",
	"progress",
	"readystatechange",
	"timeout",
] as const;

/** What the host can't have: the web is asked by the platform, and the rest lies in the document itself. */
const platformSchemes: ReadonlySet<string> = new Set(["http", "https", "blob", "data"]);

/** The platform's requests, save that GET finds the book's own files, which a sandboxed document can't reach. */
export class IntraPublicationXMLHttpRequest extends EventTarget {
	readonly #options: RequestShimOptions;
	readonly #platform: XMLHttpRequest;
	readonly #book: BookRequest;
	/** The one that was opened last. */
	#current: XMLHttpRequest | BookRequest;

	onabort: Handler = null;
	onerror: Handler = null;
	onload: Handler = null;
	onloadend: Handler = null;
	onloadstart: Handler = null;
	onprogress: Handler = null;
	onreadystatechange: Handler = null;
	ontimeout: Handler = null;

	constructor(options: RequestShimOptions, platform: XMLHttpRequest) {
		super();
		this.#options = options;
		this.#platform = platform;
		this.#book = new BookRequest(options.host, (...event) => this.#emit(...event));
		// Before the first open the unsent book request answers the getters.
		this.#current = this.#book;
		for (const type of eventTypes) {
			// The first listener, so that the property comes before what the book adds.
			this.addEventListener(type, (event) => this[`on${type}`]?.(event));
			platform.addEventListener(type, (event: Event | ProgressEvent) => {
				// Events of a platform request that is no longer current are dropped, such as
				// those caused by the abort in open.
				if (this.#current === platform) {
					this.#emit(type, "loaded" in event ? event.loaded : 0, "total" in event ? event.total : 0);
				}
			});
		}
	}

	get readyState(): number {
		return this.#current.readyState;
	}

	get status(): number {
		return this.#current.status;
	}

	get statusText(): string {
		return this.#current.statusText;
	}

	get responseURL(): string {
		return this.#current.responseURL;
	}

	get response(): unknown {
		return this.#current.response;
	}

	get responseText(): string {
		return this.#current.responseText;
	}

	get responseXML(): Document | null {
		return this.#current.responseXML;
	}

	get responseType(): XMLHttpRequestResponseType {
		return this.#current.responseType;
	}

	set responseType(type: XMLHttpRequestResponseType) {
		// Set on both, as the address that decides between them may not be known yet. If the book
		// request is too far along, it throws first and the platform's type stays unchanged.
		this.#book.responseType = type;
		this.#platform.responseType = type;
	}

	get timeout(): number {
		// The platform request keeps the value for both; the book request gets it when it is sent,
		// so a later change doesn't reach a book request under way.
		return this.#platform.timeout;
	}

	set timeout(timeout: number) {
		this.#platform.timeout = timeout;
	}

	get upload(): XMLHttpRequestUpload {
		return this.#platform.upload;
	}

	get withCredentials(): boolean {
		return this.#platform.withCredentials;
	}

	set withCredentials(withCredentials: boolean) {
		this.#platform.withCredentials = withCredentials;
	}

	open(
		method: string,
		url: string,
		async = true,
		user: string | null = null,
		password: string | null = null,
	): void {
		const resolved = new URL(url, this.#options.baseUrl);
		if (isOfBook(resolved, this.#options)) {
			if (this.#current === this.#platform) {
				// Switched before the abort, so that the script hears no abort event for a request
				// that it has merely replaced.
				this.#current = this.#book;
				this.#platform.abort();
			}
			this.#book.open(method, url, resolved, async);
			return;
		}
		// Matches http and https. Addresses with blob or data pass even when remote resources are
		// not allowed.
		if (resolved.protocol.startsWith("http") && !this.#options.allowRemoteResources) {
			throw createRequestError(
				"open(): Remote resources not allowed. See IEpubReaderPublicationOptions.remoteResourcesScriptedDocumentsOptions",
			);
		}
		// Ends a book request that may still be running, without any event, before the platform
		// takes over.
		this.#book.close();
		this.#current = this.#platform;
		this.#platform.open(method, resolved.href, async, user, password);
	}

	send(body?: XMLHttpRequestBodyInit | Document | null): void {
		if (this.#current === this.#platform) {
			this.#platform.send(body);
		} else {
			this.#book.send(this.#platform.timeout);
		}
	}

	abort(): void {
		this.#current.abort();
	}

	setRequestHeader(name: string, value: string): void {
		this.#current.setRequestHeader(name, value);
	}

	overrideMimeType(type: string): void {
		// Given to both for the same reason as the response type; the book request checks its
		// state first.
		this.#book.overrideMimeType(type);
		this.#platform.overrideMimeType(type);
	}

	getAllResponseHeaders(): string {
		return this.#current.getAllResponseHeaders();
	}

	getResponseHeader(name: string): string | null {
		return this.#current.getResponseHeader(name);
	}

	#emit(type: string, loaded: number, total: number): void {
		// The length counts as computable only with a known total: 0 of 500 is, 0 of 0 isn't.
		this.dispatchEvent(new ProgressEvent(type, { lengthComputable: total > 0, loaded, total }));
	}
}

function isOfBook({ href }: URL, { resourceProviderBaseUrl }: RequestShimOptions): boolean {
	// The prefix is tested first, because a provider's address may itself use https. After that
	// any scheme outside the platform's four belongs to the book, while a data address goes to the
	// platform.
	return (
		(resourceProviderBaseUrl && href.startsWith(resourceProviderBaseUrl)) ||
		!platformSchemes.has(urlScheme(href) ?? "")
	);
}

/** From now on the scripts of the book make such requests, also by `fetch`. */
export function installRequestShim(options: RequestShimOptions): void {
	// Taken before the window's property is replaced; otherwise the new class would create itself
	// instead of a platform request.
	const PlatformRequest = window.XMLHttpRequest;
	class PublicationRequest extends IntraPublicationXMLHttpRequest {
		/**
		 * Scripts call the constructor without arguments, so the options are bound here.
		 */
		constructor() {
			super(options, new PlatformRequest());
		}
	}
	// Scripts read constants such as DONE from an instance as well as from the class, so both get
	// them.
	Object.assign(PublicationRequest.prototype, requestStates);
	Object.freeze(Object.assign(PublicationRequest, requestStates));
	// Reflect returns false where Object.defineProperty would throw, so a refusal ends in a
	// warning and the rest is still installed.
	if (!Reflect.defineProperty(window, "XMLHttpRequest", { value: PublicationRequest })) {
		Logger.logWarning("XMLHttpRequest is not configurable");
	}
	const AnyRequest = new Proxy(window.Request, {
		// From the frame's own address no relative one leads anywhere.
		construct: (platform, [input, init], newTarget) =>
			Reflect.construct(
				platform,
				[input.url ? input : new URL(input, options.baseUrl).href, init],
				newTarget,
			),
	});
	window.Request = AnyRequest;
	overrideMethod(window, "fetch", async (_window, [input, init], platform) => {
		// Brings all forms of input together: the address is now absolute, the method has its
		// default, and there is a signal even if the script gave none.
		const asked = new AnyRequest(input, init);
		const { method, signal, url } = asked;
		if (!signal.aborted && isOfBook(new URL(url), options)) {
			const request = new PublicationRequest();
			// This function is async, so what open throws, for POST for instance, rejects the
			// promise that the script holds.
			request.open(method, url);
			// A Blob can become the body of the Response whatever the file holds, text or binary.
			request.responseType = "blob";
			request.send();
			signal.addEventListener("abort", () => request.abort());
			// Told after success, failure and abort alike, so the wait ends in each case. It can't
			// come before this listener is added, as the load passes at least one await first.
			await new Promise((resolve) => request.addEventListener("loadend", resolve));
			if (!signal.aborted) {
				return new Response(request.response as Blob, { status: request.status });
			}
		}
		// The platform knows the right error for a request that was aborted.
		return platform(asked);
	});
}
