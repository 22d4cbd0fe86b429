/*
 * Makes one block of each text item on a PDF page and maps stretches of text to rectangles on that
 * page. Blocks keep the order of the library's items; the reading order is worked out separately,
 * on first need, and serves both text locations and the text layout. The page object itself is not
 * kept.
 */
import { isNonBlankText } from "../../core/text/whitespace.ts";
import type {
	ContentBlockDataOptions,
	IContentBlockTarget,
	IContentBlockTree,
	TextPoint,
} from "../../engine/contracts/content.ts";
import type { PdfTextContent, PdfTextItem } from "../library/pdfLibraryTypes.ts";
import { createLinesLocation } from "../location/createLinesLocation.ts";
import type { PdfContentLocation } from "../location/PdfContentLocation.ts";
import type { PdfPoint } from "../location/PdfPagePosition.ts";
import { type PdfRect, unite } from "../PdfFragmentSelector.ts";
import type { PdfReaderDocument } from "../PdfReaderDocument.ts";
import { getPageSize, type PageBox } from "../page/pageGeometry.ts";
import { findTextTarget } from "./findTextTarget.ts";
import { PdfReadingOrder } from "./PdfReadingOrder.ts";
import { PdfTextContentBlock } from "./PdfTextContentBlock.ts";
import { PdfTextLayout } from "./PdfTextLayout.ts";

/** The texts of one page, in the order in which they are read. */
export class PdfContentBlockTree implements IContentBlockTree {
	readonly #readerDocument: PdfReaderDocument;
	readonly #blocks: readonly PdfTextContentBlock[];
	readonly #items: readonly PdfTextItem[];
	readonly #page: PageBox;
	#readingOrder: PdfReadingOrder | null = null;

	constructor(readerDocument: PdfReaderDocument, textContent: PdfTextContent, { rotate, view }: PageBox) {
		this.#readerDocument = readerDocument;
		this.#page = { rotate, view };
		this.#items = textContent.items;
		// The id is the item's index, on which getContentBlockById relies. Blocks receive this
		// tree before #blocks is assigned, so their constructor must not ask it for blocks.
		this.#blocks = textContent.items.map((item, id) => {
			const style = textContent.styles[item.fontName] ?? {};
			return new PdfTextContentBlock(this, id, item, style, this.#page);
		});
	}

	/** Covers each line by itself. */
	createTextLocation(start: TextPoint, end: TextPoint): PdfContentLocation {
		const order = this.#getReadingOrder();
		const lines: PdfRect[] = [];
		// True at first, because the start block may lie in the middle of a line and there is no
		// rectangle yet to unite it with.
		let isLineStart = true;
		for (const block of order.getStretch(start.block, end.block)) {
			// With "Hello " and "world" on one line and "again" on the next, a start offset of 2
			// and an end offset of 3 cover "llo ", "world" and "aga". That gives two rectangles,
			// the first united from two blocks.
			const offset = block === start.block ? start.offset : 0;
			const endOffset = block === end.block ? end.offset : block.getTextContent().length;
			// Once true, it stays so across blank pieces. If a blank block opens a line, the next
			// visible one still starts a new rectangle instead of being united with the line
			// before.
			isLineStart ||= !order.isInLine(block);
			if (isNonBlankText(block.getTextContent().slice(offset, endOffset))) {
				const rect = block.getRect(offset, endOffset - offset);
				const line = isLineStart ? undefined : lines.pop();
				lines.push(line ? unite(line, rect) : rect);
				isLineStart = false;
			}
		}
		return this.createHighlightLocation(lines);
	}

	createHighlightLocation(lines: readonly PdfRect[]): PdfContentLocation {
		return createLinesLocation(this.#readerDocument, getPageSize(this.#page), lines);
	}

	/**
	 * Nothing to free, as the tree holds no page from the page manager.
	 */
	destroy(): void {}

	/** What is read at a point of the page, or next after it. */
	findTarget(point: PdfPoint): IContentBlockTarget | null {
		return findTextTarget(this.#blocks, point);
	}

	async fetchTextLayout(): Promise<PdfTextLayout> {
		return new PdfTextLayout(this.#items, this.#getReadingOrder());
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

	#getReadingOrder(): PdfReadingOrder {
		// Needs the finished #blocks, so it can't be made while the constructor is still creating
		// them.
		this.#readingOrder ??= new PdfReadingOrder(this.#items, this.#blocks);
		return this.#readingOrder;
	}
}
