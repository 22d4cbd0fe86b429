import { MediaType } from "../../../core/io/MediaType.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import { ContentDocumentLayout } from "../../../core/publication/enumerations.ts";
import { LengthUtils } from "../../../core/util/LengthUtils.ts";
import type { XhtmlParser } from "../../../core/xml/XhtmlParser.ts";
import type { IStylesheetPlugin } from "../stylesheets/IStylesheetPlugin.ts";
import { NegativeMarginDetectorPlugin } from "../stylesheets/resultPlugins.ts";
import {
	CustomCssPlugin,
	CustomPalettePlugin,
	FontScalePlugin,
	ForceOpaqueDocumentBackgroundPlugin,
	LineHeightScalePlugin,
	MathMLFallbackPlugin,
	NamespaceRemoverPlugin,
	TextAlignPlugin,
	VhToPxPlugin,
} from "../stylesheets/stylesheetPlugins.ts";
import { getPalette } from "./getPalette.ts";
import type { IframeEntry, IframeProcessor } from "./IframeProcessor.ts";
import type { IProcessedDocument, StylesheetPassRequest } from "./IProcessedDocument.ts";
import { needScriptingForIframes } from "./iframeScripting.ts";
import type { MathMlDetector } from "./MathMlDetector.ts";
import { createDefaultNarrationStyles, createNarrationHighlight } from "./narrationHighlight.ts";
import { ProcessedDocument, type ProcessedDocumentParts } from "./ProcessedDocument.ts";
import type { SerializedDomNode } from "./serializedDomNodes.ts";

export interface XhtmlDocumentParts extends ProcessedDocumentParts {
	parser: XhtmlParser;
	iframes: IframeProcessor;
	math: MathMlDetector;
	buildChildren(
		document: XhtmlProcessedDocument,
		iframes: readonly IframeEntry[],
	): Promise<IProcessedDocument[]>;
}

/** A prepared document of XHTML or HTML. */
export class XhtmlProcessedDocument extends ProcessedDocument<XhtmlDocumentParts> {
	#negativeMargins: NegativeMarginDetectorPlugin | null = null;
	#scripts: Promise<SerializedDomNode[]> | null = null;
	#children: Promise<IProcessedDocument[]> | null = null;

	override fetchScripts(): Promise<SerializedDomNode[]> {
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
		const hasDeclaration = /^<\?xml\s/.test(this.parts.parser.getXmlHeader());
		return hasDeclaration ? '<?xml version="1.0" encoding="UTF-8"?>' : "";
	}

	getNegativeMarginSelectors(): readonly string[] | null {
		return this.#negativeMargins?.getNegativeHorizontalMarginSelectors() ?? null;
	}

	override destroy(): void {
		super.destroy();
		this.#children?.then((children) => {
			for (const child of children) {
				child.destroy();
			}
		}, logFailure);
		this.#children = null;
		this.#scripts = null;
	}

	protected createPasses(
		request: StylesheetPassRequest,
		resultPlugins: readonly IStylesheetPlugin[],
	): IStylesheetPlugin[][] {
		const { options, context, math } = this.parts;
		const isReflowable = this.#isReflowable();
		const { publicationStyleOptions: style } = context.getReaderViewOptions();
		const palette = getPalette(this.getReaderDocument(), context, options);

		const second = this.createCommonPlugins();
		if (!isReflowable) {
			// The browser's own margin would push a page of a fixed size aside.
			second.unshift(new CustomCssPlugin([":where(body) {margin: 0}"], []));
		}
		if (this.getMediaType() === MediaType.TEXT_HTML) {
			second.push(new NamespaceRemoverPlugin());
		}
		if (math.needsFallback()) {
			second.push(new MathMLFallbackPlugin());
		}
		second.push(new VhToPxPlugin(this.#getPageHeight()));

		const third: IStylesheetPlugin[] = [];
		if (palette) {
			second.push(new ForceOpaqueDocumentBackgroundPlugin());
			third.push(new CustomPalettePlugin(palette));
			third.push(new CustomCssPlugin([], createNarrationHighlight(this.getReaderDocument(), palette)));
		} else {
			// In front of the app's own rules, which may be for the same class.
			second.unshift(new CustomCssPlugin(createDefaultNarrationStyles(this.getReaderDocument()), []));
		}
		if (isReflowable) {
			if (style.fontSizeScaleFactor !== 1) {
				third.push(new FontScalePlugin(style.fontSizeScaleFactor, this.getSourceDocument()));
			}
			if (style.lineHeightScaleFactor !== 1) {
				third.push(new LineHeightScalePlugin(style.lineHeightScaleFactor));
			}
			if (style.textAlignment) {
				third.push(new TextAlignPlugin(style.textAlignment));
			}
		}

		const fourth = [...resultPlugins];
		if (isReflowable) {
			this.#negativeMargins = new NegativeMarginDetectorPlugin();
			fourth.push(this.#negativeMargins);
		}
		return [
			[...second, ...(request.pass2Plugins ?? [])],
			[...third, ...(request.pass3Plugins ?? []), ...this.createSelectionPlugins()],
			[...fourth, ...(request.pass4Plugins ?? [])],
		];
	}

	async #buildChildren(): Promise<IProcessedDocument[]> {
		this.assertUsable();
		return this.parts.buildChildren(this, this.parts.iframes.getIframes());
	}

	#isReflowable(): boolean {
		const contentDocument = this.parts.readerDocument.getSourceContentDocument();
		return contentDocument.getLayout() === ContentDocumentLayout.REFLOWABLE;
	}

	/** The height that the document's frame has, in its own pixels. */
	#getPageHeight(): number {
		const { context, viewportDimensions } = this.parts;
		const { width, height } = context.getConstrainedPageDimensions();
		if (!this.#isReflowable()) {
			// A frame with dimensions of its own is scaled as a whole.
			return viewportDimensions?.height ?? height;
		}
		const { top, bottom } = context.getReaderViewOptions().publicationStyleOptions.pageMargins;
		return (
			height - LengthUtils.getLengthAsCssPixels(top, width) - LengthUtils.getLengthAsCssPixels(bottom, width)
		);
	}
}
