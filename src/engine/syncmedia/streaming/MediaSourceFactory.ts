/*
 * Turns the address of an audio or video resource into a URL that a media element can load. The
 * ways are tried in order: the address itself if the element may load it directly, a media source
 * stream for large MP3 files if streaming is enabled, and last a URL for the whole resource. Each
 * request has an id and a hold, which is handed to the helpers that make the stream or the
 * whole-resource URL. Revoking the id releases the hold, so callers keep the id for as long as the
 * element uses the URL.
 */
import type { ResourceCacheHost } from "../../../core/cache/ResourceCacheHost.ts";
import { LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import { BlobUrlManager } from "../../../core/io/BlobUrlManager.ts";
import { MediaType, MediaTypeCategory } from "../../../core/io/MediaType.ts";
import type { IResourceProvider } from "../../../core/io/resource.ts";
import { mergeOptions } from "../../../core/options/mergeOptions.ts";
import { URL } from "../../../core/url/URL.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";
import { EngineError } from "../../EngineError.ts";
import { MediaSourceHold } from "./MediaSourceHold.ts";
import { findMediaSourceClass, needsDataUrlsForMedia } from "./mediaPlatform.ts";
import { createMp3StreamUrl } from "./mp3StreamUrl.ts";
import { createCachedResourceUrl, createOwnResourceUrl } from "./wholeResourceUrl.ts";

export interface MediaSourceFactoryOptions {
	/** False for data URLs; null lets the platform decide. */
	enableBlobUrls: boolean | null;
	enableMediaStreaming: boolean;
	/** Seek in files of variable bit rate by their frames, not by their coarse table of contents. */
	highPrecisionSeek: boolean;
	/** Bytes; smaller resources are loaded whole. */
	minimumSizeForMediaStreaming: number;
	/** Hand http and https URLs that the provider doesn't serve to the element as they are. */
	allowRemoteUrls: boolean;
}

const defaultOptions: MediaSourceFactoryOptions = {
	enableBlobUrls: null,
	enableMediaStreaming: false,
	highPrecisionSeek: false,
	minimumSizeForMediaStreaming: 1_000_000,
	allowRemoteUrls: false,
};

/**
 * The id is there at once and the URL later, so a request can be given up while it is still under
 * way.
 */
export interface MediaSourceUrl {
	/** For `revokeUrl`. */
	readonly mediaSourceId: number;
	readonly urlPromise: Promise<string>;
}

/** Gives audio and video resources URLs that a media element can load. */
export class MediaSourceFactory {
	readonly #provider: IResourceProvider;
	readonly #cacheHost: ResourceCacheHost | null;
	readonly #options: MediaSourceFactoryOptions;
	readonly #blobUrls = new BlobUrlManager();
	readonly #holds = new Map<number, MediaSourceHold>();
	/**
	 * Counts up from 1 and is never reused, so a late `revokeUrl` can't hit a newer request.
	 */
	#lastId = 0;
	#isDestroyed = false;

	constructor(
		provider: IResourceProvider,
		cacheHost: ResourceCacheHost | null = null,
		options: Partial<MediaSourceFactoryOptions> = {},
	) {
		this.#provider = provider;
		this.#cacheHost = cacheHost;
		this.#options = mergeOptions(options, defaultOptions);
	}

	/** The URL is good for this element, until its id is revoked. */
	createUrl(element: HTMLMediaElement, url: URL | string): MediaSourceUrl {
		if (this.#isDestroyed) {
			// A rejected promise rather than a throw, so callers have one path for failures. No
			// hold has the id -1, so revoking it does nothing.
			const error = new EngineError(LumestraErrorType.ABORTED);
			return { mediaSourceId: -1, urlPromise: Promise.reject(error) };
		}
		const mediaSourceId = ++this.#lastId;
		const hold = new MediaSourceHold();
		this.#holds.set(mediaSourceId, hold);
		return { mediaSourceId, urlPromise: this.#createUrl(element, url, hold) };
	}

	/** Releases all that `createUrl` made for this id. */
	revokeUrl(mediaSourceId: number): void {
		const hold = this.#holds.get(mediaSourceId);
		// Removed before the release, so a second call for the same id finds nothing.
		this.#holds.delete(mediaSourceId);
		hold?.release();
	}

	destroy(): void {
		this.#isDestroyed = true;
		// A Map allows the current key to be deleted during the loop; no other is skipped.
		for (const id of this.#holds.keys()) {
			this.revokeUrl(id);
		}
	}

	async #createUrl(
		element: HTMLMediaElement,
		urlOrPath: URL | string,
		hold: MediaSourceHold,
	): Promise<string> {
		const url = typeof urlOrPath === "string" ? this.#resolve(urlOrPath) : urlOrPath;
		if (this.#options.allowRemoteUrls && isHttp(url) && !this.#provider.acceptsUrl(url)) {
			return url.href;
		}
		// Anything but an audio element counts as video.
		const accept = [element.localName === "audio" ? MediaTypeCategory.AUDIO : MediaTypeCategory.VIDEO];
		if (this.#provider.isUrlSupportedByBrowser(url, { accept })) {
			return url.href;
		}
		const streamUrl = this.#options.enableMediaStreaming
			? await this.#createStreamUrl(element, url, accept, hold)
			: null;
		// Null from the stream path is no failure, only the sign to load the resource whole.
		return streamUrl ?? this.#createWholeResourceUrl(url, accept, hold);
	}

	/** Null for what is better loaded whole. */
	async #createStreamUrl(
		element: HTMLMediaElement,
		url: URL,
		accept: readonly string[],
		hold: MediaSourceHold,
	): Promise<string | null> {
		// Looked up first, so that no metadata is fetched where the platform can't stream MP3
		// anyway.
		const mediaSourceClass = findMediaSourceClass(MediaType.AUDIO_MPEG);
		if (!mediaSourceClass) {
			return null;
		}
		const metadata = await this.#provider.fetchMetadata(url, { accept });
		// The id may have been revoked during the fetch, so the hold is checked before a media
		// source is made.
		hold.checkUsable();
		const { size = 0, mediaType } = metadata;
		// An unknown size counts as 0. With the default minimum, 999,999 bytes are loaded whole
		// and 1,000,000 are streamed.
		if (size < this.#options.minimumSizeForMediaStreaming || mediaType !== MediaType.AUDIO_MPEG) {
			return null;
		}
		return createMp3StreamUrl(element, new mediaSourceClass(), {
			provider: this.#provider,
			url,
			metadata,
			size,
			highPrecisionSeek: this.#options.highPrecisionSeek,
			hold,
		});
	}

	/**
	 * For strings only: they are resolved against the provider's base and their percent-encoding
	 * is made uniform, while URL objects are used as given.
	 */
	#resolve(path: string): URL {
		const url = new URL(path, this.#provider.getBaseUrl() ?? undefined);
		URLUtils.normalizePathnamePercentEncoding(url);
		return url;
	}

	#createWholeResourceUrl(url: URL, accept: readonly string[], hold: MediaSourceHold): Promise<string> {
		const { allowRemoteUrls, enableBlobUrls } = this.#options;
		// The option speaks of blob URLs and the request of data URLs, so a set value is turned
		// round: false becomes true.
		const forceDataUrl = enableBlobUrls === null ? needsDataUrlsForMedia() : !enableBlobUrls;
		const request = { url, accept, forceDataUrl, allowPlaylists: allowRemoteUrls, hold };
		// With a cache host, the factory's own blob URL manager isn't used.
		return this.#cacheHost
			? createCachedResourceUrl(this.#cacheHost, request)
			: createOwnResourceUrl(this.#provider, this.#blobUrls, request);
	}
}

function isHttp(url: URL): boolean {
	return url.protocol === "http:" || url.protocol === "https:";
}
