import { logFailure } from "../../core/logging/logFailure.ts";
import type { IContentLocation } from "../../engine/contracts/content.ts";
import type { IRenderableDocumentPage } from "../../engine/view/renderableTypes.ts";
import type { IRendererRuntimeHost } from "../../engine/view/rendererTypes.ts";
import { ScrolledDocument } from "./ScrolledDocument.ts";

const offscreenClass = "lumestra-renderer-scrolled-document--offscreen-page";

/** The documents of the view. One is in the column, its neighbours are laid out beyond the edge of the screen. */
export class DocumentColumn {
	readonly #element: HTMLElement;
	readonly #documents: readonly ScrolledDocument[];
	#currentIndex = -1;

	constructor(host: IRendererRuntimeHost, element: HTMLElement, width: number, backgroundColor: string) {
		this.#element = element;
		this.#documents = host.getReaderDocuments().map((readerDocument) => {
			const container = element.ownerDocument.createElement("div");
			// Out of sight it would shrink otherwise, and its content would be laid out for the wrong width.
			container.style.width = `${width}px`;
			container.style.margin = "0 auto";
			container.style.backgroundColor = backgroundColor;
			return new ScrolledDocument(readerDocument, host, container);
		});
	}

	/** The document beside the current one, by the number of places from it. */
	get(offset: -1 | 0 | 1): ScrolledDocument | undefined {
		return this.#documents[this.#currentIndex + offset];
	}

	getFirst(): ScrolledDocument | undefined {
		return this.#documents[0];
	}

	find(location: IContentLocation): ScrolledDocument | undefined {
		const [readerDocument] = location.getReaderDocuments();
		return this.#documents.find((document) => document.readerDocument === readerDocument);
	}

	findPage(element: Element): IRenderableDocumentPage | null {
		return this.#documents.find(({ container }) => container.contains(element))?.getPage() ?? null;
	}

	/** Documents near the new one stay as they are. */
	makeCurrent(current: ScrolledDocument): void {
		this.#currentIndex = this.#documents.indexOf(current);
		for (const [index, document] of this.#documents.entries()) {
			const distance = Math.abs(index - this.#currentIndex);
			if (distance > 1) {
				document.unload();
				continue;
			}
			if (distance === 1) {
				document.hide();
			}
			document.container.classList.toggle(offscreenClass, distance === 1);
			// A container that is in place already is not moved: its frame would load anew.
			if (!document.container.parentNode) {
				this.#element.append(document.container);
			}
		}
	}

	/** Failures leave the neighbour out: the reader has the current document. */
	async renderNeighbours(): Promise<void> {
		const neighbours = [this.get(-1), this.get(1)];
		await Promise.all(neighbours.map((document) => document?.render(false).catch(logFailure)));
	}

	unloadAll(): void {
		for (const document of this.#documents) {
			document.unload();
		}
	}
}
