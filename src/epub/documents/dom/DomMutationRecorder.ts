import {
	createHtmlElement,
	createText,
	firstChildOf,
	insertNode,
	nextSiblingOf,
	ownerDocumentOf,
	parentOf,
	previousSiblingOf,
	removeNode,
} from "../../../core/dom/documentMembers.ts";
import { InternalError } from "../../../core/errors/InternalError.ts";
import { type DomMutationRecord, DomMutationType } from "../../contracts.ts";
import { nodePathFromContentRoot } from "./domPositions.ts";

const textNode = 3;

interface KnownIndex {
	child: Node;
	index: number;
}

/**
 * Changes a document and notes every change, so that positions can be carried from the document as the
 * publication has it to the changed one and back. Changes in the head move no position and leave no note.
 */
export class DomMutationRecorder {
	readonly #records: DomMutationRecord[] = [];
	// Documents are changed from front to back: counting on from the last known child keeps a long list of
	// siblings from being counted anew for each change.
	readonly #knownIndexes = new WeakMap<Node, KnownIndex>();

	/** The list itself: it grows with each change. */
	getRecords(): readonly DomMutationRecord[] {
		return this.#records;
	}

	append(node: Node, parent: Node): void {
		this.#insert(node, parent, null);
	}

	prepend(node: Node, parent: Node): void {
		this.#insert(node, parent, firstChildOf(parent));
	}

	insertBefore(node: Node, reference: Node): void {
		this.#insert(node, this.#parentOf(reference), reference);
	}

	/** For embedders. */
	replace(newNode: Node, oldNode: Node): void {
		const parent = this.#parentOf(oldNode);
		this.#record(DomMutationType.REPLACE, oldNode);
		const index = this.#indexOf(oldNode, parent);
		insertNode(parent, newNode, oldNode);
		removeNode(oldNode);
		this.#knownIndexes.set(parent, { child: newNode, index });
	}

	/** Texts that become neighbours are joined, as they will be when the document is written and read again. */
	remove(node: Node): void {
		const previous = previousSiblingOf(node);
		const next = nextSiblingOf(node);
		this.#remove(node);
		let earlier = previous;
		while (earlier && next && isPlainText(earlier) && isPlainText(next)) {
			const beforeIt = previousSiblingOf(earlier);
			next.data = earlier.data + next.data;
			this.#remove(earlier, earlier.data.length);
			earlier = beforeIt;
		}
	}

	/** Puts each piece of a text into an element of its own. */
	splitText(text: Text, pieceLengths: readonly number[], elementName: string): void {
		const parent = this.#parentOf(text);
		const document = ownerDocumentOf(text);
		if (!document) {
			return;
		}
		this.#record(DomMutationType.TEXT_SPLIT, text, { pieceLengths });
		const firstIndex = this.#indexOf(text, parent);
		let start = 0;
		for (const length of pieceLengths) {
			const piece = createHtmlElement(document, elementName);
			insertNode(piece, createText(document, text.data.slice(start, start + length)), null);
			insertNode(parent, piece, text);
			start += length;
		}
		const lastPiece = previousSiblingOf(text);
		removeNode(text);
		if (lastPiece) {
			this.#knownIndexes.set(parent, { child: lastPiece, index: firstIndex + pieceLengths.length - 1 });
		}
	}

	/** Puts siblings that follow each other into a new element. */
	wrap(nodes: readonly Node[], elementName: string): Element | null {
		const [first] = nodes;
		const document = first && ownerDocumentOf(first);
		if (!document) {
			return null;
		}
		const parent = this.#parentOf(first);
		this.#record(DomMutationType.WRAP, first, { wrappedNodes: nodes.length });
		const index = this.#indexOf(first, parent);
		const wrapper = createHtmlElement(document, elementName);
		insertNode(parent, wrapper, first);
		for (const node of nodes) {
			insertNode(wrapper, node, null);
		}
		this.#knownIndexes.set(parent, { child: wrapper, index });
		return wrapper;
	}

	#insert(node: Node, parent: Node, reference: Node | null): void {
		const index = reference && this.#indexOf(reference, parent);
		insertNode(parent, node, reference);
		if (index !== null) {
			this.#knownIndexes.set(parent, { child: node, index });
		}
		this.#record(DomMutationType.INSERT, node);
	}

	#remove(node: Node, mergedLength?: number): void {
		const parent = parentOf(node);
		if (!parent) {
			return;
		}
		this.#record(DomMutationType.REMOVE, node, mergedLength === undefined ? {} : { mergedLength });
		const index = this.#indexOf(node, parent);
		const previous = previousSiblingOf(node);
		removeNode(node);
		if (previous) {
			this.#knownIndexes.set(parent, { child: previous, index: index - 1 });
		} else {
			this.#knownIndexes.delete(parent);
		}
	}

	#record(type: DomMutationType, node: Node, details: Partial<DomMutationRecord> = {}): void {
		const parent = this.#parentOf(node);
		const path = nodePathFromContentRoot(parent, (child, container) => this.#indexOf(child, container));
		if (path) {
			this.#records.push({ type, path, containerType: 1, offset: this.#indexOf(node, parent), ...details });
		}
	}

	#indexOf(node: Node, parent: Node): number {
		const known = this.#knownIndexes.get(parent);
		let index = 0;
		let current: Node | null = node;
		while (current && current !== known?.child) {
			current = previousSiblingOf(current);
			index++;
		}
		// Without a known child before it, the node itself was counted too.
		const result = current && known ? known.index + index : index - 1;
		this.#knownIndexes.set(parent, { child: node, index: result });
		return result;
	}

	#parentOf(node: Node): Node {
		const parent = parentOf(node);
		if (!parent) {
			throw new InternalError("DomMutationRecorder: Node not attached to container");
		}
		return parent;
	}
}

/** CDATA sections stay nodes of their own. */
function isPlainText(node: Node): node is Text {
	return node.nodeType === textNode;
}
