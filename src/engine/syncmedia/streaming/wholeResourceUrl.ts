import { ResourceCacheClient } from "../../../core/cache/ResourceCacheClient.ts";
import type { ResourceCacheHost } from "../../../core/cache/ResourceCacheHost.ts";
import type { BlobUrlManager } from "../../../core/io/BlobUrlManager.ts";
import { MediaTypeDetector } from "../../../core/io/MediaTypeDetector.ts";
import type { IResourceProvider, IResourceResponse } from "../../../core/io/resource.ts";
import type { URL } from "../../../core/url/URL.ts";
import { EngineError, EngineErrorType } from "../../EngineError.ts";
import { cancelReader } from "./cancelReader.ts";
import type { MediaSourceHold } from "./MediaSourceHold.ts";

/** Players pass over what may stand before it. */
const playlist = /^(?:\xef\xbb\xbf)?\s*#EXTM3U/;

export interface WholeResourceRequest {
	readonly url: URL;
	readonly accept: readonly string[];
	readonly forceDataUrl: boolean;
	readonly allowPlaylists: boolean;
	/** Owns the URL, and ends the loading when it is released. */
	readonly hold: MediaSourceHold;
}

/** The resource in the form that the cache shares with other users. */
export async function createCachedResourceUrl(
	cacheHost: ResourceCacheHost,
	{ url, accept, forceDataUrl, allowPlaylists, hold }: WholeResourceRequest,
): Promise<string> {
	const client = new ResourceCacheClient(cacheHost);
	hold.keep(() => client.destroy());
	try {
		const { data } = await client.fetchBrowserNativeUrl(url, accept, forceDataUrl);
		if (!allowPlaylists) {
			const blob = data.startsWith("data:") ? null : (await client.fetchBlob(url, accept)).data;
			await refusePlaylist(data, blob);
		}
		return data;
	} finally {
		// The cache fails with an error of its own when its client is destroyed.
		hold.checkUsable();
	}
}

export async function createOwnResourceUrl(
	provider: IResourceProvider,
	blobUrls: BlobUrlManager,
	{ url, accept, forceDataUrl, allowPlaylists, hold }: WholeResourceRequest,
): Promise<string> {
	const response = await provider.fetch(url, { accept });
	if (hold.isReleased()) {
		response.abort();
		hold.checkUsable();
	}
	const parts = await readParts(response, hold);
	const mediaType =
		MediaTypeDetector.getMediaTypeByExtension(url.pathname) ?? response.getMetadata().mediaType ?? "";
	const { blob, url: objectUrl } = blobUrls.createUrl(parts, mediaType, forceDataUrl);
	hold.keep(() => blobUrls.revokeUrl(objectUrl));
	if (!allowPlaylists) {
		await refusePlaylist(objectUrl, blob);
		hold.checkUsable();
	}
	return objectUrl;
}

/**
 * Players know a playlist by its first letters, whatever its type, and fetch what it names from the web. The reader
 * page has no security policy against that. Data URLs, which have no blob, hold the bytes in Base64.
 */
async function refusePlaylist(mediaUrl: string, blob: Blob | null): Promise<void> {
	const start = blob
		? await blob.slice(0, 30).text()
		: atob(mediaUrl.slice(mediaUrl.indexOf(",") + 1).slice(0, 40));
	if (playlist.test(start)) {
		throw new EngineError(EngineErrorType.MEDIA_STREAM_ERROR, "A playlist in place of sound or film");
	}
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
