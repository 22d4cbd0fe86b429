import type { ContentBlockDataOptions, IContentBlockTree } from "../../engine/contracts/content.ts";
import type { PdfTextContent, PdfTextItem } from "../library/pdfLibraryTypes.ts";
import type { PdfReaderDocument } from "../PdfReaderDocument.ts";
import type { PageBox } from "../page/pageGeometry.ts";
import { PdfTextContentBlock } from "./PdfTextContentBlock.ts";
import { PdfTextLayout } from "./PdfTextLayout.ts";

/** The texts of one page, in the order in which the file draws them. */
export class PdfContentBlockTree implements IContentBlockTree {
	readonly #readerDocument: PdfReaderDocument;
	readonly #blocks: readonly PdfTextContentBlock[];
	readonly #items: readonly PdfTextItem[];

	constructor(readerDocument: PdfReaderDocument, textContent: PdfTextContent, { rotate, view }: PageBox) {
		this.#readerDocument = readerDocument;
		this.#items = textContent.items;
		this.#blocks = textContent.items.map((item, id) => {
			const isVertical = textContent.styles[item.fontName]?.vertical ?? false;
			return new PdfTextContentBlock(this, id, item, isVertical, { rotate, view });
		});
	}

	destroy(): void {}

	async fetchTextLayout(): Promise<PdfTextLayout> {
		return new PdfTextLayout(this.#items);
	}

	getContentBlockById(id: number): PdfTextContentBlock | null {
		return this.#blocks[id] ?? null;
	}

	getContentBlocks(): readonly PdfTextContentBlock[] {
		return this.#blocks;
	}

	/** Counted from 1. */
	getPageNumber(): number {
		return this.#readerDocument.getSourceContentDocument().getPageNumber();
	}

	getReaderDocument(): PdfReaderDocument {
		return this.#readerDocument;
	}

	toSerializableData(options?: ContentBlockDataOptions): unknown[] {
		return this.#blocks.map((block) => block.toSerializableData(options));
	}
}
