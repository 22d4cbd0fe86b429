import { findTexts, textContentOf } from "../../../../../core/dom/documentMembers.ts";

const longText = 200;
const costOfPair = 0.05;

/** In letters. WebKit places those of one node in a drawing in a time that grows with the square of their number. */
export function measureDrawnText(text: Element): number {
	const { length } = textContentOf(text) ?? "";
	if (length < longText) {
		return length;
	}
	let sum = length;
	for (const { data } of findTexts(text)) {
		sum += data.length < longText ? 0 : data.length ** 2 * costOfPair;
	}
	return sum;
}
