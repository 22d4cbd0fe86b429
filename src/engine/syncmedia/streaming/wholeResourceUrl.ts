import { ResourceCacheClient } from "../../../core/cache/ResourceCacheClient.ts";
import type { ResourceCacheHost } from "../../../core/cache/ResourceCacheHost.ts";
import type { BlobUrlManager } from "../../../core/io/BlobUrlManager.ts";
import { MediaTypeDetector } from "../../../core/io/MediaTypeDetector.ts";
import type { IResourceProvider, IResourceResponse } from "../../../core/io/resource.ts";
import type { URL } from "../../../core/url/URL.ts";
import { cancelReader } from "./cancelReader.ts";
import type { MediaSourceHold } from "./MediaSourceHold.ts";

export interface WholeResourceRequest {
	readonly url: URL;
	readonly accept: readonly string[];
	readonly forceDataUrl: boolean;
	/** Owns the URL, and ends the loading when it is released. */
	readonly hold: MediaSourceHold;
}

/** The resource in the form that the cache shares with other users. */
export async function createCachedResourceUrl(
	cacheHost: ResourceCacheHost,
	{ url, accept, forceDataUrl, hold }: WholeResourceRequest,
): Promise<string> {
	const client = new ResourceCacheClient(cacheHost);
	hold.keep(() => client.destroy());
	try {
		return (await client.fetchBrowserNativeUrl(url, accept, forceDataUrl)).data;
	} finally {
		// The cache fails with an error of its own when its client is destroyed.
		hold.checkUsable();
	}
}

export async function createOwnResourceUrl(
	provider: IResourceProvider,
	blobUrls: BlobUrlManager,
	{ url, accept, forceDataUrl, hold }: WholeResourceRequest,
): Promise<string> {
	const response = await provider.fetch(url, { accept });
	if (hold.isReleased()) {
		response.abort();
		hold.checkUsable();
	}
	const parts = await readParts(response, hold);
	const mediaType =
		MediaTypeDetector.getMediaTypeByExtension(url.pathname) ?? response.getMetadata().mediaType ?? "";
	const objectUrl = blobUrls.createUrl(parts, mediaType, forceDataUrl).url;
	hold.keep(() => blobUrls.revokeUrl(objectUrl));
	return objectUrl;
}

/** Not joined: a film would need its size twice. */
async function readParts(response: IResourceResponse, hold: MediaSourceHold): Promise<Uint8Array[]> {
	const reader = response.getReadableStream().getReader();
	const endReading = hold.keep(() => cancelReader(reader));
	const parts: Uint8Array[] = [];
	try {
		for (let result = await reader.read(); !result.done; result = await reader.read()) {
			parts.push(result.value);
		}
	} finally {
		endReading();
		// A cancelled stream ends like a complete one.
		hold.checkUsable();
	}
	return parts;
}
