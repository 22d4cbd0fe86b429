import {
	clientHeightOf,
	clientWidthOf,
	findAll,
	isHtmlElement,
	localNameOf,
	parentOf,
	rootOf,
	scrollWidthOf,
} from "../../../../core/dom/documentMembers.ts";
import {
	computedStyleOf,
	readPixels,
	type StyleValues,
	setImportant,
	tryImportant,
	viewOf,
} from "../elementStyles.ts";
import type { ILayoutFixer, Rounds } from "../runInRounds.ts";

/** What has less than this part of the page's width is a narrow block. */
const narrowBlock = 0.3;
/** A listing so many times as wide as a page without margins is hopeless. Its lines are broken in any case, so the text around keeps its margins. */
const hopelessWidth = 2;
/** What the margins of a narrow block and of those around it may take of the page's width. */
const maxMargins = 0.4;
/** Both in font sizes. Margins grow with the letters, and leave less and less of them to a line. */
const narrowColumn = 6.5;
const fairColumn = 9;
/** In font sizes. Blocks less high than this hold a date or a name, which may well stand at the side. */
const highBlock = 4;
/** The same for headings, three lines: none has a line for each word on purpose. */
const highHeading = 3;

/** Narrows the side margins of blocks whose content doesn't fit between them, or only a word in each line. */
export class MarginOverflowFixer implements ILayoutFixer {
	#narrowWidth = 0;
	/** Of a narrow block and of those around it. */
	#maxMargins = 0;

	init(document: Document): void {
		const root = rootOf(document);
		if (root) {
			const width = viewOf(root).innerWidth;
			const fontSize = readPixels(computedStyleOf(root).fontSize);
			this.#narrowWidth = Math.max(width * narrowBlock, fontSize * narrowColumn);
			this.#maxMargins = Math.max(0, Math.min(width * maxMargins, width - fontSize * fairColumn));
		}
	}

	*leaveElement(element: Element): Rounds {
		if (!isHtmlElement(element)) {
			return;
		}
		const clientWidth = clientWidthOf(element);
		const isTooWide = scrollWidthOf(element) - clientWidth > 1;
		const isNarrow = (clientWidth > 0 || isTooWide) && clientWidth < this.#narrowWidth;
		if (!isTooWide && !isNarrow) {
			return;
		}
		const style = computedStyleOf(element);
		const left = readPixels(style.marginLeft);
		const sum = left + readPixels(style.marginRight);
		if (!isPlainBlock(style) || sum <= 0) {
			return;
		}
		const highest = /^h\d$/.test(localNameOf(element)) ? highHeading : highBlock;
		const isHigh = clientHeightOf(element) > readPixels(style.fontSize) * highest;
		if ((isNarrow && isHigh && (yield* this.#widenColumn(element))) || !isTooWide) {
			return;
		}
		yield;
		const restore = tryImportant(element, { position: "absolute" });
		yield;
		const naturalWidth = clientWidthOf(element);
		yield;
		restore();
		setImportant(element, { "margin-left": "0px", "margin-right": "0px" });
		yield;
		const newSum = Math.min(clientWidthOf(element) - naturalWidth - 1, sum);
		const room = clientWidthOf(element) * hopelessWidth;
		const isInVain = findAll(element, "pre").some((listing) => scrollWidthOf(listing) > room);
		yield;
		if (isInVain) {
			setImportant(element, marginsOf(left, sum - left));
		} else if (newSum > 0) {
			const newLeft = (newSum * left) / sum;
			setImportant(element, marginsOf(newLeft, newSum - newLeft));
		}
	}

	/** Quotes stand in quotes, so the margins around count as well. Answers whether the block got wider. */
	*#widenColumn(element: HTMLElement): Rounds<boolean> {
		const blocks = findBlocksAround(element);
		const margins = blocks.map((block) => {
			const { marginLeft, marginRight } = computedStyleOf(block);
			return [readPixels(marginLeft), readPixels(marginRight)] as const;
		});
		const sum = margins.reduce((total, [left, right]) => total + left + right, 0);
		const share = this.#maxMargins / sum;
		if (!(share < 1)) {
			return false;
		}
		const widths = blocks.map(clientWidthOf);
		yield;
		for (const [index, block] of blocks.entries()) {
			const [left, right] = margins[index] ?? [0, 0];
			setImportant(block, marginsOf(left * share, right * share));
		}
		yield;
		// A block of a fixed width stands in the middle.
		const areWider = blocks.map((block, index) => clientWidthOf(block) > (widths[index] ?? 0));
		yield;
		for (const [index, block] of blocks.entries()) {
			if (!areWider[index]) {
				// As measured: another block inside may have tried others meanwhile.
				setImportant(block, marginsOf(...(margins[index] ?? [0, 0])));
			}
		}
		return areWider[0] ?? false;
	}
}

/** From the inside out, as far as their margins take room from the element. */
function findBlocksAround(element: HTMLElement): HTMLElement[] {
	const blocks: HTMLElement[] = [];
	for (let node: Node | null = element; isHtmlElement(node) && localNameOf(node) !== "body"; ) {
		const style = computedStyleOf(node);
		if (!isPlainBlock(style) || style.cssFloat !== "none") {
			break;
		}
		blocks.push(node);
		node = parentOf(node);
	}
	return blocks;
}

function isPlainBlock({ display, overflowX, position }: CSSStyleDeclaration): boolean {
	return display === "block" && overflowX === "visible" && position === "static";
}

function marginsOf(left: number, right: number): StyleValues {
	return { "margin-left": `${left}px`, "margin-right": `${right}px` };
}
