import type { BlockTextLayout, ITextLayout } from "../../engine/contracts/content.ts";
import type { PdfTextItem } from "../library/pdfLibraryTypes.ts";
import type { PdfReadingOrder } from "./PdfReadingOrder.ts";
import type { PdfTextContentBlock } from "./PdfTextContentBlock.ts";
import { goesOnWithoutBlank } from "./unspacedScripts.ts";

/** A word's beginning at the end of a line. */
const brokenWord = /\p{L}[-\u00ad\u2010]\s*$/u;

/** The rest of a word. Behind a hyphen, names and numbers begin new ones. */
const restOfWord = /^\s*\p{Ll}/u;

/** How the runs of text on one page read on. */
export class PdfTextLayout implements ITextLayout {
	readonly #items: readonly PdfTextItem[];
	readonly #order: PdfReadingOrder;

	constructor(items: readonly PdfTextItem[], order: PdfReadingOrder) {
		this.#items = items;
		this.#order = order;
	}

	describe(block: PdfTextContentBlock): BlockTextLayout {
		const id = block.getId();
		const text = this.#items[id]?.str ?? "";
		const end = text.trimEnd().length;
		const asides = this.#isBroken(id) ? [{ kind: "HYPHEN", start: end - 1, end: text.length } as const] : [];
		const isFragment = this.#isFragment(block);
		const previous = this.#order.getPrevious(block)?.getTextContent() ?? "";
		return { asides, isContinuation: isFragment || goesOnWithoutBlank(previous, text), isFragment };
	}

	#isFragment(block: PdfTextContentBlock): boolean {
		if (!block.getTextContent()) {
			// Only ends a line.
			return true;
		}
		const previous = this.#order.getPrevious(block);
		return previous !== undefined && (this.#order.isInLine(block) || this.#isBroken(previous.getId()));
	}

	/** Whether the text's last word goes on in the next line. */
	#isBroken(id: number): boolean {
		const item = this.#items[id];
		if (!item || !brokenWord.test(item.str)) {
			return false;
		}
		let next = id + 1;
		while (this.#items[next]?.str === "") {
			next++;
		}
		const isLineEnd = item.hasEOL || next > id + 1;
		return isLineEnd && restOfWord.test(this.#items[next]?.str ?? "");
	}
}
