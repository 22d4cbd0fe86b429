/*
 * Finds the links and emphasised words of a text block and gives each as a range of character
 * offsets with its kept attributes. One walk over the nodes counts the characters and holds the
 * marks whose elements are still open. A mark gets its real end when the walk has left its
 * element.
 */
import { attributesOf, isElement, isText, localNameOf } from "../../../core/dom/documentMembers.ts";
import { ContentBlockMarkType } from "../../../core/readingsystem/contentBlockEnumerations.ts";
import type { ContentBlockAttribute, ContentBlockMark } from "../../../engine/contracts/content.ts";
import { isKeptAttribute } from "./blockElements.ts";
import { type NodePath, walkNodes } from "./nodePaths.ts";

const markTypes: ReadonlyMap<string, ContentBlockMarkType> = new Map([
	["a", ContentBlockMarkType.ANCHOR],
	["i", ContentBlockMarkType.EMPHASIS],
	["em", ContentBlockMarkType.EMPHASIS],
	["b", ContentBlockMarkType.STRONG],
	["strong", ContentBlockMarkType.STRONG],
]);

/** The links and emphasised words among the nodes of a text block. Marks come before those inside them. */
export function collectMarks(first: Node, firstPath: NodePath, last: Node): ContentBlockMark[] {
	const open: { depth: number; mark: ContentBlockMark }[] = [];
	const closed: ContentBlockMark[] = [];
	let offset = 0;
	const closeMarks = (depth: number): void => {
		for (let end = open[open.length - 1]; end && end.depth >= depth; end = open[open.length - 1]) {
			open.pop();
			closed.push({ ...end.mark, endOffset: offset });
		}
	};
	walkNodes(first, firstPath, last, (node, { length: depth }) => {
		// Has to come before the node's own text is counted. A node at depth 3 ends the open marks
		// at depth 3 or deeper, and its characters lie outside them.
		closeMarks(depth);
		if (isText(node)) {
			offset += node.data.length;
		} else if (isElement(node)) {
			const type = markTypes.get(localNameOf(node));
			if (type) {
				const attributes = getKeptAttributes(node);
				open.push({ depth, mark: { attributes, endOffset: offset, startOffset: offset, type } });
			}
		}
	});
	// No depth is below 0, so this ends whatever is still open after the last node.
	closeMarks(0);
	// Inner marks close first, so reversing puts outer ones ahead, and the stable sort keeps that
	// order for equal starts: an em that fills an a comes after it.
	return closed.reverse().sort((mark, other) => mark.startOffset - other.startOffset);
}

export function getKeptAttributes(element: Element): ContentBlockAttribute[] {
	return Array.from(attributesOf(element))
		.filter(({ name }) => isKeptAttribute(name))
		.map(({ localName, namespaceURI, prefix, value }) => ({ localName, namespaceURI, value, prefix }));
}
