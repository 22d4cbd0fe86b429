import type { IEpubCfiRootNode } from "./syntaxTree.ts";

export class EpubCfiUtils {
	/** A deep copy without the parser's errors. */
	static copyRootNode(root: IEpubCfiRootNode): IEpubCfiRootNode {
		return copyTree({ ...root, errors: [] });
	}
}

/** Copies records, lists and plain values. */
function copyTree<Tree>(tree: Tree): Tree {
	if (Array.isArray(tree)) {
		return tree.map(copyTree) as Tree;
	}
	if (typeof tree === "object" && tree !== null) {
		return Object.fromEntries(Object.entries(tree).map(([name, value]) => [name, copyTree(value)])) as Tree;
	}
	return tree;
}
