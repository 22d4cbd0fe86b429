/*
 * Answers the worker's requests for resources, through one handler for a document's channel and
 * one for a publication's resource provider. The first turns a reference into a URL from the cache
 * client. The second fetches text or bytes from the provider, or resolves a URL and tells what the
 * provider says of it. Each answer repeats the channel id of its request, and a message type that
 * the handler does not know rejects the promise.
 */
import type { ResourceCacheClient } from "../../../core/cache/ResourceCacheClient.ts";
import type { IResourceProvider } from "../../../core/io/resource.ts";
import { URL } from "../../../core/url/URL.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";
import type { ICssWorkerRequestHandler } from "./CssWorkerRequestRouter.ts";
import {
	type BrowserUrlMessage,
	type BytesResourceMessage,
	CssWorkerMessageType,
	type CssWorkerRequest,
	type ResolvedUrlMessage,
	type TextResourceMessage,
} from "./cssWorkerMessages.ts";

/** Gives the worker URLs that stay valid as long as one prepared document. */
export class JobResourceRequestHandler implements ICssWorkerRequestHandler {
	readonly #resources: ResourceCacheClient;

	constructor(resources: ResourceCacheClient) {
		this.#resources = resources;
	}

	async handleWorkerRequest(message: CssWorkerRequest): Promise<BrowserUrlMessage> {
		if (message.type !== CssWorkerMessageType.FETCH_BROWSER_URL) {
			throw notImplemented(message);
		}
		const { href, baseUrl, accept, channelId } = message;
		// `href` and `baseUrl` arrive apart and are joined here, since the cache client is asked
		// with a resolved URL.
		const { data } = await this.#resources.fetchBrowserNativeUrl(
			URLUtils.resolve(href, baseUrl),
			accept,
			false,
		);
		return { type: CssWorkerMessageType.BROWSER_URL, channelId, data };
	}
}

/** Gives the worker the checked resources of one publication. */
export class WorkerResourceRequestHandler implements ICssWorkerRequestHandler {
	readonly #provider: IResourceProvider;

	constructor(provider: IResourceProvider) {
		this.#provider = provider;
	}

	async handleWorkerRequest(
		message: CssWorkerRequest,
	): Promise<TextResourceMessage | BytesResourceMessage | ResolvedUrlMessage> {
		const { channelId } = message;
		switch (message.type) {
			case CssWorkerMessageType.FETCH_TEXT: {
				// The fetch messages carry an absolute URL, so it is parsed without a base.
				const response = await this.#provider.fetch(new URL(message.url), { accept: message.accept });
				const data = await response.asText();
				return {
					type: CssWorkerMessageType.TEXT_RESOURCE,
					channelId,
					data,
					metadata: response.getMetadata(),
				};
			}
			case CssWorkerMessageType.FETCH_BYTES: {
				const response = await this.#provider.fetch(new URL(message.url), { accept: message.accept });
				const data = await response.asUint8Array();
				return {
					type: CssWorkerMessageType.BYTES_RESOURCE,
					channelId,
					data,
					metadata: response.getMetadata(),
				};
			}
			case CssWorkerMessageType.RESOLVE_URL: {
				// Fetches nothing. A URL that the provider does not accept is still answered, with
				// `accepted` false, instead of being rejected.
				const url = URLUtils.resolve(message.href, message.baseUrl);
				return {
					type: CssWorkerMessageType.RESOLVED_URL,
					channelId,
					url: url.toString(),
					accepted: this.#provider.acceptsUrl(url),
					supportedByBrowser: this.#provider.isUrlSupportedByBrowser(url),
				};
			}
			// `FETCH_BROWSER_URL` and `MATCH_SELECTORS` end up here, as they belong on the
			// channels of other handlers.
			default:
				throw notImplemented(message);
		}
	}
}

/** A plain text: the worker's side gets it as it is. */
function notImplemented(message: CssWorkerRequest): string {
	// Names the type by its number, 17 for `MATCH_SELECTORS`. The handlers throw this string
	// itself, so whoever catches it finds no `message` or `stack`.
	return `ResourceProvider message not implemented: ${message.type}`;
}
