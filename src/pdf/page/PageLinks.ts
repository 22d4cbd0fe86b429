import { Logger } from "../../core/logging/Logger.ts";
import { ContextMenuBlocker } from "../../engine/input/blockingBehaviours.ts";
import { linkAnnotationType } from "../library/pdfLibraryTypes.ts";
import { PdfLinkAnnotation, type PdfLinkParts } from "./PdfLinkAnnotation.ts";

const layerClass = "lumestra-pdf-renderable-page-annotation-layer";

/** The layer with the links of a page. It is filled once and kept when the page changes its container. */
export class PageLinks {
	readonly element: HTMLElement;
	readonly #parts: PdfLinkParts;
	#links: PdfLinkAnnotation[] = [];
	#contextMenuBlocker: ContextMenuBlocker | null = null;
	#isFilled = false;
	#destroyed = false;

	constructor(document: Document, parts: PdfLinkParts) {
		this.#parts = parts;
		this.element = document.createElement("div");
		this.element.className = layerClass;
		const { width, height } = parts.context.getConstrainedPageDimensions();
		Object.assign(this.element.style, {
			position: "absolute",
			left: "0",
			top: "0",
			width: `${width}px`,
			height: `${height}px`,
			// The text below must stay selectable between the links.
			pointerEvents: "none",
		});
	}

	/** Not before the page is drawn: the library would leave out annotations that are still to be drawn. */
	fill(): void {
		if (!this.#isFilled) {
			this.#isFilled = true;
			void this.#fill();
		}
	}

	blockContextMenu(): void {
		this.#contextMenuBlocker ??= new ContextMenuBlocker(this.element);
	}

	destroy(): void {
		this.#destroyed = true;
		for (const link of this.#links) {
			link.destroy();
		}
		this.#links = [];
		this.#contextMenuBlocker?.destroy();
		this.element.remove();
	}

	async #fill(): Promise<void> {
		try {
			const annotations = await this.#parts.page.getAnnotations({ intent: "display" });
			if (!this.#destroyed) {
				this.#links = annotations
					.filter(({ annotationType }) => annotationType === linkAnnotationType)
					.map((annotation) => new PdfLinkAnnotation(annotation, this.#parts, this.element));
			}
		} catch (error) {
			if (!this.#destroyed && !this.#parts.page.destroyed) {
				Logger.logWarning(error);
			}
		}
	}
}
