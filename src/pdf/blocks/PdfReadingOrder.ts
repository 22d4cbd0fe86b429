import type { IContentBlock } from "../../engine/contracts/content.ts";
import type { PdfTextItem } from "../library/pdfLibraryTypes.ts";
import type { PdfTextContentBlock } from "./PdfTextContentBlock.ts";

interface PlacedText {
	readonly block: PdfTextContentBlock;
	readonly item: PdfTextItem;
}

/**
 * The texts of one page as they are read. Some programs write each line as it stands on the page, from left to right,
 * which is backwards for Arabic and Hebrew.
 */
export class PdfReadingOrder {
	/** Those that hold some. */
	readonly blocks: readonly PdfTextContentBlock[];
	/** With those that only end a line. */
	readonly allBlocks: readonly PdfTextContentBlock[];
	readonly #lines = new Map<PdfTextContentBlock, number>();
	readonly #indexes: ReadonlyMap<IContentBlock, number>;

	/** Each block holds the item at its place. */
	constructor(items: readonly PdfTextItem[], blocks: readonly PdfTextContentBlock[]) {
		const lines: PlacedText[][] = [[]];
		for (const [id, item] of items.entries()) {
			const block = blocks[id];
			if (!item.str && item.hasEOL) {
				// Stays at the end of a line that is turned round.
				lines.push([]);
			}
			if (block) {
				lines[lines.length - 1]?.push({ block, item });
				this.#lines.set(block, lines.length);
			}
			if (item.hasEOL) {
				lines.push([]);
			}
		}
		const texts = lines.flatMap(sortLine);
		this.allBlocks = texts.map(({ block }) => block);
		this.blocks = texts.flatMap(({ block, item }) => (item.str ? block : []));
		this.#indexes = new Map(this.blocks.map((block, index) => [block, index]));
	}

	getPrevious(block: PdfTextContentBlock): PdfTextContentBlock | undefined {
		return this.blocks[(this.#indexes.get(block) ?? 0) - 1];
	}

	getStretch(first: IContentBlock, last: IContentBlock): readonly PdfTextContentBlock[] {
		return this.blocks.slice(this.#indexes.get(first), (this.#indexes.get(last) ?? -1) + 1);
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

function sortLine(line: readonly PlacedText[]): readonly PlacedText[] {
	const backwards = line.filter(isRightToLeft);
	let steps = 0;
	for (const [index, text] of backwards.entries()) {
		const previous = backwards[index - 1];
		steps += previous ? Math.sign(getProgress(text) - getProgress(previous)) : 0;
	}
	if (steps <= 0) {
		return line;
	}
	const countCharacters = (texts: readonly PlacedText[]) =>
		texts.reduce((count, { item }) => count + item.str.trim().length, 0);
	return countCharacters(backwards) * 2 > countCharacters(line)
		? reverseRuns([...line].reverse(), isLeftToRight, isRightToLeft)
		: reverseRuns(line, isRightToLeft, isLeftToRight);
}

/** Turns each run of such texts round, with the blanks and signs between them. */
function reverseRuns(
	line: readonly PlacedText[],
	isInRun: (text: PlacedText) => boolean,
	isOutside: (text: PlacedText) => boolean,
): readonly PlacedText[] {
	const sorted = [...line];
	let start = 0;
	let end = 0;
	for (const [index, text] of line.entries()) {
		if (isInRun(text)) {
			start = end === 0 ? index : start;
			end = index + 1;
		}
		if (isOutside(text) || index === line.length - 1) {
			for (const [offset, other] of line.slice(start, end).entries()) {
				sorted[end - 1 - offset] = other;
			}
			end = 0;
		}
	}
	return sorted;
}

function isRightToLeft({ item }: PlacedText): boolean {
	return item.dir === "rtl";
}

function isLeftToRight({ item }: PlacedText): boolean {
	return item.dir !== "rtl" && /[\p{L}\p{N}]/u.test(item.str);
}

/** How far along its line a text begins. */
function getProgress({ item }: PlacedText): number {
	const [a = 1, b = 0, , , x = 0, y = 0] = item.transform;
	return x * a + y * b;
}
