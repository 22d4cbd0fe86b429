import { MediaType } from "../../../core/io/MediaType.ts";
import { getAttribute, setAttribute } from "../dom/documentMembers.ts";
import type { IStylesheetPlugin } from "../stylesheets/IStylesheetPlugin.ts";
import {
	DefaultCssPlugin,
	TouchActionPlugin,
	VendorUnprefixerPlugin,
	VhToPxPlugin,
} from "../stylesheets/stylesheetPlugins.ts";
import type { IProcessedDocument, StylesheetPassRequest } from "./IProcessedDocument.ts";
import type { MediaElementEntry, MediaSourceProcessor } from "./MediaSourceProcessor.ts";
import { ProcessedDocument, type ProcessedDocumentParts } from "./ProcessedDocument.ts";

export interface SvgDocumentParts extends ProcessedDocumentParts {
	viewportDimensions: { width: number; height: number };
	svgRoot: Element;
	media: MediaSourceProcessor;
}

/** A prepared picture: an HTML page that holds nothing else. */
export class SvgProcessedDocument extends ProcessedDocument<SvgDocumentParts> {
	constructor(parts: SvgDocumentParts) {
		super(parts);
		setAttribute(parts.svgRoot, "style", this.#getSizeStyle());
	}

	/** The picture's own style may not change its size. */
	override applyInlineStyles(): void {
		super.applyInlineStyles();
		const { svgRoot } = this.parts;
		const sizeStyle = this.#getSizeStyle();
		const style = getAttribute(svgRoot, "style");
		if (style && style !== sizeStyle) {
			setAttribute(svgRoot, "style", `${style}; ${sizeStyle}`);
		}
	}

	/** Pictures hold no frames. */
	async fetchChildIframeDocuments(): Promise<readonly IProcessedDocument[]> {
		return [];
	}

	needsScriptingForIframes(): boolean {
		return false;
	}

	getMediaElements(): readonly MediaElementEntry[] {
		return this.parts.media.getMediaElements();
	}

	getMediaType(): string {
		return MediaType.TEXT_HTML;
	}

	getXmlHeader(): string {
		return "";
	}

	getNegativeMarginSelectors(): null {
		return null;
	}

	protected createPasses(
		request: StylesheetPassRequest,
		resultPlugins: readonly IStylesheetPlugin[],
	): IStylesheetPlugin[][] {
		const { options, context, viewportDimensions } = this.parts;
		return [
			[
				...this.createCustomCssPlugins(),
				new DefaultCssPlugin(
					options.preventDefaultContextMenuOnMediaElements,
					options.preventDefaultContextMenu,
				),
				new VendorUnprefixerPlugin(),
				new TouchActionPlugin(context.getRendererRuntime()),
				new VhToPxPlugin(viewportDimensions.height),
				...(request.pass2Plugins ?? []),
			],
			[...(request.pass3Plugins ?? []), ...this.createSelectionPlugins()],
			[...resultPlugins],
		];
	}

	#getSizeStyle(): string {
		const { width, height } = this.parts.viewportDimensions;
		return `width: ${width}px; height: ${height}px`;
	}
}
