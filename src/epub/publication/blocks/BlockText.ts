import { binarySearch } from "../../../core/collections/binarySearch.ts";
import { isText } from "../../../core/dom/documentMembers.ts";
import type { DomPosition } from "../../contracts.ts";
import { compareNodePaths, type NodePath, walkNodes } from "./nodePaths.ts";

interface TextPiece {
	readonly path: NodePath;
	/** In the text of the block. */
	readonly start: number;
}

/** What a block reads, and where in the document each character stands. */
export class BlockText {
	readonly content: string;
	readonly #pieces: TextPiece[] = [];

	constructor(first: Node, firstPath: NodePath, last: Node) {
		let content = "";
		walkNodes(first, firstPath, last, (node, path) => {
			if (isText(node) && node.data) {
				this.#pieces.push({ path: [...path], start: content.length });
				content += node.data;
			}
		});
		this.content = content;
	}

	/** The place before a character, counted from the document element; null behind the text. */
	findCharacter(index: number): DomPosition | null {
		if (index >= this.content.length) {
			return null;
		}
		const piece = this.#pieces[binarySearch(this.#pieces.length, (i) => index - this.#getStart(i), "before")];
		return piece ? { path: piece.path, offset: index - piece.start } : null;
	}

	/** Counts up to a place inside a text or, with 0 as `offset`, before any node. */
	countCharactersBefore(path: NodePath, offset: number): number {
		const order = (index: number) => compareNodePaths(path, this.#pieces[index]?.path ?? []);
		const index = binarySearch(this.#pieces.length, order, "before");
		if (index < 0) {
			return 0;
		}
		return order(index) === 0 ? this.#getStart(index) + offset : this.#getStart(index + 1);
	}

	#getStart(index: number): number {
		return this.#pieces[index]?.start ?? this.content.length;
	}
}
