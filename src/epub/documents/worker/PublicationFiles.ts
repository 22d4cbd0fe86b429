/*
 * Asks the page for the resources of one publication and shares the answers among its documents.
 * Requests go through #request, which queues them and turns failures into null, while `remember`
 * keeps one promise per key, so that calls made at the same time share one load. Data URLs other
 * than those of fonts, and browser URLs, are not kept. Once `release` has run, new requests give
 * null unless the caller brings its own `isWanted`, so a released instance can't be put to use
 * again.
 */
import type { PostMessageChannel } from "../../../containers/messaging/PostMessageChannel.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import { createObjectUrl, revokeObjectUrl } from "../../../core/platform/objectUrls.ts";
import { AsyncTaskQueue } from "../../../core/tasks/AsyncTaskQueue.ts";
import { Base64 } from "../../../core/util/Base64.ts";
import {
	type BrowserUrlMessage,
	type BytesResourceMessage,
	CssWorkerMessageType,
	type CssWorkerRequest,
	type ResolvedUrlMessage,
	type TextResourceMessage,
} from "../stylesheets/cssWorkerMessages.ts";
import { type CssRule, cloneRules } from "./cssRules.ts";
import { logChannelFailure } from "./logChannelFailure.ts";
import { parseStylesheet } from "./parseCss.ts";

const maxRequestsInFlight = 4;
const requestTimeout = 10_000;

/**
 * The resources of one publication. Its chapters link the same stylesheets and fonts, so these are fetched once
 * and kept until a while after the last open document closed. Null stands for what could not be had.
 */
export class PublicationFiles {
	readonly #channel: PostMessageChannel;
	readonly #channelId: number;
	readonly #queue = new AsyncTaskQueue(maxRequestsInFlight);
	readonly #resolvedUrls = new Map<string, Promise<ResolvedUrlMessage | null>>();
	readonly #stylesheets = new Map<string, Promise<CssRule[] | null>>();
	readonly #fontUrls = new Map<string, Promise<string | null>>();
	/**
	 * Holds true or null but not false: `remember` forgets only null, so a false would be kept and
	 * the font not tried again.
	 */
	readonly #checkedFonts = new Map<string, Promise<true | null>>();
	readonly #fontDataUrls = new Map<string, Promise<string | null>>();
	readonly #objectUrls: string[] = [];
	#released = false;

	constructor(channel: PostMessageChannel, channelId: number) {
		this.#channel = channel;
		this.#channelId = channelId;
	}

	resolveUrl(href: string, baseUrl: string): Promise<ResolvedUrlMessage | null> {
		// The line break keeps the two parts apart. Without it, base "a" with href "bc" and base
		// "ab" with href "c" would share a key.
		return remember(this.#resolvedUrls, `${baseUrl}\n${href}`, () =>
			this.#request<ResolvedUrlMessage>({
				type: CssWorkerMessageType.RESOLVE_URL,
				channelId: this.#channelId,
				href,
				baseUrl,
			}),
		);
	}

	/** The caller may change the rules. */
	async fetchStylesheet(url: string): Promise<CssRule[] | null> {
		const rules = await remember(this.#stylesheets, url, async () => {
			const resource = await this.#request<TextResourceMessage>({
				type: CssWorkerMessageType.FETCH_TEXT,
				channelId: this.#channelId,
				url,
				accept: ["text/css"],
			});
			// An empty stylesheet gives an empty list, which is kept. Null is left to what failed.
			return resource && parseStylesheet(resource.data);
		});
		// The kept rules serve later calls too, so each caller gets a copy. Otherwise the changes
		// made for one chapter would show up in the next.
		return rules && cloneRules(rules);
	}

	/** Not kept: chapters seldom share images. */
	async fetchDataUrl(url: string, accept: string[]): Promise<string | null> {
		const resource = await this.#fetchBytes(url, accept);
		return resource && `data:${resource.metadata.mediaType ?? ""};base64,${Base64.encode(resource.data)}`;
	}

	fetchFontDataUrl(url: string): Promise<string | null> {
		return remember(this.#fontDataUrls, url, () => this.fetchDataUrl(url, ["font/*"]));
	}

	/** Fonts come as bytes, since only these were checked on the way. */
	fetchFontUrl(url: string): Promise<string | null> {
		return remember(this.#fontUrls, url, async () => {
			const resource = await this.#fetchBytes(url, ["font/*"]);
			// The release may have come while the bytes were under way. An object URL made after
			// it would miss the revoking and hold its bytes as long as the worker lives.
			if (!resource || this.#released) {
				return null;
			}
			const objectUrl = createObjectUrl(
				new Blob([resource.data as BlobPart], { type: resource.metadata.mediaType ?? "" }),
			);
			this.#objectUrls.push(objectUrl);
			return objectUrl;
		});
	}

	/** True when the font can be had and passed the check. */
	checkFont(url: string): Promise<true | null> {
		return remember(this.#checkedFonts, url, async () =>
			(await this.#fetchBytes(url, ["font/*"])) ? true : null,
		);
	}

	/** On a document's own channel; the URL ends with the document. */
	async fetchBrowserUrl(
		channelId: number,
		url: string,
		accept: string[],
		isWanted: () => boolean,
	): Promise<string | null> {
		const answer = await this.#request<BrowserUrlMessage>(
			{ type: CssWorkerMessageType.FETCH_BROWSER_URL, channelId, href: url, baseUrl: url, accept },
			isWanted,
		);
		return answer?.data ?? null;
	}

	release(): void {
		// Promises kept in the maps still give the revoked URLs, so the owner has to drop the
		// instance as well.
		this.#released = true;
		this.#objectUrls.forEach(revokeObjectUrl);
		this.#objectUrls.length = 0;
	}

	#fetchBytes(url: string, accept: string[]): Promise<BytesResourceMessage | null> {
		return this.#request({ type: CssWorkerMessageType.FETCH_BYTES, channelId: this.#channelId, url, accept });
	}

	async #request<Answer>(
		message: CssWorkerRequest,
		isWanted = () => !this.#released,
	): Promise<Answer | null> {
		try {
			// `isWanted` is asked when the task runs, not when it is queued, so what is no longer
			// wanted after its wait isn't sent at all.
			return await this.#queue.scheduleTask(async () =>
				isWanted() ? ((await this.#channel.sendRequest(message, undefined, requestTimeout)) as Answer) : null,
			);
		} catch (error) {
			logChannelFailure(error);
			return null;
		}
	}
}

/** What failed is tried again the next time. */
function remember<Result>(
	results: Map<string, Promise<Result | null>>,
	key: string,
	load: () => Promise<Result | null>,
): Promise<Result | null> {
	let result = results.get(key);
	if (!result) {
		// Stored below before it settles, so a second call during the load gets the same promise.
		// A failure becomes null here, which spares the callers and the `then` below from handling
		// rejections.
		result = load().catch((error) => {
			logFailure(error);
			return null;
		});
		results.set(key, result);
		result.then((value) => {
			if (value === null) {
				results.delete(key);
			}
		});
	}
	return result;
}
