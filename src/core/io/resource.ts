import type { URL } from "../url/URL.ts";

/** Describes one resource. Readers copy it before they change it. */
export interface IResourceMetadata {
	url: string;
	mediaType?: string | undefined;
	/** Bytes of the body, where known. */
	size?: number | undefined;
	/** Bytes that the body takes in an archive. Only responses tell. */
	packedSize?: number | undefined;
	acceptsRanges?: boolean | undefined;
	/** Of a picture that was looked through. */
	pixels?: number | undefined;
	/** Of a drawing that was looked through. */
	tags?: number | undefined;
	/** Percent-encoded, without a leading slash. */
	pathRelativeToBaseUrl?: string | undefined;
}

/** Without `end` the range runs to the end of the resource; `end` is exclusive. */
export interface IByteRange {
	start: number;
	end?: number | undefined;
}

export interface IResourceRequestOptions {
	/** Media types; an entry such as "image/*" stands for its whole category. */
	accept?: readonly string[] | undefined;
	/** For `fetch` only. */
	range?: IByteRange | undefined;
	/** For `fetch` only: so many bytes from the beginning are enough. The body may be longer. */
	longestStart?: number | undefined;
}

/** The body of one fetch. Read it through one of `asText`, `asUint8Array` and `getReadableStream`. */
export interface IResourceResponse {
	/** The reader no longer wants the body. */
	abort(): void;
	asText(): Promise<string>;
	asUint8Array(): Promise<Uint8Array>;
	getMetadata(): IResourceMetadata;
	/** The same stream on every call. */
	getReadableStream(): ReadableStream<Uint8Array>;
}

/** A source of publication resources. A text is resolved against the base URL, a URL is used unchanged. */
export interface IResourceProvider {
	acceptsUrl(url: URL | string): boolean;
	fetch(url: URL | string, options?: IResourceRequestOptions): Promise<IResourceResponse>;
	fetchMetadata(url: URL | string, options?: IResourceRequestOptions): Promise<IResourceMetadata>;
	/**
	 * The bytes of a resource whose beginning costs less than the whole; null for others, and where only a request would
	 * tell.
	 */
	getDivisibleSize?(url: URL | string, options?: IResourceRequestOptions): number | null;
	/** Read only. */
	getBaseUrl(): URL | null;
	/** Null when the provider cannot list its resources. */
	getResourceManifest(): IResourceMetadata[] | null;
	/** Whether the web view can load the URL by itself. */
	isUrlSupportedByBrowser(url: URL | string, options?: IResourceRequestOptions): boolean;
}
