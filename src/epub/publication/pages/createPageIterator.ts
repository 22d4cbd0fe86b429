/*
 * Prepares a chapter, renders it in a hidden element and hands the finished layout to a page
 * iterator. The document is processed, a view is made for it, and the view is rendered until it
 * reports completion or the context is cancelled. On failure whatever exists by then is taken
 * down: the processed document while there is no renderable yet, later the renderable and its
 * host. On success the iterator takes over both and removes them itself.
 */
import { LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import { RenderableState } from "../../../core/readingsystem/viewEnumerations.ts";
import type {
	IRenderableDocumentContext,
	IRenderableDocumentPage,
} from "../../../engine/view/renderableTypes.ts";
import type { IEpubReaderDocument, IEpubReaderPublicationOptions } from "../../contracts.ts";
import { EpubFormatAdapterError } from "../../documents/EpubFormatAdapterError.ts";
import { buildXhtmlProcessedDocument } from "../../documents/preparation/buildXhtmlProcessedDocument.ts";
import type { IProcessedDocument } from "../../documents/preparation/IProcessedDocument.ts";
import { EpubRenderableDocument } from "../../documents/view/EpubRenderableDocument.ts";
import type { ReaderDocumentTools } from "../documents/EpubReaderDocument.ts";
import { prepareReflowedDocumentView } from "./prepareReflowedDocumentView.ts";
import type { ReflowedDocumentView } from "./ReflowedDocumentView.ts";
import { ReflowedPageIterator } from "./ReflowedPageIterator.ts";

/** Lays a chapter out, ready to be cut into pages. */
export async function createPageIterator(
	readerDocument: IEpubReaderDocument,
	context: IRenderableDocumentContext,
	tools: ReaderDocumentTools,
): Promise<ReflowedPageIterator> {
	const options = tools.readerPublication.getOptions();
	const processedDocument = await buildXhtmlProcessedDocument(
		readerDocument,
		options,
		context,
		tools.resources,
		null,
		true,
	);
	const view = await prepareView(processedDocument, tools, options);
	const renderable = new EpubRenderableDocument(view, tools.locatorContext);
	const host = createHiddenHost(context);
	try {
		renderable.renderTo(host);
		// Once cancelled, the frame must not go on loading: its book may be closed, and its pictures gone.
		await Promise.race([waitForRendering(renderable), context.whenCanceled]);
		// The wait may also have ended through cancelling, with the frame unfinished or gone, so
		// both are checked before anything is measured.
		const iframe = renderable.getIframeElement();
		if (!iframe || context.isCanceled()) {
			throw new EpubFormatAdapterError(LumestraErrorType.ABORTED);
		}
		// Built inside the try block because the constructor throws if the frame has no content
		// root, and the host must then be removed too.
		return new ReflowedPageIterator(
			{
				processedDocument,
				renderable,
				iframe,
				host,
				deferredContent: view.getDeferredContent(),
				countingSelector: view.getCountingSelector(),
				siblingSelectors: view.getSiblingSelectors(),
			},
			tools.reflowEngineProvider.getReflowEngine(),
			tools.locatorContext,
			options,
			tools.readerPublication.getReaderPublicationStorage(),
		);
	} catch (error) {
		// The host was added to the reader's own page, so it would stay there after a failure if
		// it weren't removed here.
		renderable.destroy();
		host.remove();
		throw error;
	}
}

async function prepareView(
	processedDocument: IProcessedDocument,
	{ locatorContext }: ReaderDocumentTools,
	options: IEpubReaderPublicationOptions,
): Promise<ReflowedDocumentView> {
	try {
		return await prepareReflowedDocumentView(processedDocument, locatorContext, options);
	} catch (error) {
		// No renderable has taken over the document yet, so it has to be destroyed here before the
		// error is passed on.
		processedDocument.destroy();
		throw error;
	}
}

/** Far outside the window, but in the page: elsewhere nothing is laid out. */
function createHiddenHost(context: IRenderableDocumentContext): HTMLElement {
	// The host goes into the document that shows the reader, which may belong to another window.
	// The global document serves if the view has no element.
	const hostDocument = context.getReaderView().getElement()?.ownerDocument ?? document;
	const host = hostDocument.createElement("div");
	host.setAttribute("aria-hidden", "true");
	// Hidden by visibility and opacity, the frame still has boxes that can be measured. With
	// display none it would have none.
	Object.assign(host.style, {
		display: "block",
		opacity: "0",
		visibility: "hidden",
		position: "absolute",
		left: "-100000px",
		top: "0px",
	});
	hostDocument.body.append(host);
	return host;
}

/**
 * Settles once: it resolves when rendering is completed and rejects with ABORTED when the page is
 * destroyed first.
 */
function waitForRendering(renderable: EpubRenderableDocument): Promise<void> {
	return new Promise((resolve, reject) => {
		const check = (page: IRenderableDocumentPage): void => {
			const isDestroyed = page.getState() === RenderableState.DESTROYED;
			if (!isDestroyed && !page.isRenderingCompleted()) {
				return;
			}
			// Removed before the promise is settled, so that later state changes don't run the
			// check again.
			page.removeStateChangeListener(check);
			if (isDestroyed) {
				reject(new EpubFormatAdapterError(LumestraErrorType.ABORTED));
			} else {
				resolve();
			}
		};
		renderable.addStateChangeListener(check);
		// Checked once by hand, because the page may have reached its final state before the
		// listener was added. No further change might come then, and the promise would stay open.
		check(renderable);
	});
}
