/*
 * Serves resources from a record of texts and byte arrays, keyed by their path below the base URL.
 * Metadata comes from a full fetch, so a missing file fails there in the same way.
 */
import { URL } from "../url/URL.ts";
import { IoError, IoErrorType } from "./IoError.ts";
import type { IResourceMetadata, IResourceProvider, IResourceResponse } from "./resource.ts";
import { Uint8ArrayResourceResponse } from "./resourceResponses.ts";

/** Files that are there already, by their paths. */
export class MemoryResourceProvider implements IResourceProvider {
	readonly #files: Readonly<Record<string, string | Uint8Array>>;
	readonly #baseUrl: URL;

	constructor(baseUrl: string, files: Readonly<Record<string, string | Uint8Array>>) {
		this.#baseUrl = new URL(baseUrl);
		this.#files = files;
	}

	acceptsUrl(): boolean {
		return true;
	}

	async fetch(url: URL | string): Promise<IResourceResponse> {
		const { href } = new URL(url, this.#baseUrl);
		const path = href.replace(this.#baseUrl.href, "").replace(/#.*/, "");
		const file = this.#files[path];
		// Compared with undefined, since an empty text is a file too.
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
		return false;
	}
}
