import { MediaType } from "../../../core/io/MediaType.ts";
import type {
	IResourceMetadata,
	IResourceProvider,
	IResourceRequestOptions,
	IResourceResponse,
} from "../../../core/io/resource.ts";
import { ReadableStreamResourceResponse } from "../../../core/io/resourceResponses.ts";
import type { URL } from "../../../core/url/URL.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../EpubFormatAdapterError.ts";
import { OpenTypeFontCheck } from "./OpenTypeFontCheck.ts";

const checkedTypes: ReadonlySet<string | undefined> = new Set([
	MediaType.FONT_OTF,
	MediaType.FONT_TTF,
	MediaType.APPLICATION_VND_MS_OPENTYPE,
]);

/** The resources of a publication, without its broken fonts. */
export class FontCheckingResourceProvider implements IResourceProvider {
	readonly #provider: IResourceProvider;

	constructor(provider: IResourceProvider) {
		this.#provider = provider;
	}

	acceptsUrl(url: URL | string): boolean {
		return this.#provider.acceptsUrl(url);
	}

	async fetch(url: URL | string, options?: IResourceRequestOptions): Promise<IResourceResponse> {
		const response = await this.#provider.fetch(url, options);
		return checkedTypes.has(response.getMetadata().mediaType) ? createCheckedResponse(response) : response;
	}

	fetchMetadata(url: URL | string, options?: IResourceRequestOptions): Promise<IResourceMetadata> {
		return this.#provider.fetchMetadata(url, options);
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
}

/** The whole font is read before the first byte is handed on. */
function createCheckedResponse(response: IResourceResponse): IResourceResponse {
	const metadata = response.getMetadata();
	let isCancelled = false;
	const stream = new ReadableStream<Uint8Array>({
		async start(controller) {
			const bytes = await response.asUint8Array();
			if (isCancelled) {
				return;
			}
			const name = metadata.pathRelativeToBaseUrl ?? metadata.url;
			const check = new OpenTypeFontCheck(bytes, name);
			if (check.isRecognised && !check.isValid) {
				const type = EpubFormatAdapterErrorType.INVALID_OPENTYPE_FONT;
				throw new EpubFormatAdapterError(type, `Skipping font: ${name}`);
			}
			controller.enqueue(bytes);
			controller.close();
		},
		cancel() {
			isCancelled = true;
			response.abort();
		},
	});
	return new ReadableStreamResourceResponse(metadata, stream, () => response.abort());
}
