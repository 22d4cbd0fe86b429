/*
 * Wraps a resource provider and passes calls through to it, except that fetched responses which a
 * subclass picks are replaced. The replacement reads the whole resource, runs the subclass's check
 * and hands on the resulting bytes as a single chunk. As a checker is a provider itself, several
 * can be stacked.
 */
import type {
	IResourceMetadata,
	IResourceProvider,
	IResourceRequestOptions,
	IResourceResponse,
} from "../../../core/io/resource.ts";
import { ReadableStreamResourceResponse } from "../../../core/io/resourceResponses.ts";
import type { URL } from "../../../core/url/URL.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";

/** The resources of another provider, of which it looks through those of some types. */
export abstract class CheckingResourceProvider implements IResourceProvider {
	readonly #provider: IResourceProvider;

	constructor(provider: IResourceProvider) {
		this.#provider = provider;
	}

	acceptsUrl(url: URL | string): boolean {
		return this.#provider.acceptsUrl(url);
	}

	async fetch(url: URL | string, options?: IResourceRequestOptions): Promise<IResourceResponse> {
		// The choice depends on the metadata of the response, so the request is made before it is
		// known whether a check follows.
		const response = await this.#provider.fetch(url, options);
		// Nobody shows or plays a beginning.
		return options?.longestStart === undefined && this.isChecked(response.getMetadata(), options)
			? this.#createCheckedResponse(response)
			: response;
	}

	/**
	 * No check of this class runs here, so what it would add to the metadata is not in the answer.
	 */
	fetchMetadata(url: URL | string, options?: IResourceRequestOptions): Promise<IResourceMetadata> {
		return this.#provider.fetchMetadata(url, options);
	}

	getDivisibleSize(url: URL | string, options?: IResourceRequestOptions): number | null {
		return this.#provider.getDivisibleSize?.(url, options) ?? null;
	}

	getBaseUrl(): URL | null {
		const baseUrl = this.#provider.getBaseUrl();
		return baseUrl && URLUtils.cloneUrl(baseUrl);
	}

	getResourceManifest(): IResourceMetadata[] | null {
		return this.#provider.getResourceManifest();
	}

	isUrlSupportedByBrowser(url: URL | string, options?: IResourceRequestOptions): boolean {
		return this.#provider.isUrlSupportedByBrowser(url, options);
	}

	protected abstract isChecked(metadata: IResourceMetadata, options?: IResourceRequestOptions): boolean;
	/** Gives the bytes to hand on, or throws. May add to the metadata. */
	protected abstract check(bytes: Uint8Array, metadata: IResourceMetadata): Uint8Array;

	/** The whole resource is read before the first byte is handed on. */
	#createCheckedResponse(response: IResourceResponse): IResourceResponse {
		// The check writes to this shallow copy, so the metadata object of the wrapped response
		// gets no new fields.
		const metadata = { ...response.getMetadata() };
		const check = (bytes: Uint8Array) => this.check(bytes, metadata);
		let isCancelled = false;
		const stream = new ReadableStream<Uint8Array>({
			// Runs as soon as the stream is made, not at the first read. If the reading or the
			// check throws, the stream fails with that error and its reader gets no bytes.
			async start(controller) {
				const bytes = await response.asUint8Array();
				// A cancelled stream is closed already, and enqueue would throw.
				if (!isCancelled) {
					controller.enqueue(check(bytes));
					controller.close();
				}
			},
			cancel() {
				isCancelled = true;
				response.abort();
			},
		});
		return new ReadableStreamResourceResponse(metadata, stream, () => response.abort());
	}
}
