interface SelectedPart {
	node: Node;
	start: number;
	end: number;
}

/** The selected words, without the line breaks and gaps that the file has between its runs of text. */
export function getSelectionText(range: Range): string {
	return findSelectedParts(range)
		.map(({ node, start, end }) => (node.nodeValue ?? "").slice(start, end).trim())
		.join(" ");
}

/**
 * The box around the selected words; null without any. The range itself may hold an element as large as the page, which
 * keeps the selection in place.
 */
export function measureSelectedText(range: Range): DOMRect | null {
	const part = range.cloneRange();
	const boxes = findSelectedParts(range)
		.filter(({ start, end }) => start < end)
		.map(({ node, start, end }) => {
			part.setStart(node, start);
			part.setEnd(node, end);
			return part.getBoundingClientRect();
		});
	if (boxes.length === 0) {
		return null;
	}
	const left = Math.min(...boxes.map((box) => box.left));
	const top = Math.min(...boxes.map((box) => box.top));
	const right = Math.max(...boxes.map((box) => box.right));
	const bottom = Math.max(...boxes.map((box) => box.bottom));
	return new DOMRect(left, top, right - left, bottom - top);
}

function findSelectedParts(range: Range): SelectedPart[] {
	const { startContainer, startOffset, endContainer, endOffset } = range;
	const root = range.commonAncestorContainer;
	if (root.nodeType === 3) {
		return [{ node: root, start: startOffset, end: endOffset }];
	}
	const walker = root.ownerDocument?.createTreeWalker(root, NodeFilter.SHOW_TEXT);
	const parts: SelectedPart[] = [];
	for (let node = walker?.nextNode(); node; node = walker?.nextNode()) {
		if (range.intersectsNode(node) && !isTouchedOnly(range, node)) {
			parts.push({
				node,
				start: node === startContainer ? startOffset : 0,
				end: node === endContainer ? endOffset : (node.nodeValue?.length ?? 0),
			});
		}
	}
	return parts;
}

/** A range that begins or ends between elements also meets the text beside it, without covering any of it. */
function isTouchedOnly(range: Range, node: Node): boolean {
	if (node === range.startContainer || node === range.endContainer) {
		return false;
	}
	const length = node.nodeValue?.length ?? 0;
	return range.comparePoint(node, 0) !== 0 || range.comparePoint(node, length) !== 0;
}
