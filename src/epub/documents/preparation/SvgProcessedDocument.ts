/*
 * Holds a picture that was made into an HTML page, and keeps the picture at the size of its
 * viewport. The size is written as an inline style on construction, and again after the inline
 * styles of the document are put back, because these can replace the whole attribute.
 */
import { getAttribute, setAttribute } from "../../../core/dom/documentMembers.ts";
import { MediaType } from "../../../core/io/MediaType.ts";
import type { StyledChapter } from "../stylesheets/stylesheetPasses.ts";
import type { IProcessedDocument } from "./IProcessedDocument.ts";
import { ProcessedDocument, type ProcessedDocumentParts } from "./ProcessedDocument.ts";

export interface SvgDocumentParts extends ProcessedDocumentParts {
	viewportDimensions: { width: number; height: number };
	svgRoot: Element;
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
		// An attribute that still equals the size style was not replaced. Otherwise the size goes
		// last, where it wins over earlier declarations of equal importance: "fill: red" at 600 by
		// 800 becomes "fill: red; width: 600px; height: 800px".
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

	getMediaType(): string {
		return MediaType.TEXT_HTML;
	}

	getXmlHeader(): string {
		return "";
	}

	protected describeStyled(): Pick<StyledChapter, "pageHeight" | "text"> {
		return { pageHeight: this.parts.viewportDimensions.height, text: null };
	}

	#getSizeStyle(): string {
		const { width, height } = this.parts.viewportDimensions;
		return `width: ${width}px; height: ${height}px`;
	}
}
