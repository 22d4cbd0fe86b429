/*
 * Builds the syntax tree of a CFI step by step. Callers append one element for each document on
 * the way, and finish with a position, a range or an indirection. All methods work on the same
 * root: its parent path holds the common way, and a range adds two paths that go on from there.
 * Once these are set, the parent path can't be extended until the range is collapsed.
 */
import { createElementSteps, createNodeSteps, createPosition } from "./domSteps.ts";
import { EpubCfiError, EpubCfiErrorType } from "./EpubCfiError.ts";
import { EpubCfiStringifier } from "./EpubCfiStringifier.ts";
import {
	createPathNode,
	createRootNode,
	createStartStep,
	type EpubCfiStepNode,
	type IEpubCfiPathNode,
	type IEpubCfiRootNode,
} from "./syntaxTree.ts";

/** Makes a CFI from places in documents, beginning with the package document. */
export class EpubCfiBuilder {
	readonly #root: IEpubCfiRootNode;

	/** A given tree is changed in place. */
	constructor(root: IEpubCfiRootNode = createRootNode()) {
		this.#root = root;
	}

	/** Goes on to an element, in the document that the last element refers to. */
	appendLocalPathTo(element: Element): void {
		this.#refuseRange();
		appendSteps(this.#getParentPath(), createElementSteps(element));
	}

	appendTerminalDomPosition(node: Node, offset: number): void {
		this.#refuseRange();
		appendPosition(this.#getParentPath(), node, Math.round(offset));
	}

	appendTerminalDomRange(range: AbstractRange & { commonAncestorContainer: Node }): void {
		const parentPath = this.#getParentPath();
		// A collapsed range is a single point, so it goes into the parent path and no range paths
		// are made.
		if (range.collapsed) {
			appendPosition(parentPath, range.startContainer, range.startOffset);
			return;
		}
		this.#refuseRange();
		const ancestor = range.commonAncestorContainer;
		const startPath = createPathNode();
		const endPath = createPathNode();
		this.#root.rangeStartPath = startPath;
		this.#root.rangeEndPath = endPath;
		// Both ends are described from the common ancestor on, because the parent path already
		// leads to that node. Steps from the document's root would repeat this part.
		appendPosition(startPath, range.startContainer, range.startOffset, ancestor);
		appendPosition(endPath, range.endContainer, range.endOffset, ancestor);
		appendSteps(parentPath, createNodeSteps(ancestor));
	}

	/** Goes on to the start of the document that the last element refers to. */
	appendTerminalIndirection(): void {
		this.#refuseRange();
		this.#getParentPath().localPaths.push({
			type: "LOCAL_PATH",
			steps: [createStartStep()],
			indirection: true,
		});
	}

	collapseToEnd(): void {
		this.#collapseTo(this.#root.rangeEndPath);
	}

	collapseToStart(): void {
		this.#collapseTo(this.#root.rangeStartPath);
	}

	/**
	 * The live tree and not a copy: later calls on the builder change it.
	 */
	getEpubCfiRootNode(): IEpubCfiRootNode {
		return this.#root;
	}

	/** Puts an element in front, whose document is referred to by the path so far. For embedders. */
	prependLocalPathTo(element: Element): void {
		const { localPaths } = this.#getParentPath();
		const [first] = localPaths;
		// What used to come first now lies in a document that the new element refers to, so it has
		// to be marked before the new path takes its place at the front.
		if (first) {
			first.indirection = true;
		}
		localPaths.unshift({ type: "LOCAL_PATH", steps: createElementSteps(element), indirection: false });
	}

	/** For embedders. */
	toString(): string {
		return EpubCfiStringifier.stringifyRootNode(this.#root);
	}

	#getParentPath(): IEpubCfiPathNode {
		this.#root.parentPath ??= createPathNode();
		return this.#root.parentPath;
	}

	#refuseRange(): void {
		// Both ends go on from the parent path, so a longer one would move them to another place.
		if (this.#root.rangeStartPath || this.#root.rangeEndPath) {
			throw new EpubCfiError(EpubCfiErrorType.RANGE_PATHS_ALREADY_SET);
		}
	}

	#collapseTo(rangePath: IEpubCfiPathNode | null): void {
		// Without a range there is nothing to collapse, and the tree stays as it is.
		if (!rangePath) {
			return;
		}
		this.#root.rangeStartPath = null;
		this.#root.rangeEndPath = null;
		const parentPath = this.#getParentPath();
		const last = parentPath.localPaths[parentPath.localPaths.length - 1];
		const [first, ...others] = rangePath.localPaths;
		// The end begins in the same document in which the parent path stops, so its steps join
		// the last local path. A parent of /4/2 with a start of /2/1:3 becomes /4/2/2/1:3. A
		// separate local path is right only behind an indirection, or when there is none to join.
		if (first && last && !first.indirection) {
			last.steps.push(...first.steps);
			parentPath.localPaths.push(...others);
		} else {
			parentPath.localPaths.push(...rangePath.localPaths);
		}
		// Taken over even if the range path had no steps, since the offset alone may tell the ends
		// apart.
		parentPath.offset = rangePath.offset;
	}
}

function appendPosition(path: IEpubCfiPathNode, container: Node, offset: number, ancestor?: Node): void {
	const position = createPosition(container, offset, ancestor);
	// An empty local path would make the next one count as an indirection.
	if (position.steps.length > 0) {
		appendSteps(path, position.steps);
	}
	path.offset = position.offset;
}

function appendSteps(path: IEpubCfiPathNode, steps: EpubCfiStepNode[]): void {
	// The first local path starts in the package document or, in a range, at the common ancestor.
	// Each later one begins in a document that the path before it refers to.
	path.localPaths.push({ type: "LOCAL_PATH", steps, indirection: path.localPaths.length > 0 });
}
