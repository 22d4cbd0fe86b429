interface Level<Node> {
	siblings: readonly Node[];
	index: number;
}

/** Walks a forest, each node before its children. */
export class TreeNodeWalker<Node> {
	readonly #childrenFunction: ((node: Node) => readonly Node[]) | undefined;
	/** From the roots down to the current node; empty at the end. */
	readonly #levels: Level<Node>[] = [];

	/** Without a function for the children, nodes must have `getChildren`. */
	constructor(roots: readonly Node[], childrenFunction?: (node: Node) => readonly Node[]) {
		this.#childrenFunction = childrenFunction;
		if (roots.length) {
			this.#levels.push({ siblings: roots, index: 0 });
		}
	}

	hasNext(): boolean {
		return this.#levels.length > 0;
	}

	next(): Node {
		if (!this.hasNext()) {
			throw new Error("TREE_NODE_WALKER_ALREADY_AT_END");
		}
		const node = this.#getCurrent() as Node;
		const children = this.getChildren(node);
		if (children.length) {
			this.#levels.push({ siblings: children, index: 0 });
		} else {
			this.#moveToNextSibling();
		}
		return node;
	}

	/** The given node comes next, or nothing when it isn't met. For embedders. */
	advanceToNode(node: Node): void {
		while (this.hasNext() && this.#getCurrent() !== node) {
			this.next();
		}
	}

	getChildren(node: Node): readonly Node[] {
		return this.#childrenFunction
			? this.#childrenFunction(node)
			: (node as { getChildren(): readonly Node[] }).getChildren();
	}

	#getCurrent(): Node | undefined {
		const level = this.#levels[this.#levels.length - 1];
		return level?.siblings[level.index];
	}

	/** Of the current node, or of its nearest ancestor that has one. */
	#moveToNextSibling(): void {
		for (let level = this.#levels.pop(); level; level = this.#levels.pop()) {
			const index = level.index + 1;
			if (index < level.siblings.length) {
				this.#levels.push({ siblings: level.siblings, index });
				return;
			}
		}
	}
}
