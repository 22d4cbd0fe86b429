/*
 * Adds to the common processed document what chapters of XHTML or HTML need: the documents in
 * their frames, the media type and header to write them with, and the page height for their
 * styles. Scripts and child documents are fetched on first demand and kept as promises, so later
 * callers share one run. The children belong to this document, and destroy takes them along.
 */
import { MediaType } from "../../../core/io/MediaType.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import { LengthUtils } from "../../../core/util/LengthUtils.ts";
import type { XhtmlParser } from "../../../core/xml/XhtmlParser.ts";
import type { StyledChapter } from "../stylesheets/stylesheetPasses.ts";
import type { IProcessedDocument } from "./IProcessedDocument.ts";
import { ProcessedDocument, type ProcessedDocumentParts } from "./ProcessedDocument.ts";
import type { IframeEntry, IframeProcessor } from "./processors/IframeProcessor.ts";
import type { MathMlDetector } from "./processors/MathMlDetector.ts";
import { needScriptingForIframes } from "./scripts/iframeScripting.ts";
import type { SerializedDomNode } from "./scripts/serializedDomNodes.ts";

export interface XhtmlDocumentParts extends ProcessedDocumentParts {
	parser: XhtmlParser;
	iframes: IframeProcessor;
	math: MathMlDetector;
	/**
	 * Handed in by the builder. The builder imports this class, so calling it directly would make
	 * the modules import each other.
	 */
	buildChildren(
		document: XhtmlProcessedDocument,
		iframes: readonly IframeEntry[],
	): Promise<IProcessedDocument[]>;
}

/** A prepared document of XHTML or HTML. */
export class XhtmlProcessedDocument extends ProcessedDocument<XhtmlDocumentParts> {
	#scripts: Promise<SerializedDomNode[]> | null = null;
	#children: Promise<IProcessedDocument[]> | null = null;

	override fetchScripts(): Promise<SerializedDomNode[]> {
		// The promise is kept, not its result, so a call during the first fetch doesn't start a
		// second. A failure is kept as well.
		this.#scripts ??= super.fetchScripts();
		return this.#scripts;
	}

	fetchChildIframeDocuments(): Promise<readonly IProcessedDocument[]> {
		this.#children ??= this.#buildChildren();
		return this.#children;
	}

	needsScriptingForIframes(): boolean {
		const { iframes, publicationResources, options } = this.parts;
		return needScriptingForIframes(
			iframes.getIframes().map(({ src }) => src),
			this.getContentUrl(),
			publicationResources.getResourceProvider(),
			options.remoteResourcesNonScriptedDocumentsOptions,
		);
	}

	getMediaType(): string {
		return this.parts.parser.isHtmlDocument() ? MediaType.TEXT_HTML : MediaType.APPLICATION_XHTML;
	}

	/**
	 * What is written is UTF-8, whatever the source was. The parser's header may also be an instruction to apply a
	 * stylesheet, which could put scripts in place of the document and its security policy.
	 */
	getXmlHeader(): string {
		// The space after the name matters: "<?xml-stylesheet" must not pass for a declaration.
		const hasDeclaration = /^<\?xml\s/.test(this.parts.parser.getXmlHeader());
		return hasDeclaration ? '<?xml version="1.0" encoding="UTF-8"?>' : "";
	}

	override destroy(): void {
		super.destroy();
		// The children may still be in the making. They are then destroyed as soon as they arrive,
		// and a failed build is just logged.
		this.#children?.then((children) => {
			for (const child of children) {
				child.destroy();
			}
		}, logFailure);
		this.#children = null;
		this.#scripts = null;
	}

	protected describeStyled(): Pick<StyledChapter, "pageHeight" | "text"> {
		const text = { mediaType: this.getMediaType(), needsMathFallback: this.parts.math.needsFallback() };
		return { pageHeight: this.#getPageHeight(), text };
	}

	async #buildChildren(): Promise<IProcessedDocument[]> {
		// In an async method this check rejects the promise instead of throwing at the caller.
		this.assertUsable();
		return this.parts.buildChildren(this, this.parts.iframes.getIframes());
	}

	/** The height that the document's frame has, in its own pixels. */
	#getPageHeight(): number {
		const { context, viewportDimensions } = this.parts;
		const { width, height } = context.getConstrainedPageDimensions();
		if (!this.getReaderDocument().isReflowable()) {
			// A frame with dimensions of its own is scaled as a whole.
			return viewportDimensions?.height ?? height;
		}
		const { top, bottom } = context.getReaderViewOptions().publicationStyleOptions.pageMargins;
		// Both margins are given the width, which CSS also takes for percentages of vertical
		// margins. On a height of 800, margins that come to 20 and 30 pixels leave 750.
		return (
			height - LengthUtils.getLengthAsCssPixels(top, width) - LengthUtils.getLengthAsCssPixels(bottom, width)
		);
	}
}
