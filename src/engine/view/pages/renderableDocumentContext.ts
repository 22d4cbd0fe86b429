/*
 * Builds the object through which the pages of one reader document reach the view, its renderer
 * and its properties. The container size is measured once, when the context is created, and the
 * page size and scale calculations share it. Cancelling is kept in two forms, a flag to poll and a
 * promise to wait for, and both change in the same call.
 */
import { ContentDocumentFlowMode, PageSpreadSlot } from "../../../core/publication/enumerations.ts";
import type { IReaderDocument } from "../../contracts/publication.ts";
import type { EngineEventDispatcher } from "../../events/EngineEventDispatcher.ts";
import type { ReaderView } from "../ReaderView.ts";
import type { ReaderViewPropertyStore } from "../ReaderViewPropertyStore.ts";
import type { IReaderViewOptions } from "../readerViewOptions.ts";
import type { Dimensions, IRenderableDocumentContext } from "../renderableTypes.ts";
import type { IRenderer, RendererRuntime } from "../rendererTypes.ts";
import type { PageStream } from "./PageStream.ts";

/**
 * The document is a separate argument, so the same parts can serve several documents.
 */
export interface RenderableDocumentContextParts {
	engineEventDispatcher: EngineEventDispatcher;
	pageStream: PageStream;
	propertyStore: ReaderViewPropertyStore;
	readerView: ReaderView;
	readerViewOptions: IReaderViewOptions;
	renderer: IRenderer;
	renderingSessionId: number;
	runtime: RendererRuntime;
}

/** What one reader document may know of the view, for as long as its pages are worked on. */
export function createRenderableDocumentContext(
	parts: RenderableDocumentContextParts,
	readerDocument: IReaderDocument,
): IRenderableDocumentContext {
	const { propertyStore, renderer, runtime } = parts;
	const centered = readerDocument.getSourceContentDocument().getPageSpreadSlot() === PageSpreadSlot.CENTER;
	const container = runtime.getPageContainerDimensions(centered);
	// A fraction of a pixel must not show as a line between page and container edge.
	const extra = renderer.getSupportedFlowModes().includes(ContentDocumentFlowMode.PAGINATED) ? 1 : 0;
	let canceled = false;
	// A placeholder until the promise below hands out its resolve function. That happens
	// synchronously, so the real one is in place before the context is returned.
	let endWaiting = (): void => {};
	const whenCanceled = new Promise<void>((resolve) => {
		endWaiting = resolve;
	});

	// The smaller ratio lets the whole page fit without distortion: 1000 by 1600 in a container of
	// 600 by 800 gives min(0.6, 0.5) = 0.5.
	const getScaleFactor = ({ width, height }: Dimensions): number =>
		Math.min(container.width / width, container.height / height);

	return {
		addReaderViewPropertyChangedListener: (name, listener) => propertyStore.addListener(name, listener),
		cancel() {
			// The flag is set before the promise resolves, so whoever wakes up already sees the
			// cancelled state. The promise is resolved and not rejected, and a second call changes
			// nothing.
			canceled = true;
			endWaiting();
		},
		getConstrainedPageDimensions(dimensions) {
			// Without dimensions the page takes the container's size at scale 1. With the page
			// above and a renderer that supports paginated flow, the result is 501 by 801.
			const scale = dimensions ? getScaleFactor(dimensions) : 1;
			const { width, height } = dimensions ?? container;
			return { width: Math.round(width * scale) + extra, height: Math.round(height * scale) + extra };
		},
		getConstrainedPageScaleFactor: getScaleFactor,
		getEngineEventDispatcher: () => parts.engineEventDispatcher,
		getPageStream: () => parts.pageStream,
		getReaderView: () => parts.readerView,
		getReaderViewOptions: () => parts.readerViewOptions,
		getReaderViewProperty: (name) => propertyStore.get(name),
		getRenderer: () => renderer,
		getRendererRuntime: () => runtime,
		getRenderingSessionId: () => parts.renderingSessionId,
		isCanceled: () => canceled,
		onSelectionChanged: (event, source) => propertyStore.reportSelection(event, source),
		removeReaderViewPropertyChangedListener: (name, listener) => propertyStore.removeListener(name, listener),
		whenCanceled,
	};
}
