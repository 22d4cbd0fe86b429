import { binarySearch } from "../../core/collections/binarySearch.ts";
import { ContentBlockClass } from "../../core/readingsystem/contentBlockEnumerations.ts";
import { TextSearchResultExpandMode } from "../../core/readingsystem/searchEnumerations.ts";
import { isWhitespace } from "../../core/text/whitespace.ts";
import { TreeNodeWalker } from "../../core/util/TreeNodeWalker.ts";
import type { IContentBlock, IContentBlockTree, IContentLocation } from "../contracts/content.ts";
import { pauseForPage } from "./pauseForPage.ts";
import type { ITextSearchResultOptions } from "./textSearchOptions.ts";

const separator = " ";

/** The texts of a document's blocks, joined to one. */
export class SearchedText {
	readonly text: string;
	readonly #blocks: readonly IContentBlock[];
	/** Where each block begins. */
	readonly #starts: readonly number[];

	constructor(blocks: readonly IContentBlock[], texts: readonly string[]) {
		this.text = texts.join(separator);
		this.#blocks = blocks;
		let start = 0;
		this.#starts = texts.map((text) => {
			const own = start;
			start += text.length + separator.length;
			return own;
		});
	}

	static async read(tree: IContentBlockTree): Promise<SearchedText> {
		const blocks: IContentBlock[] = [];
		const texts: string[] = [];
		const walker = new TreeNodeWalker(tree.getContentBlocks());
		while (walker.hasNext()) {
			const block = walker.next();
			if (block.getBlockClass() === ContentBlockClass.TEXT) {
				blocks.push(block);
				texts.push(block.getTextContent());
				await pauseForPage();
			}
		}
		return new SearchedText(blocks, texts);
	}

	/** Of the blocks that a stretch touches. */
	getBlocks(start: number, end: number): IContentBlock[] {
		return this.#blocks.slice(this.#findBlock(start), this.#findBlock(end) + 1);
	}

	getContentLocation(start: number, end: number): IContentLocation | null {
		const first = this.#findBlock(start);
		const last = this.#findBlock(end);
		if (first === last) {
			return this.#locate(first, start, end - start);
		}
		const endLocation = this.#locate(last, end, 0);
		return endLocation && (this.#locate(first, start, 0)?.createRangeTo(endLocation) ?? null);
	}

	getTextBefore(start: number, options: ITextSearchResultOptions): string {
		const from = start - options.numberOfCharactersBefore;
		return this.text.slice(Math.max(0, this.#expandBackwards(from, options.expandMode)), start);
	}

	getTextAfter(end: number, options: ITextSearchResultOptions): string {
		const to = end + options.numberOfCharactersAfter;
		return this.text.slice(end, this.#expandForwards(to, options.expandMode));
	}

	#expandBackwards(from: number, mode: TextSearchResultExpandMode): number {
		if (from <= 0) {
			return 0;
		}
		if (mode === TextSearchResultExpandMode.EXPAND_TO_CONTENT_BLOCK_BOUNDARY) {
			return this.#starts[this.#findBlock(from)] ?? 0;
		}
		let bound = from;
		if (mode === TextSearchResultExpandMode.EXPAND_TO_WORD_BOUNDARY) {
			while (bound > 0 && !isWhitespace(this.text.charCodeAt(bound))) {
				bound--;
			}
			return bound === 0 && !isWhitespace(this.text.charCodeAt(0)) ? 0 : bound + 1;
		}
		return isInsidePair(this.text, bound) ? bound - 1 : bound;
	}

	#expandForwards(to: number, mode: TextSearchResultExpandMode): number {
		const { length } = this.text;
		if (to >= length) {
			return length;
		}
		if (mode === TextSearchResultExpandMode.EXPAND_TO_CONTENT_BLOCK_BOUNDARY) {
			const next = this.#starts[this.#findBlock(to) + 1];
			return next === undefined ? length : next - separator.length;
		}
		let bound = to;
		if (mode === TextSearchResultExpandMode.EXPAND_TO_WORD_BOUNDARY) {
			while (bound < length && !isWhitespace(this.text.charCodeAt(bound))) {
				bound++;
			}
			return bound;
		}
		return isInsidePair(this.text, bound) ? bound + 1 : bound;
	}

	#locate(blockIndex: number, offset: number, length: number): IContentLocation | null {
		const start = this.#starts[blockIndex] ?? 0;
		return this.#blocks[blockIndex]?.getContentLocation(offset - start, length) ?? null;
	}

	/** The last one that begins at or before the offset. */
	#findBlock(offset: number): number {
		return binarySearch(this.#starts.length, (index) => offset - (this.#starts[index] ?? 0), "before");
	}
}

/** Whether a cut there would leave half a character. */
function isInsidePair(text: string, offset: number): boolean {
	return /[\ud800-\udbff]/.test(text.charAt(offset - 1)) && /[\udc00-\udfff]/.test(text.charAt(offset));
}
