/*
 * Handles XHTML documents of the spine in both layouts. Reflowable ones can be cut by a page
 * iterator and are built without a viewport; others are shown as one page, with the size read from
 * their DOM. Either way createRenderableDocument ends in the base class's createPage, which takes
 * over the processed document.
 */
import { ContentDocumentLayout } from "../../../core/publication/enumerations.ts";
import type { ViewportDimensions } from "../../../engine/contracts/publication.ts";
import type { IRenderableDocumentContext } from "../../../engine/view/renderableTypes.ts";
import { buildXhtmlProcessedDocument } from "../../documents/preparation/buildXhtmlProcessedDocument.ts";
import type { EpubRenderableDocument } from "../../documents/view/EpubRenderableDocument.ts";
import { createPageIterator } from "../pages/createPageIterator.ts";
import type { ReflowedPageIterator } from "../pages/ReflowedPageIterator.ts";
import { EpubReaderDocument } from "./EpubReaderDocument.ts";
import { readXhtmlViewport } from "./viewportDimensions.ts";

/** A chapter that flows into pages, or a page with a layout of its own. */
export class EpubXhtmlReaderDocument extends EpubReaderDocument {
	isReflowable(): boolean {
		return this.getSourceContentDocument().getLayout() === ContentDocumentLayout.REFLOWABLE;
	}

	async createRenderableDocument(context: IRenderableDocumentContext): Promise<EpubRenderableDocument> {
		// Null stands for flowing text or for a fixed page that declares no size; neither is an
		// error here.
		const viewport = this.isReflowable() ? null : await this.fetchViewportDimensions();
		const { readerPublication, resources } = this.tools;
		return this.createPage(
			await buildXhtmlProcessedDocument(
				this,
				readerPublication.getOptions(),
				context,
				resources,
				viewport,
				false,
			),
		);
	}

	override createRenderableDocumentPageIterator(
		context: IRenderableDocumentContext,
	): Promise<ReflowedPageIterator> {
		return this.isReflowable()
			? createPageIterator(this, context, this.tools)
			: super.createRenderableDocumentPageIterator(context);
	}

	protected async readViewportDimensions(): Promise<ViewportDimensions | null> {
		// A viewport meta of "width=600, height=800" gives 600 by 800, while "width=device-width"
		// has no digits to read and gives null.
		return readXhtmlViewport(await this.fetchDomDocument());
	}
}
