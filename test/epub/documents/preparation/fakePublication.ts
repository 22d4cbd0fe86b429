/*
 * Builds a publication in memory from a map of file names to texts, for tests that prepare
 * documents without opening a book. One provider serves the files to the document cache, the
 * resource cache and the real stylesheet worker. Paths are resolved against a common base URL, so
 * a relative and an absolute name lead to the same file. The caller can set canceled on the
 * context, watch holds to see whether documents are given back, and has to call destroy at the end
 * to let go of the worker.
 */
import { ResourceCacheHost } from "../../../../src/core/cache/ResourceCacheHost.ts";
import type { IResourceProvider } from "../../../../src/core/io/resource.ts";
import { Uint8ArrayResourceResponse } from "../../../../src/core/io/resourceResponses.ts";
import { mergeOptions, type OptionsPatch } from "../../../../src/core/options/mergeOptions.ts";
import { URL } from "../../../../src/core/url/URL.ts";
import { DomParser } from "../../../../src/core/xml/DomParser.ts";
import { XhtmlParser } from "../../../../src/core/xml/XhtmlParser.ts";
import { completeReaderViewOptions } from "../../../../src/engine/view/readerViewOptions.ts";
import type { IRenderableDocumentContext } from "../../../../src/engine/view/renderableTypes.ts";
import type {
	IEpubReaderDocument,
	IEpubReaderPublicationOptions,
	IPublicationResources,
} from "../../../../src/epub/contracts.ts";
import {
	acquireCssWorker,
	allocateCssWorkerChannel,
	releaseCssWorker,
	retainCssWorker,
} from "../../../../src/epub/documents/stylesheets/cssWorker.ts";
import { WorkerResourceRequestHandler } from "../../../../src/epub/documents/stylesheets/resourceRequestHandlers.ts";

const baseUrl = new URL("https://book.test/text/");
const typesByExtension: Record<string, string> = {
	xhtml: "application/xhtml+xml",
	html: "text/html",
	svg: "image/svg+xml",
	css: "text/css",
	js: "text/javascript",
	png: "image/png",
};

/**
 * A complete set, since createFakePublication lays the patch of a test over it. Scripts are
 * allowed, but remote resources are denied with and without them.
 */
export const defaultOptions: IEpubReaderPublicationOptions = {
	additionalLocatorUrls: [],
	preventDragAndDropActions: false,
	allowDocumentScripting: true,
	clipboardOptions: { allowCopy: true, textToAppendOnCopy: null, textToPrependOnCopy: null },
	customPublicationCss: { injectionPointEnd: [], injectionPointStart: [] },
	defaultLocatorUrl: "com.lumestra.epub.signature:test",
	elementWhitelistOptions: { attributeNames: [], tagNames: [] },
	enableMediaStreaming: false,
	fixedLayoutStyleOptions: { allowFontSetCustomization: false, allowPaletteCustomization: false },
	includeContentLocationInPointerMoveEvents: false,
	mediaOverlayOptions: {
		activeElementAncestorClass: null,
		fallbackActiveElementClass: "-epub-media-overlay-active",
		fallbackPlaybackActiveClass: "-epub-media-overlay-playing",
	},
	pageCountEstimationAlgorithm: { type: "FILE_SIZE" },
	preventDefaultContextMenuOnMediaElements: false,
	preventDefaultContextMenu: false,
	reflowOptions: { plugins: {}, removeTopMarginsOnFragmentedElements: false },
	remoteResourcesScriptedDocumentsOptions: { policyType: "DENY_ALL", whitelistDirectives: [] },
	remoteResourcesNonScriptedDocumentsOptions: { policyType: "DENY_ALL", whitelistDirectives: [] },
	textSplitOptions: { enableTextSplit: false, maxTextNodeLength: 5000 },
};

export interface FakePublication {
	options: IEpubReaderPublicationOptions;
	resources: IPublicationResources;
	/**
	 * A test may change canceled at any time, because isCanceled reads it anew on each call.
	 */
	context: IRenderableDocumentContext & { canceled: boolean };
	/**
	 * Goes up with each document fetched from the cache and down with each one released. 0 means
	 * that everything was given back.
	 */
	holds: number;
	getReaderDocument(path: string): IEpubReaderDocument;
	destroy(): void;
}

