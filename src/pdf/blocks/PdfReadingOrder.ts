import type { IContentBlock } from "../../engine/contracts/content.ts";
import type { PdfTextItem } from "../library/pdfLibraryTypes.ts";
import type { PdfTextContentBlock } from "./PdfTextContentBlock.ts";

/** How the texts of one page follow each other. */
export class PdfReadingOrder {
	/** Those that hold some. */
	readonly #blocks: readonly PdfTextContentBlock[];
	readonly #lines = new Map<PdfTextContentBlock, number>();
	readonly #indexes: ReadonlyMap<IContentBlock, number>;

	/** Each block holds the item at its place. */
	constructor(items: readonly PdfTextItem[], blocks: readonly PdfTextContentBlock[]) {
		let line = 0;
		for (const [id, block] of blocks.entries()) {
			const item = items[id];
			this.#lines.set(block, line);
			line += item?.hasEOL ? 1 : 0;
		}
		this.#blocks = blocks.filter((_, id) => items[id]?.str);
		this.#indexes = new Map(this.#blocks.map((block, index) => [block, index]));
	}

	getPrevious(block: PdfTextContentBlock): PdfTextContentBlock | undefined {
		return this.#blocks[(this.#indexes.get(block) ?? 0) - 1];
	}

	getStretch(first: IContentBlock, last: IContentBlock): readonly PdfTextContentBlock[] {
		return this.#blocks.slice(this.#indexes.get(first), (this.#indexes.get(last) ?? -1) + 1);
	}

	/** Whether the text goes on in the line of the one before it, and beside that. */
	isInLine(block: PdfTextContentBlock): boolean {
		const previous = this.getPrevious(block);
		return (
			previous !== undefined &&
			this.#lines.get(previous) === this.#lines.get(block) &&
			!block.isApartFrom(previous)
		);
	}
}
