import type { BlockTextLayout, IContentBlock, ITextLayout } from "../../engine/contracts/content.ts";
import type { PdfTextItem } from "../library/pdfLibraryTypes.ts";

/** A word's beginning at the end of a line. */
const brokenWord = /\p{L}[-\u00ad\u2010]\s*$/u;

/** The rest of a word. Behind a hyphen, names and numbers begin new ones. */
const restOfWord = /^\s*\p{Ll}/u;

/** How the runs of text on one page read on. */
export class PdfTextLayout implements ITextLayout {
	readonly #items: readonly PdfTextItem[];

	constructor(items: readonly PdfTextItem[]) {
		this.#items = items;
	}

	describe(block: IContentBlock): BlockTextLayout {
		const id = block.getId();
		const text = this.#items[id]?.str ?? "";
		const end = text.trimEnd().length;
		const asides = this.#isBroken(id) ? [{ kind: "HYPHEN", start: end - 1, end: text.length } as const] : [];
		return { asides, isContinuation: this.#isContinuation(id) };
	}

	#isContinuation(id: number): boolean {
		let previous = id - 1;
		while (this.#items[previous]?.str === "" && !this.#items[previous]?.hasEOL) {
			previous--;
		}
		const item = this.#items[previous];
		if (!item) {
			return false;
		}
		return !item.hasEOL || this.#isBroken(this.#findText(id - 1, -1));
	}

	/** Whether the text's last word goes on in the next line. */
	#isBroken(id: number): boolean {
		const item = this.#items[id];
		const next = this.#findText(id + 1, 1);
		const isLineEnd = item?.hasEOL || this.#items[id + 1]?.str === "";
		return Boolean(
			item && isLineEnd && brokenWord.test(item.str) && restOfWord.test(this.#items[next]?.str ?? ""),
		);
	}

	/** The nearest item that holds some. */
	#findText(id: number, step: -1 | 1): number {
		let found = id;
		while (this.#items[found]?.str === "") {
			found += step;
		}
		return found;
	}
}
