/*
 * Reads text by walking the nodes in document order from the boundaries of a DOM range: through
 * it, onward from its end, or backward from its start. Text directly inside elements that aren't
 * displayed is skipped, and the two methods with a length stop walking once they have enough.
 * Without a range the result is an empty string.
 */
import {
	isElement,
	isText,
	lastChildOf,
	localNameOf,
	ownerDocumentOf,
	parentOf,
	rootOf,
} from "../../../core/dom/documentMembers.ts";
import type { IContentResolver } from "../../../engine/contracts/content.ts";
import { undisplayedElements } from "../../documents/dom/undisplayedElements.ts";
import { childAt, nextNode, nodeAfter, previousNode } from "../../documents/geometry/nodeOrder.ts";

/** Gives the text of a range and around it, with each run of white space as one space. */
export class EpubContentResolver implements IContentResolver {
	readonly #range: Range | null;

	constructor(range: Range | null) {
		this.#range = range;
	}

	getTextContent(): string {
		if (!this.#range) {
			return "";
		}
		const { endContainer, endOffset, startContainer, startOffset } = this.#range;
		const root = getRoot(startContainer);
		// The first node past the end, where the walk stops. If the end is inside a text node,
		// that node still has to be visited, so the stop comes after it.
		const behind = childAt(endContainer, endOffset) ?? nodeAfter(endContainer, root);
		let node = isText(startContainer)
			? startContainer
			: (childAt(startContainer, startOffset) ?? nodeAfter(startContainer, root));
		let text = "";
		while (node && node !== behind) {
			if (isReadableText(node)) {
				// Only the boundary nodes are cut. With both ends in one text node, offsets 2 and
				// 5 take slice(2, 5).
				const end = node === endContainer ? endOffset : node.data.length;
				text += node.data.slice(node === startContainer ? startOffset : 0, end);
			}
			node = nextNode(node, root);
		}
		// Collapsed after joining, so white space that runs across nodes becomes one space too.
		return collapseWhitespace(text);
	}

	getTextContentAfter(maxLength: number): string {
		if (!this.#range) {
			return "";
		}
		const { endContainer: container, endOffset: offset } = this.#range;
		const root = getRoot(container);
		const ownText = isText(container) ? container.data.slice(offset) : "";
		let text = collapseWhitespace(ownText).slice(0, maxLength);
		let node = childAt(container, offset) ?? nodeAfter(container, root);
		while (node && text.length < maxLength) {
			if (isReadableText(node)) {
				const more = collapseWhitespace(node.data).slice(0, maxLength - text.length);
				text += text.endsWith(" ") && more.startsWith(" ") ? more.slice(1) : more;
			}
			node = nextNode(node, root);
		}
		// Half of a character would make the message to the host unreadable.
		return text.replace(/[\uD800-\uDBFF]$/, "");
	}

	getTextContentBefore(maxLength: number): string {
		if (!this.#range) {
			return "";
		}
		const { startContainer: container, startOffset: offset } = this.#range;
		const root = getRoot(container);
		const ownText = isText(container) ? container.data.slice(0, offset) : "";
		let text = takeLast(collapseWhitespace(ownText), maxLength);
		const child = childAt(container, offset - 1);
		// Going backward, the nearest text is in the deepest last node of the child before the
		// boundary, not in the child itself.
		let node = child ? getLastInside(child) : previousNode(container, root);
		while (node && text.length < maxLength) {
			if (isReadableText(node)) {
				const more = takeLast(collapseWhitespace(node.data), maxLength - text.length);
				text = (text.startsWith(" ") && more.endsWith(" ") ? more.slice(0, -1) : more) + text;
			}
			node = previousNode(node, root);
		}
		// The cut is at the front here, so a split character leaves its second half there.
		return text.replace(/^[\uDC00-\uDFFF]/, "");
	}
}

function collapseWhitespace(text: string): string {
	return text.replace(/\s+/g, " ");
}

function takeLast(text: string, length: number): string {
	// A plain slice(-length) would give the whole text for length 0. Here "abc" with 0 gives
	// slice(3), which is empty, and with 5 gives slice(0), which is all of it.
	return text.slice(Math.max(text.length - length, 0));
}

function isReadableText(node: Node): node is Text {
	const parent = isText(node) ? parentOf(node) : null;
	return parent !== null && !(isElement(parent) && undisplayedElements.has(localNameOf(parent)));
}

function getRoot(node: Node): Node {
	const document = ownerDocumentOf(node);
	return (document && rootOf(document)) ?? node;
}

function getLastInside(node: Node): Node {
	let last = node;
	for (let child = lastChildOf(last); child; child = lastChildOf(child)) {
		last = child;
	}
	return last;
}
