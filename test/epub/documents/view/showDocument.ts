/*
 * Shows one chapter through the real `SameOriginDocumentView` and `EpubRenderableDocument`, while
 * the engine, reader view, publication and prepared document around them are plain objects that
 * answer a few calls. `createShownDocument` builds these from a body text and a few switches, and
 * `show` renders the page into a target element and waits for it. Property changes pass through
 * one real store, which the page listens to and tests can set, and events sent through the model
 * end up in the `events` list. Callers finish with `close`, which destroys the page and removes
 * its target.
 */
import { ResourceCacheClient } from "../../../../src/core/cache/ResourceCacheClient.ts";
import { ResourceCacheHost } from "../../../../src/core/cache/ResourceCacheHost.ts";
import type { IResourceProvider } from "../../../../src/core/io/resource.ts";
import { LocatorFactory } from "../../../../src/core/locators/LocatorFactory.ts";
import { SelectorFactory } from "../../../../src/core/locators/SelectorFactory.ts";
import { URL } from "../../../../src/core/url/URL.ts";
import type { EngineEvent } from "../../../../src/engine/events/EngineEvent.ts";
import { EngineEventDispatcher } from "../../../../src/engine/events/EngineEventDispatcher.ts";
import { ReaderViewPropertyStore } from "../../../../src/engine/view/ReaderViewPropertyStore.ts";
import type { IReaderViewModel } from "../../../../src/engine/view/readerViewModelTypes.ts";
import { completeReaderViewOptions } from "../../../../src/engine/view/readerViewOptions.ts";
import type {
	Dimensions,
	IRenderableDocumentContext,
	ReaderViewPropertyListener as PropertyListener,
	ReaderViewPropertyName as PropertyName,
} from "../../../../src/engine/view/renderableTypes.ts";
import type {
	DomPosition,
	IEpubContentLocation,
	IEpubLocatorContext,
	IEpubReaderPublicationOptions,
} from "../../../../src/epub/contracts.ts";
import type { IProcessedDocument } from "../../../../src/epub/documents/preparation/IProcessedDocument.ts";
import { EpubRenderableDocument } from "../../../../src/epub/documents/view/EpubRenderableDocument.ts";
import { SameOriginDocumentView } from "../../../../src/epub/documents/view/SameOriginDocumentView.ts";

/**
 * `viewport` or `isSizeMissing` makes the page fixed, and then `isWhole` has no effect.
 */
export interface ShownDocumentParts {
	body: string;
	/** Of a fixed page; else the document flows. */
	viewport?: Dimensions;
	/** Whether it is a fixed page without a size. */
	isSizeMissing?: boolean;
	/** False for a page cut from a document. */
	isWhole?: boolean;
	/** By a renderer that scrolls. */
	isScrolled?: boolean;
	/**
	 * Laid over the defaults one level deep: a given `clipboardOptions` replaces the whole object.
	 */
	options?: Partial<IEpubReaderPublicationOptions>;
	mediaType?: "application/xhtml+xml" | "text/html";
}

export const chapterUrl = "https://book.test/text/one.xhtml";
/**
 * The one address that leads to another document of the publication, for tests of links between
 * chapters.
 */
const otherUrl = "https://book.test/text/two.xhtml";

const publicationOptions = {
	clipboardOptions: { allowCopy: true, textToAppendOnCopy: null, textToPrependOnCopy: null },
	includeContentLocationInPointerMoveEvents: false,
	mediaOverlayOptions: {},
	preventDefaultContextMenu: false,
	preventDefaultContextMenuOnMediaElements: false,
	preventDragAndDropActions: false,
};

/** A location that shows its positions, such as "3/0:5 to 4:0". */
function createLocation(start: DomPosition, end: DomPosition | null): IEpubContentLocation {
	// The path `[3, 0]` with offset 5 becomes "3/0:5".
	const write = ({ path, offset }: DomPosition) => `${path.join("/")}:${offset}`;
	const text = end ? `${write(start)} to ${write(end)}` : write(start);
	return {
		getPositions: () => ({ start, end: end ?? undefined, sideBiasBefore: false }),
		toString: () => text,
	} as unknown as IEpubContentLocation;
}

