/** The selected words, without the line breaks and gaps that the file has between its runs of text. */
export function getSelectionText(range: Range): string {
	const { startContainer, startOffset, endContainer, endOffset } = range;
	const root = range.commonAncestorContainer;
	if (root.nodeType === 3) {
		return (root.nodeValue ?? "").slice(startOffset, endOffset).trim();
	}
	const walker = root.ownerDocument?.createTreeWalker(root, NodeFilter.SHOW_TEXT);
	const texts: string[] = [];
	for (let node = walker?.nextNode(); node; node = walker?.nextNode()) {
		if (range.intersectsNode(node) && !isTouchedOnly(range, node)) {
			const text = node.nodeValue ?? "";
			const start = node === startContainer ? startOffset : 0;
			const end = node === endContainer ? endOffset : text.length;
			texts.push(text.slice(start, end).trim());
		}
	}
	return texts.join(" ");
}

/** A range that begins or ends between elements also meets the text beside it, without covering any of it. */
function isTouchedOnly(range: Range, node: Node): boolean {
	if (node === range.startContainer || node === range.endContainer) {
		return false;
	}
	const length = node.nodeValue?.length ?? 0;
	return range.comparePoint(node, 0) !== 0 || range.comparePoint(node, length) !== 0;
}
