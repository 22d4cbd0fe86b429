/*
 * Builds the URLs at which the host is asked for data, and describes the page's resources in the
 * form the host understands. Both kinds of URL share an origin, chosen by whether custom protocols
 * are in use. A resource's path is taken from its metadata or else worked out from its URL and the
 * provider's base URL, then percent-decoded.
 */
import type { IResourceMetadata, IResourceProvider } from "../core/io/resource.ts";
import { Logger } from "../core/logging/Logger.ts";
import { privateOrigin } from "../core/platform/privateOrigin.ts";
import { URL } from "../core/url/URL.ts";
import { URLUtils } from "../core/url/URLUtils.ts";
import { NativeSdkError } from "./bridgeErrors.ts";

/** How host and page describe a resource to each other. */
export interface INativeResourceMetadata {
	acceptsRanges?: boolean | undefined;
	mediaType?: string | undefined;
	/** Below the provider's base URL, percent-decoded. */
	path?: string | undefined;
	size?: number | undefined;
}

const customSchemeOrigin = "com.lumestra://appinternal";

/** The URLs whose requests the host app intercepts and answers. */
export class BridgeUrls {
	/** `end` is exclusive. */
	static getRandomAccessDataSourceUrl(
		useCustomProtocols: boolean,
		sourceId: number,
		start: number,
		end: number,
	): string {
		return `${getOrigin(useCustomProtocols)}/datasource/${sourceId}/${start}/${end}`;
	}

	static getResourceProviderUrl(useCustomProtocols: boolean, providerId: number): string {
		// The closing slash matters: relative URLs resolve below the provider's id, where without
		// it they would replace the id.
		return `${getOrigin(useCustomProtocols)}/resourceprovider/${providerId}/`;
	}

	/** Throws for a resource that doesn't lie below the provider's base URL. */
	static transformToNativeResourceMetadata(
		metadata: IResourceMetadata,
		provider: Pick<IResourceProvider, "getBaseUrl">,
	): INativeResourceMetadata {
		const path = metadata.pathRelativeToBaseUrl ?? getPathBelowBase(metadata.url, provider.getBaseUrl());
		return {
			acceptsRanges: metadata.acceptsRanges,
			mediaType: metadata.mediaType,
			path: decodePath(path),
			size: metadata.size,
		};
	}
}

function getOrigin(useCustomProtocols: boolean): string {
	return useCustomProtocols ? customSchemeOrigin : privateOrigin;
}

function getPathBelowBase(text: string, baseUrl: URL | null): string {
	let url: URL;
	try {
		url = new URL(text);
	} catch (error) {
		throw invalidMetadata(`Resource URL: ${text} is not a valid url: ${error}`);
	}
	// Percent-encoding is normalized before the comparison with the base URL, which works on the
	// written path.
	URLUtils.normalizePathnamePercentEncoding(url);
	if (!baseUrl) {
		throw invalidMetadata("ResourceProvider has no Base URL!");
	}
	const path = URLUtils.getSubpath(url, baseUrl);
	if (path === null) {
		throw invalidMetadata(`Resource URL "${text}" is not a sub-resource to ${baseUrl}`);
	}
	return path;
}

function decodePath(path: string): string {
	try {
		// "a%20b" becomes "a b". A stray percent sign, as in "100%", makes decoding throw; the
		// path is then passed on undecoded with a warning.
		return decodeURIComponent(path);
	} catch (error) {
		Logger.logWarning(invalidMetadata(`Unable to decode path: ${path}: ${error}`));
		return path;
	}
}

/**
 * Returns the error instead of throwing it, since decodePath only logs it.
 */
function invalidMetadata(message: string): NativeSdkError {
	return new NativeSdkError("INVALID_RESOURCE_METADATA", message);
}
