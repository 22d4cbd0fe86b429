import { binarySearch } from "../../core/collections/binarySearch.ts";
import type { IContentBlock, TextPoint, TextStretch } from "../contracts/content.ts";
import type { StepwiseWork } from "../support/BackgroundWork.ts";
import { FoldedText } from "./FoldedText.ts";

/** Between texts that don't go on from one another. */
const gap = " ";

/** Stands where a line's end put a hyphen into a word, or behind one. No book can hold it. */
export const lineHyphen = "\uffff";

/** A stretch of a block's text. */
interface Piece {
	/** In the running text. */
	readonly start: number;
	readonly end: number;
	readonly block: IContentBlock;
	/** Among those of the running text. */
	readonly blockIndex: number;
	/** In the block. */
	readonly offset: number;
}

/** Parts of blocks, joined as they are read, and the places that they come from. */
export class RunningText {
	text = "";
	/** What is searched. */
	readonly folded = new FoldedText();
	readonly #pieces: Piece[] = [];
	#blockCount = 0;
	/** Blocks that are left out whole have no gap of their own. */
	#needsGap = false;

	/** Appends the text of a block but for what is left out, which must be in order. */
	*append(block: IContentBlock, text: string, leftOut: readonly TextStretch[]): StepwiseWork<void> {
		this.#blockCount++;
		let offset = 0;
		for (const { start, end } of leftOut) {
			yield* this.#appendPiece(block, offset, text.slice(offset, start));
			offset = Math.max(offset, end);
		}
		yield* this.#appendPiece(block, offset, offset === 0 ? text : text.slice(offset));
	}

	appendGap(): void {
		if (this.#needsGap) {
			this.text += gap;
			this.folded.appendPlain(gap);
			this.#needsGap = false;
		}
	}

	appendLineHyphen(): void {
		this.folded.exchange(0, lineHyphen);
	}

	/** Where the first and the last character of a stretch stand. Gaps stand nowhere. */
	findPoints({ start, end }: TextStretch): [start: TextPoint, end: TextPoint] | null {
		const found = this.#findPiece(start);
		const first = this.#pieces[(this.#pieces[found]?.end ?? 0) > start ? found : found + 1];
		const last = this.#pieces[this.#findPiece(end - 1)];
		return first && last
			? [
					{ block: first.block, offset: first.offset + Math.max(start - first.start, 0) },
					{ block: last.block, offset: last.offset + Math.min(end, last.end) - last.start },
				]
			: null;
	}

	/** The place in this text of a point in a block, or of the next character that it holds. */
	findPlace({ block, offset }: TextPoint): number {
		const isBehind = ({ block: other, offset: start }: Piece) =>
			other === block ? start > offset : other.isAfter(block);
		const index = this.#searchPieces(isBehind);
		const piece = this.#pieces[index];
		return piece
			? Math.min(
					piece.start + (piece.block === block ? offset - piece.offset : Number.POSITIVE_INFINITY),
					piece.end,
				)
			: 0;
	}

	/** What all parts of the block at a place take up. */
	getBlockStretch(place: number): TextStretch {
		const blockIndex = this.#pieces[Math.max(this.#findPiece(place), 0)]?.blockIndex;
		if (blockIndex === undefined) {
			return { start: 0, end: 0 };
		}
		const last = this.#searchPieces((piece) => piece.blockIndex > blockIndex);
		const before = this.#searchPieces((piece) => piece.blockIndex >= blockIndex);
		return { start: this.#pieces[before + 1]?.start ?? 0, end: this.#pieces[last]?.end ?? 0 };
	}

	getBlocks({ start, end }: TextStretch): IContentBlock[] {
		const pieces = this.#pieces.slice(Math.max(this.#findPiece(start), 0), this.#findPiece(end - 1) + 1);
		return Array.from(new Set(pieces.map(({ block }) => block)));
	}

	*#appendPiece(block: IContentBlock, offset: number, text: string): StepwiseWork<void> {
		if (text) {
			const blockIndex = this.#blockCount;
			this.#pieces.push({
				block,
				blockIndex,
				offset,
				start: this.text.length,
				end: this.text.length + text.length,
			});
			this.text += text;
			this.#needsGap = true;
			yield* this.folded.append(text);
		}
	}

	/** The last one that begins at or before the place. */
	#findPiece(place: number): number {
		return this.#searchPieces(({ start }) => start > place);
	}

	#searchPieces(isBehind: (piece: Piece) => boolean): number {
		const order = (index: number) => {
			const piece = this.#pieces[index];
			return piece && isBehind(piece) ? -1 : 1;
		};
		return binarySearch(this.#pieces.length, order, "before");
	}
}
