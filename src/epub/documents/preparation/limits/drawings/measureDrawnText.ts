import { textContentOf } from "../../../../../core/dom/documentMembers.ts";

const longText = 200;
const costOfPair = 0.05;

/** In letters. WebKit places those of one node in a drawing in a time that grows with the square of their number. */
export function measureDrawnText(text: Element): number {
	const { length } = textContentOf(text) ?? "";
	if (length < longText) {
		return length;
	}
	const nodes = document.createTreeWalker(text, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_CDATA_SECTION);
	let sum = length;
	while (nodes.nextNode()) {
		const { data } = nodes.currentNode as Text;
		sum += data.length < longText ? 0 : data.length ** 2 * costOfPair;
	}
	return sum;
}
