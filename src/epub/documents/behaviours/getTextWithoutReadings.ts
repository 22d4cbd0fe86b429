import { findAll, isElement, isText, parentOf } from "../../../core/dom/documentMembers.ts";
import { getSelectedText } from "../../../engine/input/copiedText.ts";
import { nextNode, nodeAtPoint } from "../geometry/nodeOrder.ts";

interface Part {
	letters: string;
	isReading: boolean;
}

/**
 * The selected text without the readings over its words, which would stand between them. Styles that keep readings out of
 * selections would keep readers from selecting a word by its reading.
 */
export function getTextWithoutReadings(selection: Selection): string {
	const text = getSelectedText(selection);
	const parts = selection.rangeCount === 0 ? [] : findParts(selection.getRangeAt(0));
	if (parts.every(({ isReading }) => isReading)) {
		return text;
	}
	let result = "";
	let end = 0;
	for (const { letters, isReading } of parts) {
		for (const letter of letters) {
			const start = end;
			end = text.indexOf(letter, start);
			if (end < 0 || /\S/.test(text.slice(start, end))) {
				// Browsers write some texts in other letters, or leave them out.
				return text;
			}
			result += text.slice(start, end) + (isReading ? "" : letter);
			end += letter.length;
		}
	}
	return result + text.slice(end);
}

/** None where no word has a reading. */
function findParts(range: Range): Part[] {
	const { commonAncestorContainer: root, endContainer, endOffset, startContainer, startOffset } = range;
	const parts: Part[] = [];
	if (!isElement(root) || findAll(root, "rt").length === 0) {
		return parts;
	}
	let node: Node | null = nodeAtPoint({ node: startContainer, offset: startOffset });
	while (node && range.comparePoint(node, 0) <= 0) {
		const parent = parentOf(node);
		// Brackets around readings are for browsers that can't put them over the words.
		if (isText(node) && isElement(parent) && !isWithin(parent, "rp") && range.intersectsNode(node)) {
			const end = node === endContainer ? endOffset : node.data.length;
			const data = node.data.slice(node === startContainer ? startOffset : 0, end);
			parts.push({ letters: data.replace(/\s+/g, ""), isReading: isWithin(parent, "rt") });
		}
		node = nextNode(node, root);
	}
	return parts;
}

function isWithin(element: Element, selector: string): boolean {
	return Element.prototype.closest.call(element, selector) !== null;
}
