import type { EpubResourceProvider } from "../../../containers/epub/EpubResourceProvider.ts";
import { MediaTypeCategory } from "../../../core/io/MediaType.ts";
import type { IResourceMetadata } from "../../../core/io/resource.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import type { URL } from "../../../core/url/URL.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";

/** Gives each audio file of a timeline its place among the media objects. */
export class MediaOverlayAudioFiles {
	readonly #provider: EpubResourceProvider;
	readonly #firstIndex: number;
	readonly #indexes = new Map<string, number>();
	readonly #metadata: Promise<IResourceMetadata>[] = [];

	constructor(provider: EpubResourceProvider, firstIndex: number) {
		this.#provider = provider;
		this.#firstIndex = firstIndex;
	}

	/** Null for a URL that the publication doesn't serve. */
	getIndex(url: URL): number | null {
		const key = URLUtils.getOriginAndPath(this.#provider.resolveUrl(url) ?? url);
		let index = this.#indexes.get(key) ?? null;
		if (index === null && this.#provider.acceptsUrl(url)) {
			index = this.#firstIndex + this.#metadata.length;
			this.#indexes.set(key, index);
			this.#metadata.push(this.#fetchMetadata(url));
		}
		return index;
	}

	/** Of all files that have an index by now, in its order. */
	fetchMetadata(): Promise<IResourceMetadata[]> {
		return Promise.all(this.#metadata);
	}

	async #fetchMetadata(url: URL): Promise<IResourceMetadata> {
		try {
			return await this.#provider.fetchMetadata(url, { accept: [MediaTypeCategory.AUDIO] });
		} catch (error) {
			logFailure(error);
			return { url: url.href };
		}
	}
}
