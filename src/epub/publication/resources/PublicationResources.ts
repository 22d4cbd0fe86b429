/*
 * Wraps the publication's resource provider in checks for pictures, drawings and fonts, and builds
 * on it what the documents share: the parse cache, the resource cache host and a channel to the
 * stylesheet worker. The channel opens in the background from the constructor on, and whoever
 * needs its id waits for it. Destroying closes the caches at once and the channel as soon as it is
 * open.
 */
import type { EpubPublication } from "../../../containers/epub/EpubPublication.ts";
import { ResourceCacheHost } from "../../../core/cache/ResourceCacheHost.ts";
import type { IResourceProvider } from "../../../core/io/resource.ts";
import type { IPublicationResources } from "../../contracts.ts";
import { DrawingCheckingResourceProvider } from "../../documents/resources/DrawingCheckingResourceProvider.ts";
import { FontCheckingResourceProvider } from "../../documents/resources/FontCheckingResourceProvider.ts";
import { PictureCheckingResourceProvider } from "../../documents/resources/PictureCheckingResourceProvider.ts";
import {
	acquireCssWorker,
	allocateCssWorkerChannel,
	type ICssWorkerChannelRef,
} from "../../documents/stylesheets/cssWorker.ts";
import { WorkerResourceRequestHandler } from "../../documents/stylesheets/resourceRequestHandlers.ts";
import { ContentDocumentCache } from "./ContentDocumentCache.ts";

/** What the documents of one publication share. The stylesheet worker must be retained while it is made. */
export class PublicationResources implements IPublicationResources {
	readonly #resourceProvider: IResourceProvider;
	readonly #contentDocumentCache: ContentDocumentCache;
	readonly #resourceCacheHost: ResourceCacheHost;
	readonly #workerChannel: Promise<ICssWorkerChannelRef>;

	constructor(publication: EpubPublication) {
		const pictures = new PictureCheckingResourceProvider(publication.getEpubResourceProvider());
		const provider = new DrawingCheckingResourceProvider(pictures);
		this.#resourceProvider = new FontCheckingResourceProvider(provider);
		this.#contentDocumentCache = new ContentDocumentCache(this.#resourceProvider);
		// Gets the provider beneath the font check, unlike the document cache and the worker.
		this.#resourceCacheHost = new ResourceCacheHost(provider);
		this.#workerChannel = openWorkerChannel(this.#resourceProvider);
		// Perhaps no document ever asks for it, and whoever started the worker reports its failure.
		this.#workerChannel.catch(() => {});
	}

	getContentDocumentCache(): ContentDocumentCache {
		return this.#contentDocumentCache;
	}

	getResourceProvider(): IResourceProvider {
		return this.#resourceProvider;
	}

	getResourceCacheHost(): ResourceCacheHost {
		return this.#resourceCacheHost;
	}

	async getWorkerChannelId(): Promise<number> {
		// Still rejects if the channel couldn't be opened: the empty handler in the constructor
		// only prevents an unhandled rejection.
		return (await this.#workerChannel).channelId;
	}

	destroy(): void {
		this.#contentDocumentCache.destroy();
		this.#resourceCacheHost.destroy();
		// The promise resolves after the handler was added, so even a channel that is still
		// opening gets its handler removed. One that failed has none to remove.
		this.#workerChannel.then(
			({ router, channelId }) => router.removeHandler(channelId),
			() => {},
		);
	}
}

async function openWorkerChannel(provider: IResourceProvider): Promise<ICssWorkerChannelRef> {
	const channel = allocateCssWorkerChannel(await acquireCssWorker());
	// Added before the channel is handed out, so whoever learns the id can count on requests being
	// answered.
	channel.router.addHandler(channel.channelId, new WorkerResourceRequestHandler(provider));
	return channel;
}
