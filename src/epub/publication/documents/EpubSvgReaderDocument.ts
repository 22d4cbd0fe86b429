/*
 * Presents an SVG file of the spine as one fixed page. The dimensions come first, through the base
 * class that keeps them; then a processed document of that size is built and handed to createPage.
 * The other overrides change defaults of the base: the nesting of blocks follows the caller's
 * options, the start location has its bias before the position, and the scripted view is always
 * chosen.
 */
import type { ContentBlockDataOptions } from "../../../engine/contracts/content.ts";
import type { ViewportDimensions } from "../../../engine/contracts/publication.ts";
import type { IRenderableDocumentContext } from "../../../engine/view/renderableTypes.ts";
import {
	EpubFormatAdapterError,
	EpubFormatAdapterErrorType,
} from "../../documents/EpubFormatAdapterError.ts";
import { buildSvgProcessedDocument } from "../../documents/preparation/buildSvgProcessedDocument.ts";
import type { EpubRenderableDocument } from "../../documents/view/EpubRenderableDocument.ts";
import type { EpubContentLocation } from "../locations/EpubContentLocation.ts";
import { EpubReaderDocument } from "./EpubReaderDocument.ts";
import { readSvgViewport } from "./viewportDimensions.ts";

/** A picture that is a page by itself. */
export class EpubSvgReaderDocument extends EpubReaderDocument {
	isReflowable(): boolean {
		return false;
	}

	async createRenderableDocument(context: IRenderableDocumentContext): Promise<EpubRenderableDocument> {
		const viewport = await this.fetchViewportDimensions();
		// An XHTML page may be built with a null viewport, but a picture without a usable size
		// stops here.
		if (!viewport) {
			throw new EpubFormatAdapterError(
				EpubFormatAdapterErrorType.CONTENT_DOCUMENT_PARSING_FAILED,
				"SVG is missing dimensions",
			);
		}
		const { readerPublication, resources } = this.tools;
		return this.createPage(
			await buildSvgProcessedDocument(this, readerPublication.getOptions(), context, resources, viewport),
		);
	}

	override async fetchContentBlocks(options?: ContentBlockDataOptions): Promise<unknown> {
		return (await this.fetchContentBlockTree()).toSerializableData(options);
	}

	override getContentLocation(): EpubContentLocation {
		return this.createStartLocation(true);
	}

	/** Also without scripts: pictures can hold more than the reader knows to make harmless. */
	protected override isShownScripted(): boolean {
		return true;
	}

	protected async readViewportDimensions(): Promise<ViewportDimensions | null> {
		const cache = this.tools.resources.getContentDocumentCache();
		// Lengths that aren't plain numbers are passed over: width="100%" with viewBox="0 0 600
		// 800" gives 600 by 800.
		return readSvgViewport(await cache.fetchXmlDocument(this.getSourceContentDocument(), false));
	}
}
