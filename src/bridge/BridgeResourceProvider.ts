import { FilesByPath } from "../containers/zip/FilesByPath.ts";
import { IoError, IoErrorType } from "../core/io/IoError.ts";
import type {
	IByteRange,
	IResourceMetadata,
	IResourceProvider,
	IResourceRequestOptions,
	IResourceResponse,
} from "../core/io/resource.ts";
import { Logger } from "../core/logging/Logger.ts";
import { percentDecode } from "../core/url/percentEncoding.ts";
import type { URL } from "../core/url/URL.ts";
import { URLUtils } from "../core/url/URLUtils.ts";
import type { INativeResourceMetadata } from "./BridgeUrls.ts";
import { sendGetRequest, sendHeadRequest } from "./http.ts";

/** The resources of a publication that the host serves one by one at intercepted URLs. */
export class BridgeResourceProvider implements IResourceProvider {
	readonly #baseUrl: URL;
	readonly #manifest: IResourceMetadata[] | null;
	readonly #useXLumestraRangeHeader: boolean;
	/** Whether elements of a document may load the URLs by themselves. */
	readonly #allowRequestsFromHtmlElements: boolean;
	readonly #byPath = new FilesByPath<IResourceMetadata>();

	/** The manifest lists what the host serves; null when it doesn't say. */
	constructor(
		baseUrl: URL,
		resourceManifest: readonly INativeResourceMetadata[] | null,
		useXLumestraRangeHeader: boolean,
		allowRequestsFromHtmlElements: boolean,
	) {
		this.#baseUrl = baseUrl;
		this.#manifest = resourceManifest && this.#readManifest(resourceManifest);
		this.#useXLumestraRangeHeader = useXLumestraRangeHeader;
		this.#allowRequestsFromHtmlElements = allowRequestsFromHtmlElements;
	}

	acceptsUrl(url: URL | string): boolean {
		const resolved = URLUtils.resolveOrNull(url, this.#baseUrl);
		return resolved !== null && URLUtils.isSubpath(resolved, this.#baseUrl);
	}

	async fetch(url: URL | string, options?: IResourceRequestOptions): Promise<IResourceResponse> {
		const { metadata, target } = this.#find(url);
		if (options?.range) {
			checkRange(options.range, target, metadata);
		}
		return sendGetRequest(metadata?.url ?? target, {
			metadata,
			requestOptions: options,
			useXLumestraRangeHeader: this.#useXLumestraRangeHeader,
		});
	}

	async fetchMetadata(url: URL | string, options?: IResourceRequestOptions): Promise<IResourceMetadata> {
		const { metadata, target } = this.#find(url);
		return metadata ?? sendHeadRequest(target, options);
	}

	getBaseUrl(): URL {
		return this.#baseUrl;
	}

	getResourceManifest(): IResourceMetadata[] | null {
		return this.#manifest;
	}

	/** Null for what the manifest lacks, and for everything when there is none. */
	getResourceMetadata(url: URL): IResourceMetadata | null {
		const path = URLUtils.getSubpath(url, this.#baseUrl);
		return path === null ? null : this.#byPath.find(path);
	}

	isUrlSupportedByBrowser(url: URL | string): boolean {
		return this.#allowRequestsFromHtmlElements && this.acceptsUrl(url) && !hidesWayUp(url);
	}

	/** Throws for a text that is no URL. For embedders. */
	normalizeUrl(url: URL | string): URL {
		return URLUtils.resolve(url, this.#baseUrl);
	}

	#readManifest(entries: readonly INativeResourceMetadata[]): IResourceMetadata[] {
		const manifest: IResourceMetadata[] = [];
		for (const { acceptsRanges, mediaType, path, size } of entries) {
			const url = URLUtils.cloneUrl(this.#baseUrl);
			url.pathname += path ?? "";
			URLUtils.normalizePathnamePercentEncoding(url);
			const pathRelativeToBaseUrl = URLUtils.getSubpath(url, this.#baseUrl);
			if (pathRelativeToBaseUrl === null) {
				Logger.logError("BridgeResourceProvider: Base URL path has not normalized pathname percent encoding");
				continue;
			}
			const metadata = { acceptsRanges, mediaType, pathRelativeToBaseUrl, size, url: url.href };
			manifest.push(metadata);
			this.#byPath.add(pathRelativeToBaseUrl, metadata);
		}
		return manifest;
	}

	/** Throws for what the host doesn't serve: a book may name any address, but only the host's own are asked. */
	#find(url: URL | string): { metadata: IResourceMetadata | null; target: string } {
		const resolved = URLUtils.resolveOrNull(url, this.#baseUrl);
		const metadata = resolved && this.getResourceMetadata(resolved);
		if (!resolved || !this.acceptsUrl(resolved) || hidesWayUp(resolved) || (this.#manifest && !metadata)) {
			throw new IoError(IoErrorType.RESOURCE_NOT_FOUND, String(url));
		}
		return { metadata, target: resolved.href };
	}
}

/** Hosts decode a path before they look for its file: "..%2F" would lead them out of the book. */
function hidesWayUp(url: URL | string): boolean {
	return /%(?:2f|5c)/i.test(String(url)) && /(?:^|[\\/])\.\.(?:[\\/]|$)/.test(percentDecode(String(url)));
}

function checkRange({ start, end }: IByteRange, url: string, metadata: IResourceMetadata | null): void {
	const description = `"${url}", byte range: ${start} to ${end}`;
	if (metadata) {
		const { acceptsRanges, size } = metadata;
		if (!acceptsRanges) {
			throw new IoError(IoErrorType.BYTE_RANGES_NOT_SUPPORTED, url);
		}
		if (typeof size === "number" && typeof end === "number" && end > size) {
			throw new IoError(IoErrorType.INVALID_BYTE_RANGE, `${description}, but file size is ${size}`);
		}
	}
	if (typeof end === "number" && end < start) {
		throw new IoError(IoErrorType.INVALID_BYTE_RANGE, description);
	}
}
