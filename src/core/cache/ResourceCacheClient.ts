import { LumestraErrorType } from "../errors/LumestraError.ts";
import type { ContentPart } from "../io/BlobUrlManager.ts";
import { RuntimePlatform } from "../platform/RuntimePlatform.ts";
import type { URL } from "../url/URL.ts";
import { ResourceCacheError } from "./ResourceCacheError.ts";
import type { ResourceCacheHost, ResourceForms } from "./ResourceCacheHost.ts";
import type { CachedResource } from "./SharedResult.ts";

type AcceptedTypes = readonly string[] | null;

/**
 * One user of a resource cache. What it fetched stays until it is destroyed; results are shared with other
 * clients, so don't change their bytes.
 */
export class ResourceCacheClient {
	readonly #host: ResourceCacheHost;
	readonly #contentUrls: string[] = [];
	#isDestroyed = false;

	constructor(host: ResourceCacheHost) {
		this.#host = host;
	}

	fetchUint8Array(url: URL | string, accept?: AcceptedTypes): Promise<CachedResource<Uint8Array>> {
		return this.#fetch("bytes", url, accept);
	}

	fetchText(url: URL | string, accept?: AcceptedTypes): Promise<CachedResource<string>> {
		return this.#fetch("text", url, accept);
	}

	fetchBlob(url: URL | string, accept?: AcceptedTypes): Promise<CachedResource<Blob>> {
		return this.#fetch("blob", url, accept);
	}

	/** An object URL, or a data URL where those are unusable or the caller forces one. */
	fetchBrowserNativeUrl(
		url: URL | string,
		accept?: AcceptedTypes,
		forceDataUrl = false,
	): Promise<CachedResource<string>> {
		const asDataUrl = forceDataUrl || !RuntimePlatform.isBlobUrlSupported();
		return this.#fetch(asDataUrl ? "dataUrl" : "blobUrl", url, accept);
	}

	/** A URL for content of one's own, revoked when the client is destroyed. */
	createUrlForContent(parts: readonly ContentPart[], mediaType: string, forceDataUrl = false): string {
		this.#checkUsable();
		const { url } = this.#host.blobUrlManager.createUrl(parts, mediaType, forceDataUrl);
		this.#contentUrls.push(url);
		return url;
	}

	destroy(): void {
		if (this.#isDestroyed) {
			return;
		}
		this.#isDestroyed = true;
		for (const url of this.#contentUrls.splice(0)) {
			this.#host.blobUrlManager.revokeUrl(url);
		}
		this.#host.release(this);
	}

	/** For embedders. */
	isDestroyed(): boolean {
		return this.#isDestroyed;
	}

	/** Not asynchronous itself: whoever asks for the same form gets the same promise. */
	#fetch<Form extends keyof ResourceForms>(
		form: Form,
		url: URL | string,
		accept: AcceptedTypes | undefined,
	): Promise<CachedResource<ResourceForms[Form]>> {
		try {
			this.#checkUsable();
			return this.#host.fetch(this, form, url, accept);
		} catch (error) {
			return Promise.reject(error);
		}
	}

	#checkUsable(): void {
		if (this.#isDestroyed) {
			throw new ResourceCacheError(LumestraErrorType.ABORTED);
		}
		this.#host.checkUsable();
	}
}
