import { IoError, IoErrorType } from "../../../src/core/io/IoError.ts";
import type {
	IResourceMetadata,
	IResourceProvider,
	IResourceResponse,
} from "../../../src/core/io/resource.ts";
import { Uint8ArrayResourceResponse } from "../../../src/core/io/resourceResponses.ts";
import { URL } from "../../../src/core/url/URL.ts";

/** The files of a container, as texts. */
export class MemoryResourceProvider implements IResourceProvider {
	/** Every path that was asked for, in order. */
	readonly requests: string[] = [];
	readonly #files: Record<string, string | Uint8Array>;
	readonly #baseUrl = new URL("test://book/");

	constructor(files: Record<string, string | Uint8Array>) {
		this.#files = files;
	}

	acceptsUrl(): boolean {
		return true;
	}

	async fetch(url: URL | string): Promise<IResourceResponse> {
		const { href } = new URL(url, this.#baseUrl);
		// `OEBPS/p.png#x` becomes `OEBPS/p.png`. A query stays, so it would have to be part of the
		// key.
		const path = href.replace(this.#baseUrl.href, "").replace(/#.*/, "");
		// Noted before the lookup, so requests for missing files are recorded too.
		this.requests.push(path);
		const file = this.#files[path];
		if (file === undefined) {
			throw new IoError(IoErrorType.RESOURCE_NOT_FOUND, path);
		}
		const bytes = typeof file === "string" ? new TextEncoder().encode(file) : file;
		return new Uint8ArrayResourceResponse({ url: href, pathRelativeToBaseUrl: path }, [bytes]);
	}

	async fetchMetadata(url: URL | string): Promise<IResourceMetadata> {
		return (await this.fetch(url)).getMetadata();
	}

	getBaseUrl(): URL {
		return this.#baseUrl;
	}

	getResourceManifest(): null {
		return null;
	}

	isUrlSupportedByBrowser(): boolean {
		return true;
	}
}