/** A document of one chapter, ready to be rendered in pages of 400 by 600 px. `events` holds what it told. */
export function createShownDocument(parts: ShownDocumentParts) {
	// A fixed page without a size still counts as fixed, though `getViewportDimensions` then
	// answers null.
	const isFixed = parts.isSizeMissing || parts.viewport !== undefined;
	const mediaType = parts.mediaType ?? "application/xhtml+xml";
	const style =
		"html, body, p { margin: 0; padding: 0 } body { font: 16px/20px monospace } a, p { display: block }";
	// The same text is parsed into the source document and returned by `serializeDocument`, so
	// that both describe the same chapter.
	const markup = `<html xmlns="http://www.w3.org/1999/xhtml"><head><title>T</title><style>${style}</style></head><body>${parts.body}</body></html>`;
	// As XHTML, a body that is not well-formed does not throw but yields a document that describes
	// the error.
	const source = new DOMParser().parseFromString(markup, mediaType);
	const events: EngineEvent[] = [];
	// `void` drops the new length that `push` returns.
	const emit = (event: EngineEvent) => void events.push(event);
	const viewOptions = completeReaderViewOptions({});
	const engine = {
		getEventBus: () => ({ emit }),
		getOptions: () => ({ platformWorkaroundOptions: { useTouchEventsOnIos: false } }),
		getReaderViews: () => [],
	};
	const readerView = {
		getActiveGestureType: () => null,
		getElement: () => null,
		getName: () => "view",
		getReaderDocuments: () => [],
		getReadingSystemEngine: () => engine,
		isNavigating: () => false,
	};
	const model = {
		addEngineEventListener: () => {},
		emit,
		getReaderView: () => readerView,
	} as unknown as IReaderViewModel;
	// The context reads, listens and reports selections through this one store, so a property that
	// a test sets here reaches the page as in a real view.
	const properties = new ReaderViewPropertyStore(model, null);
	const dispatcher = new EngineEventDispatcher(model);
	// Shared by `cancel` and `isCanceled`; nothing sets it back, so a canceled context stays
	// canceled.
	let canceled = false;
	const context = {
		addReaderViewPropertyChangedListener: (name: PropertyName, listener: PropertyListener) =>
			properties.addListener(name, listener),
		cancel: () => {
			canceled = true;
		},
		getConstrainedPageDimensions: (dimensions?: Dimensions) => {
			// Fits the page into 400 by 600 and keeps its proportions: 800 by 600 gives min(0.5,
			// 1) = 0.5 and so 400 by 300. Smaller pages grow: 200 by 300 is doubled. Without
			// dimensions the full 400 by 600 is returned.
			const scale = dimensions ? Math.min(400 / dimensions.width, 600 / dimensions.height) : 1;
			const { width, height } = dimensions ?? { width: 400, height: 600 };
			return { width: width * scale, height: height * scale };
		},
		// Has to use the same ratio as the dimensions above, or the content would not fill its
		// box.
		getConstrainedPageScaleFactor: ({ width, height }: Dimensions) => Math.min(400 / width, 600 / height),
		getEngineEventDispatcher: () => dispatcher,
		getReaderView: () => readerView,
		getReaderViewOptions: () => viewOptions,
		getReaderViewProperty: (name: PropertyName) => properties.get(name),
		getRenderer: () => ({ getSupportedFlowModes: () => [parts.isScrolled ? "SCROLLED_DOC" : "PAGINATED"] }),
		getRendererRuntime: () => ({
			isNativePanXAllowed: () => false,
			isNativePanYAllowed: () => parts.isScrolled === true,
		}),
		isCanceled: () => canceled,
		onSelectionChanged: (...report: Parameters<typeof properties.reportSelection>) =>
			properties.reportSelection(...report),
		removeReaderViewPropertyChangedListener: (name: PropertyName, listener: PropertyListener) =>
			properties.removeListener(name, listener),
	} as unknown as IRenderableDocumentContext;

	const publication = {
		getOptions: () => publicationOptions,
		getReaderDocument: (document: object) => document,
		getReadingSystemEngine: () => engine,
		getSourcePublication: () => ({
			// Compares the beginning, so that links with a fragment find the second document too.
			// Other addresses yield null, as for a target outside the book.
			getContentDocumentByUrl: (url: URL) =>
				url.href.startsWith(otherUrl) ? { getIndexInSpine: () => 1 } : null,
			getMetadata: () => ({
				getMediaOverlayMetadata: () => ({
					getActiveClassName: () => null,
					getPlaybackActiveClassName: () => null,
				}),
			}),
		}),
	};
	// Stands first in the spine, before the document at `otherUrl`, whose index is 1.
	const readerDocument = {
		getContentLocation: () => createLocation({ path: [], offset: 0 }, null),
		getIndexInSpine: () => 0,
		getReaderPublication: () => publication,
		getSourceContentDocument: () => ({ getContentUrl: () => new URL(chapterUrl) }),
		isReflowable: () => !isFixed,
	};
	const cacheHost = new ResourceCacheHost({ getBaseUrl: () => null } as unknown as IResourceProvider);
	const processedDocument = {
		destroy: () => {},
		getContentUrl: () => new URL(chapterUrl),
		getContext: () => context,
		getNegativeMarginSelectors: () => [],
		getBackgroundColor: () => null,
		getDomMutationRecords: () => [],
		getMediaSourceFactory: () => null,
		getMediaType: () => mediaType,
		getReaderDocument: () => readerDocument,
		// Each call makes a new client, but they share one host.
		getResourceCacheClient: () => new ResourceCacheClient(cacheHost),
		getSourceDocument: () => source,
		getTransitionStylesheet: () => null,
		getViewportDimensions: () => parts.viewport ?? null,
		serializeDocument: () => markup,
	} as unknown as IProcessedDocument;

	const locatorFactory = new LocatorFactory(new SelectorFactory([]));
	const locatorContext = {
		createContentLocation: createLocation,
		createContentLocationFromPreparedDom: createLocation,
		createLocatorForUrl: (url) => locatorFactory.parse(url).locator,
		getPositionsInReaderDocument: (location) => location.getPositions(),
		// Locations here are plain objects without a class, so they are recognised by their
		// `getPositions` method.
		isEpubContentLocation: (location): location is IEpubContentLocation =>
			typeof (location as Partial<IEpubContentLocation>).getPositions === "function",
	} as Partial<IEpubLocatorContext> as IEpubLocatorContext;

	const options = { ...publicationOptions, ...parts.options } as IEpubReaderPublicationOptions;
	// A fixed page is never passed on as whole, whatever the parts say.
	const isWhole = !isFixed && (parts.isWhole ?? true);
	const view = new SameOriginDocumentView(processedDocument, locatorContext, options, [], isWhole);
	const page = new EpubRenderableDocument(view, locatorContext);
	const target = document.createElement("div");
	// As wide as the page that the context promises. The element must be in the document, since a
	// frame loads only when attached.
	target.style.cssText = "position: relative; width: 400px";
	document.body.append(target);

	return {
		context,
		createLocation,
		events,
		page,
		properties,
		target,
		view,
		close() {
			// The page goes first, while its element is still in the document.
			page.destroy();
			target.remove();
		},
		/** Renders and shows the page, and gives its loaded document. */
		async show(): Promise<Document> {
			// The page is rendered into the target and made visible before the wait, which would
			// not end if nothing started the rendering.
			page.renderTo(target);
			page.setVisible(true);
			await untilRendered(page);
			return page.getIframeElement()?.contentDocument as Document;
		},
	};
}

export type ShownDocument = ReturnType<typeof createShownDocument>;

export function untilRendered(page: EpubRenderableDocument): Promise<void> {
	return new Promise((resolve) => {
		// Removes itself once rendering is complete, so later changes of state do not call it
		// again.
		const check = () => {
			if (page.isRenderingCompleted()) {
				page.removeStateChangeListener(check);
				resolve();
			}
		};
		page.addStateChangeListener(check);
		// Rendering may be complete already, in which case no further change might come to resolve
		// the promise.
		check();
	});
}