/** A publication of a few files, with the real stylesheet worker. Paths are relative to its "text" folder. */
export function createFakePublication(
	files: Record<string, string>,
	options: OptionsPatch<IEpubReaderPublicationOptions> = {},
): FakePublication {
	const provider = createProvider(files);
	const cacheHost = new ResourceCacheHost(provider);
	// Pairs with releaseCssWorker in destroy, which therefore has to run once for each
	// publication.
	retainCssWorker();
	// The handler is added before the promise gives out the channel id. Whoever awaits the id can
	// thus be sure that requests of the worker for files are answered.
	const workerChannelId = acquireCssWorker().then((worker) => {
		const { router, channelId } = allocateCssWorkerChannel(worker);
		router.addHandler(channelId, new WorkerResourceRequestHandler(provider));
		return channelId;
	});
	// The keys are absolute URLs, so lookups by path and by URL can share the map.
	const contentDocuments = new Map(
		Object.keys(files).map((path) => {
			const url = new URL(path, baseUrl);
			const mediaType = typeOf(path);
			return [
				url.href,
				{ getContentUrl: () => url, getMediaType: () => mediaType, getLayout: () => "REFLOWABLE" },
			];
		}),
	);
	const fetchText = async (document: { getContentUrl(): URL }) =>
		(await provider.fetch(document.getContentUrl())).asText();
	const publication = {
		options: mergeOptions<IEpubReaderPublicationOptions>(options, defaultOptions),
		holds: 0,
		context: {
			canceled: false,
			isCanceled: () => publication.context.canceled,
			getConstrainedPageDimensions: () => ({ width: 400, height: 600 }),
			getReaderViewOptions: () => completeReaderViewOptions({}),
			getRendererRuntime: () => ({ isNativePanXAllowed: () => false, isNativePanYAllowed: () => true }),
		},
		resources: {
			getContentDocumentCache: () => ({
				async fetchXhtmlDocument(document: { getContentUrl(): URL; getMediaType(): string }) {
					// Text is fetched before the count goes up, so a file that isn't found rejects
					// and leaves holds as it was.
					const text = await fetchText(document);
					publication.holds++;
					return new XhtmlParser(
						text,
						document.getContentUrl().pathname,
						document.getMediaType() === "text/html",
					);
				},
				async fetchXmlDocument(document: { getContentUrl(): URL }) {
					const text = await fetchText(document);
					publication.holds++;
					return new DomParser().parseXmlString(text, document.getContentUrl().pathname);
				},
				releaseXhtmlDocument: () => publication.holds--,
				releaseXmlDocument: () => publication.holds--,
			}),
			getResourceProvider: () => provider,
			getResourceCacheHost: () => cacheHost,
			getWorkerChannelId: () => workerChannelId,
		},
		// A path without a file still gives a reader document, but its source document is
		// undefined.
		getReaderDocument: (path: string) =>
			createReaderDocument(contentDocuments.get(new URL(path, baseUrl).href)),
		destroy() {
			cacheHost.destroy();
			releaseCssWorker();
		},
	};
	// Declared after the object that uses it, which works because the function is not called
	// before createFakePublication has returned.
	const createReaderDocument = (contentDocument: unknown) => ({
		getAvailableSyncMediaFormats: () => [],
		getSourceContentDocument: () => contentDocument,
		isReflowable: () => true,
		fetchViewportDimensions: async () => ({ width: 300, height: 200 }),
		// Here getReaderDocument takes a content document, unlike the one of FakePublication,
		// which takes a path.
		getReaderPublication: () => ({
			getReaderDocument: createReaderDocument,
			getSourcePublication: () => ({
				getContentDocumentByUrl: (url: URL) => contentDocuments.get(url.href) ?? null,
				getMetadata: () => ({ getLanguages: () => [{ content: { value: "nb" } }] }),
			}),
		}),
	});
	// The objects have just the members written above, so the cast has to go through unknown.
	return publication as unknown as FakePublication;
}

function createProvider(files: Record<string, string>): IResourceProvider {
	// Both sides are made absolute before they are compared. A URL without a file throws, which
	// the async callers below turn into a rejection.
	const find = (url: URL | string) => {
		const { href } = new URL(url, baseUrl);
		const path = Object.keys(files).find((name) => new URL(name, baseUrl).href === href);
		if (path === undefined) {
			throw new Error(`Not found: ${href}`);
		}
		return {
			text: files[path] ?? "",
			metadata: { url: href, mediaType: typeOf(path), size: files[path]?.length },
		};
	};
	return {
		// The host alone decides. A URL of the book that has no file is accepted here and fails in
		// fetch.
		acceptsUrl: (url) => new URL(url, baseUrl).host === baseUrl.host,
		async fetch(url) {
			const { text, metadata } = find(url);
			return new Uint8ArrayResourceResponse(metadata, [new TextEncoder().encode(text)]);
		},
		fetchMetadata: async (url) => find(url).metadata,
		getBaseUrl: () => baseUrl,
		getResourceManifest: () => null,
		isUrlSupportedByBrowser: () => false,
	};
}

function typeOf(path: string): string {
	// For "b.min.css" the part after the last dot is "css". Without a dot lastIndexOf gives -1, so
	// the whole path is looked up, and an unknown ending gives an empty type.
	return typesByExtension[path.slice(path.lastIndexOf(".") + 1)] ?? "";
}
