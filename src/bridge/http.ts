import type { IResourceMetadata, IResourceRequestOptions } from "../core/io/resource.ts";
import { Uint8ArrayResourceResponse } from "../core/io/resourceResponses.ts";

export interface GetRequestSettings {
	/** Given when the resource is known already; else the response's headers describe it. */
	metadata?: IResourceMetadata | null | undefined;
	requestOptions?: IResourceRequestOptions | undefined;
	/** Ends the transfer. */
	signal?: AbortSignal | undefined;
	/** For hosts whose web view keeps the standard range header from them. */
	useXLumestraRangeHeader?: boolean | undefined;
}

/** Answers the whole body at once. Rejects with a text. */
export async function sendGetRequest(
	url: string,
	{ metadata, requestOptions, signal, useXLumestraRangeHeader }: GetRequestSettings = {},
): Promise<Uint8ArrayResourceResponse> {
	const range = requestOptions?.range;
	const headers = createAcceptHeader(requestOptions?.accept);
	if (range) {
		const last = typeof range.end === "number" ? range.end - 1 : "";
		headers.set(useXLumestraRangeHeader ? "X-Lumestra-Range" : "Range", `bytes=${range.start}-${last}`);
	}
	const request = await send("GET", url, headers, signal);
	// A host that overlooks the header answers with the whole resource.
	if (range && !useXLumestraRangeHeader && request.status !== 206) {
		throw `Expected a 206 response when requesting a Range. Got: ${request.status}`;
	}
	const body = new Uint8Array(request.response as ArrayBuffer);
	return new Uint8ArrayResourceResponse(metadata ?? readMetadata(url, request), [body]);
}

/** Rejects with a text. */
export async function sendHeadRequest(
	url: string,
	options?: Pick<IResourceRequestOptions, "accept">,
): Promise<IResourceMetadata> {
	return readMetadata(url, await send("HEAD", url, createAcceptHeader(options?.accept)));
}

function createAcceptHeader(accept: readonly string[] | undefined): Map<string, string> {
	return new Map(accept ? [["Accept", accept.join(", ")]] : []);
}

/** Not `fetch`, which refuses the custom schemes of host apps. */
function send(
	method: string,
	url: string,
	headers: ReadonlyMap<string, string>,
	signal?: AbortSignal,
): Promise<XMLHttpRequest> {
	return new Promise((resolve, reject) => {
		const request = new XMLHttpRequest();
		request.open(method, url);
		request.responseType = "arraybuffer";
		for (const [name, value] of headers) {
			request.setRequestHeader(name, value);
		}
		const fail = () => reject(`${request.status}: ${request.statusText}`);
		request.onload = () => (request.status >= 200 && request.status < 300 ? resolve(request) : fail());
		request.onerror = fail;
		request.onabort = fail;
		request.ontimeout = () => reject("TIMEOUT");
		const abort = () => request.abort();
		signal?.addEventListener("abort", abort);
		request.onloadend = () => signal?.removeEventListener("abort", abort);
		request.send();
	});
}

function readMetadata(url: string, request: XMLHttpRequest): IResourceMetadata {
	const header = (name: string) => request.getResponseHeader(name);
	const mediaType = header("Content-Type")?.split(";", 1)[0]?.trim();
	return {
		acceptsRanges: header("Accept-Ranges")?.includes("bytes"),
		mediaType: mediaType && /^[a-z+-]+\/[a-z+-]+$/i.test(mediaType) ? mediaType : undefined,
		size: parseSize(header("X-Lumestra-Content-Range") ?? header("Content-Range"), header("Content-Length")),
		url,
	};
}

/** "bytes 0-99/1234" tells more than the length of one part. */
function parseSize(contentRange: string | null, contentLength: string | null): number | undefined {
	const text = contentRange === null ? contentLength : /^\s*bytes.*\/(.*)/.exec(contentRange)?.[1];
	const size = Number.parseInt(text ?? "", 10);
	return Number.isNaN(size) ? undefined : size;
}
