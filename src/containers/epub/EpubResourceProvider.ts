import { MediaType } from "../../core/io/MediaType.ts";
import { MediaTypeDetector } from "../../core/io/MediaTypeDetector.ts";
import type {
	IResourceMetadata,
	IResourceProvider,
	IResourceRequestOptions,
	IResourceResponse,
} from "../../core/io/resource.ts";
import type { URL } from "../../core/url/URL.ts";
import { URLUtils } from "../../core/url/URLUtils.ts";
import { askTwice, isLost } from "./askTwice.ts";
import type { EpubOpfManifest, EpubOpfManifestItem } from "./EpubOpfManifest.ts";
import { EpubPublicationError, EpubPublicationErrorType } from "./EpubPublicationError.ts";

/** Asks again for a file that got lost on its way. Fails as long as it can't be had. */
type FetchLostFile = () => Promise<unknown>;

/** The resources of one publication, with the media types and fallbacks that its manifest names. */
export class EpubResourceProvider implements IResourceProvider {
	readonly #container: IResourceProvider;
	readonly #manifest: EpubOpfManifest;
	readonly #baseUrl: URL;
	#resourceManifest: IResourceMetadata[] | null = null;
	#lastLoss: FetchLostFile | null = null;

	constructor(container: IResourceProvider, manifest: EpubOpfManifest) {
		const baseUrl = container.getBaseUrl();
		if (!baseUrl) {
			throw new EpubPublicationError(
				EpubPublicationErrorType.BASE_URL_MISSING,
				"BaseURL required for EpubResourceProvider",
			);
		}
		this.#container = container;
		this.#manifest = manifest;
		this.#baseUrl = baseUrl;
	}

	acceptsUrl(url: URL | string): boolean {
		return this.#container.acceptsUrl(url);
	}

	/** A chapter keeps what it was prepared with, so a stylesheet or picture that got lost would be missing for good. */
	async fetch(url: URL | string, options?: IResourceRequestOptions): Promise<IResourceResponse> {
		const { target, mediaType } = this.#findResource(url, options);
		const fetch = () => this.#container.fetch(target, options);
		const fail = (error: unknown): never => {
			if (isLost(error)) {
				this.#lastLoss = async () => (await fetch()).asUint8Array();
			}
			throw error;
		};
		return new EpubResourceResponse(await askTwice(fetch).catch(fail), mediaType, fetch, fail);
	}

	/** The last file that couldn't be had. Another loss is another function. */
	getLastLoss(): FetchLostFile | null {
		return this.#lastLoss;
	}

	async fetchMetadata(url: URL | string, options?: IResourceRequestOptions): Promise<IResourceMetadata> {
		const { target, mediaType } = this.#findResource(url, options);
		return completeMetadata(await this.#container.fetchMetadata(target, options), mediaType);
	}

	getDivisibleSize(url: URL | string, options?: IResourceRequestOptions): number | null {
		return this.#container.getDivisibleSize?.(this.#findResource(url, options).target) ?? null;
	}

	getBaseUrl(): URL {
		return URLUtils.cloneUrl(this.#baseUrl);
	}

	getResourceManifest(): IResourceMetadata[] {
		this.#resourceManifest ??= this.#manifest.getItems().map((item) => {
			const url = item.getContentUrl();
			return {
				mediaType: this.getMediaType(url, item) ?? undefined,
				pathRelativeToBaseUrl: URLUtils.getSubpath(url, this.#baseUrl) ?? undefined,
				url: url.href,
			};
		});
		return this.#resourceManifest;
	}

	isUrlSupportedByBrowser(url: URL | string, options?: IResourceRequestOptions): boolean {
		return this.#container.isUrlSupportedByBrowser(url, options);
	}

	/** Manifests often name audio and video wrongly, so there the file's extension counts first. */
	getMediaType(url: URL, item: EpubOpfManifestItem | null): string | null {
		const declared = item?.mediaType ?? null;
		const mediaType =
			declared && !/^(?:audio|video)/.test(declared)
				? declared
				: (MediaTypeDetector.getMediaTypeByExtension(url.pathname) ?? declared);
		return mediaType?.toLowerCase() === "audio/m4a" ? MediaType.AUDIO_MP4 : mediaType;
	}

	/** The absolute form of a URL, at which the file is that it means, or null for a text that is none. */
	resolveUrl(url: URL | string): URL | null {
		const resolved = URLUtils.resolveOrNull(url, this.#baseUrl);
		return resolved && this.#manifest.correctUrl(resolved);
	}

	#findResource(
		url: URL | string,
		options: IResourceRequestOptions | undefined,
	): { target: URL | string; mediaType: string | null } {
		const resolved = this.resolveUrl(url);
		if (!resolved) {
			return { target: url, mediaType: null };
		}
		const item = this.#manifest.getItemByUrl(resolved, options?.accept);
		const target = item?.getContentUrl() ?? resolved;
		return { target, mediaType: this.getMediaType(target, item) };
	}
}

/** A response of the container, which seldom knows media types. */
export class EpubResourceResponse implements IResourceResponse {
	#response: IResourceResponse;
	readonly #mediaType: string | null;
	readonly #fetchAgain: () => Promise<IResourceResponse>;
	readonly #fail: (error: unknown) => never;
	#isAborted = false;

	constructor(
		response: IResourceResponse,
		mediaType: string | null,
		fetchAgain: () => Promise<IResourceResponse>,
		fail: (error: unknown) => never,
	) {
		this.#response = response;
		this.#mediaType = mediaType;
		this.#fetchAgain = fetchAgain;
		this.#fail = fail;
	}

	abort(): void {
		this.#isAborted = true;
		this.#response.abort();
	}

	asText(): Promise<string> {
		return this.#read((response) => response.asText());
	}

	asUint8Array(): Promise<Uint8Array> {
		return this.#read((response) => response.asUint8Array());
	}

	getMetadata(): IResourceMetadata {
		return completeMetadata(this.#response.getMetadata(), this.#mediaType);
	}

	getReadableStream(): ReadableStream<Uint8Array> {
		return this.#response.getReadableStream();
	}

	#read<Body>(read: (response: IResourceResponse) => Promise<Body>): Promise<Body> {
		const askAgain = async () => {
			this.#response = await this.#fetchAgain();
			if (this.#isAborted) {
				this.#response.abort();
			}
			return read(this.#response);
		};
		return askTwice(() => read(this.#response), { askAgain }).catch(this.#fail);
	}
}

function completeMetadata(metadata: IResourceMetadata, mediaType: string | null): IResourceMetadata {
	return metadata.mediaType || !mediaType ? metadata : { ...metadata, mediaType };
}
