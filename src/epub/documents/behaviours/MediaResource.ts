import { ResourceCacheClient } from "../../../core/cache/ResourceCacheClient.ts";
import { getAttribute, localNameOf } from "../../../core/dom/documentMembers.ts";
import { LumestraError } from "../../../core/errors/LumestraError.ts";
import { MediaTypeCategory } from "../../../core/io/MediaType.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import type { URL } from "../../../core/url/URL.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";
import type { IEngineEventMediaResource } from "../../../engine/events/inputEvents.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../EpubFormatAdapterError.ts";
import type { IProcessedDocument } from "../preparation/IProcessedDocument.ts";
import type { MediaSourceRecord } from "../preparation/processors/MediaSourceProcessor.ts";
import { type AttributeReader, readImageSource, readMediaSources } from "./mediaSources.ts";

/** A longer one would choke the bridge. */
const maximumDataUrlLength = 5_000_000;

const categories: ReadonlyMap<string, MediaTypeCategory> = new Map([
	["img", MediaTypeCategory.IMAGE],
	["image", MediaTypeCategory.IMAGE],
	["audio", MediaTypeCategory.AUDIO],
	["video", MediaTypeCategory.VIDEO],
]);

interface LoadedUrl {
	readonly promise: Promise<string>;
	readonly client: ResourceCacheClient;
	url: string;
	uses: number;
}

/** The picture, sound or film that an event concerns, as its document names it. */
export class MediaResource implements IEngineEventMediaResource {
	readonly #category: MediaTypeCategory;
	readonly #source: MediaSourceRecord;
	readonly #document: IProcessedDocument;
	#url: URL | null = null;
	#loaded: LoadedUrl | null = null;

	constructor(category: MediaTypeCategory, source: MediaSourceRecord, document: IProcessedDocument) {
		this.#category = category;
		this.#source = source;
		this.#document = document;
	}

	/** A URL that the browser can load. Give it back with `revokeUrl` when it is no longer shown. For embedders. */
	createUrl(): Promise<string> {
		if (this.#source.isDataUrl) {
			return Promise.resolve(this.#source.src);
		}
		let url: URL;
		try {
			url = this.#resolve();
		} catch (error) {
			return Promise.reject(this.#source.remote ? "Failed to create URL" : toUrlError(error));
		}
		if (this.#source.remote) {
			return Promise.resolve(url.href);
		}
		this.#loaded ??= this.#load(url);
		this.#loaded.uses++;
		return this.#loaded.promise;
	}

	/** The last use takes the URL along. For embedders. */
	revokeUrl(url: string): void {
		const loaded = this.#loaded;
		if (!loaded || !url || url !== loaded.url) {
			return;
		}
		loaded.uses--;
		if (loaded.uses === 0) {
			this.#loaded = null;
			loaded.client.destroy();
		}
	}

	/** For embedders. */
	getMediaTypeCategory(): MediaTypeCategory {
		return this.#category;
	}

	/** Null when the document names it by something that is no URL. */
	getResourceUrl(): string | null {
		if (this.#source.isDataUrl) {
			return this.#source.src;
		}
		try {
			return this.#resolve().href;
		} catch (error) {
			Logger.logError(error);
			return null;
		}
	}

	isDataUrl(): boolean {
		return this.#source.isDataUrl;
	}

	isRemoteUrl(): boolean {
		return this.#source.remote;
	}

	toJSON(): unknown {
		const isTooLong = this.#source.isDataUrl && this.#source.src.length > maximumDataUrlLength;
		return {
			isDataUrl: this.isDataUrl(),
			isRemoteUrl: this.isRemoteUrl(),
			mediaTypeCategory: this.#category,
			resourceUrl: isTooLong ? null : this.getResourceUrl(),
		};
	}

	/** Once only: the page of a tap may be gone by the time the host is told. */
	#resolve(): URL {
		this.#url ??= URLUtils.resolve(this.#source.src, this.#document.getContentUrl());
		return this.#url;
	}

	#load(url: URL): LoadedUrl {
		const client = new ResourceCacheClient(this.#document.getPublicationResources().getResourceCacheHost());
		const loaded: LoadedUrl = {
			client,
			url: "",
			uses: 0,
			promise: client.fetchBrowserNativeUrl(url, [this.#category], false).then(
				({ data }) => {
					loaded.url = data;
					return data;
				},
				(error: unknown) => {
					// The next caller tries again.
					if (this.#loaded === loaded) {
						this.#loaded = null;
					}
					client.destroy();
					throw error;
				},
			),
		};
		return loaded;
	}
}

/** Null for elements that are no media or name no source. */
export function createMediaResourceForElement(
	element: Element,
	document: IProcessedDocument,
): MediaResource | null {
	return createMediaResource(localNameOf(element), (name) => getAttribute(element, name), document);
}

/** For an element that is known by its name and attributes alone. */
export function createMediaResource(
	localName: string,
	readAttribute: AttributeReader,
	document: IProcessedDocument,
): MediaResource | null {
	const category = categories.get(localName);
	if (!category) {
		return null;
	}
	try {
		const sources = readMediaSources(readAttribute);
		const source = sources ? sources[0] : readImageSource(readAttribute);
		return source ? new MediaResource(category, source, document) : null;
	} catch (error) {
		Logger.logError(error);
		return null;
	}
}

function toUrlError(error: unknown): unknown {
	if (LumestraError.isLumestraError(error)) {
		return error;
	}
	return new EpubFormatAdapterError(
		EpubFormatAdapterErrorType.INVALID_URL_IN_PUBLICATION_RESOURCE,
		error instanceof Error ? error.message : String(error),
	);
}
