import { binarySearch } from "../../core/collections/binarySearch.ts";
import { goesOnWithoutBlank } from "../blocks/unspacedScripts.ts";
import { type PdfRect, unite } from "../PdfFragmentSelector.ts";

interface SelectedPart {
	node: Node;
	start: number;
	end: number;
}

/** The selected words. Files often draw a word in pieces, and lines without the blanks between them. */
export function getSelectionText(range: Range): string {
	let text = "";
	let previous: Node | null = null;
	for (const { node, start, end } of findSelectedParts(range)) {
		const separator = previous && isApart(previous, node) ? " " : "";
		text += separator + (node.nodeValue ?? "").slice(start, end);
		previous = node;
	}
	return text.replace(/\s+/g, " ").trim();
}

/** Whether a line ends between two texts, or a reader sees a gap. */
function isApart({ parentElement: first }: Node, { parentElement: second }: Node): boolean {
	if (!first || !second) {
		return true;
	}
	for (let next = first.nextElementSibling; next && next !== second; next = next.nextElementSibling) {
		if (next.localName === "br") {
			return !goesOnWithoutBlank(first.textContent ?? "", second.textContent ?? "");
		}
	}
	const here = first.getBoundingClientRect();
	const there = second.getBoundingClientRect();
	const across = Math.max(there.left - here.right, here.left - there.right);
	const down = Math.max(there.top - here.bottom, here.top - there.bottom);
	// Lines may run in any direction.
	const lineHeight = Math.max(Math.min(here.width, here.height), Math.min(there.width, there.height));
	return Math.max(across, down) > lineHeight / 2;
}

/**
 * A box around the selected words, or one for each column: those above and beside the words before them begin another. Empty
 * without any. The range itself may hold an element as large as the page, which keeps the selection in place.
 */
export function measureSelectedColumns(range: Range): PdfRect[] {
	const part = range.cloneRange();
	const columns: PdfRect[] = [];
	let top = Number.NEGATIVE_INFINITY;
	for (const { node, start, end } of findSelectedParts(range)) {
		if (start < end) {
			part.setStart(node, start);
			part.setEnd(node, end);
			const box = part.getBoundingClientRect();
			const column = box.bottom > top ? columns.pop() : undefined;
			addColumn(columns, column ? unite(column, box) : box);
			top = box.top;
		}
	}
	return columns;
}

/** A heading over two columns takes them in, as a table does with its cells: marks would be darker where boxes overlap. */
function addColumn(columns: PdfRect[], column: PdfRect): void {
	const last = columns[columns.length - 1];
	if (last && !isBeside(last, column)) {
		columns.pop();
		addColumn(columns, unite(last, column));
	} else {
		columns.push(column);
	}
}

function isBeside(a: PdfRect, b: PdfRect): boolean {
	return a.x + a.width <= b.x || b.x + b.width <= a.x;
}

function findSelectedParts(range: Range): SelectedPart[] {
	const { startContainer, startOffset, endContainer, endOffset } = range;
	const root = range.commonAncestorContainer;
	if (root.nodeType === 3) {
		return [{ node: root, start: startOffset, end: endOffset }];
	}
	const texts: Node[] = [];
	const walker = root.ownerDocument?.createTreeWalker(root, NodeFilter.SHOW_TEXT);
	for (let node = walker?.nextNode(); node; node = walker?.nextNode()) {
		texts.push(node);
	}
	// Comparing a text with the range takes the longer the more texts there are.
	const findFirst = (isReached: (text: Node) => boolean) =>
		binarySearch(texts.length, (index) => (isReached(texts[index] ?? root) ? -1 : 1), "after");
	const first = findFirst((text) => range.comparePoint(text, getLength(text)) >= 0);
	const behindLast = findFirst((text) => range.comparePoint(text, 0) > 0);
	return texts.slice(first, behindLast).map((node) => ({
		node,
		start: node === startContainer ? startOffset : 0,
		end: node === endContainer ? endOffset : getLength(node),
	}));
}

function getLength(text: Node): number {
	return text.nodeValue?.length ?? 0;
}
