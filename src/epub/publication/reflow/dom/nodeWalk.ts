import {
	firstChildOf,
	isHtmlElement,
	isText,
	nextSiblingOf,
	nodeTypeOf,
	parentOf,
} from "../../../../core/dom/documentMembers.ts";

/** Callbacks of a walk. Those that answer a boolean unless said otherwise end the walk with true. */
export interface NodeVisitor {
	enterElement(element: HTMLElement): boolean;
	/** Whether the children of the element are walked. */
	descendInto(element: HTMLElement): boolean;
	leaveElement(element: HTMLElement, childrenWalked: boolean): boolean;
	visitText(text: Text): boolean;
	/** Elements of other namespaces, and whatever is neither an element, a text nor a comment. */
	visitOther(node: Node): boolean;
	/** The walk is past the node, which may now be replaced. */
	finishNode?(node: Node): void;
}

/**
 * Visits the nodes from `start` to the end of `end`, in document order and inside `root`. Books nest deeply
 * at times, so it loops where a recursion would exhaust the stack.
 */
export function walkNodes(visitor: NodeVisitor, start: Node, end: Node = start, root: Node = start): void {
	let node: Node = start;
	for (;;) {
		if (isHtmlElement(node)) {
			if (visitor.enterElement(node)) {
				return;
			}
			const childrenWalked = visitor.descendInto(node);
			const firstChild = childrenWalked ? firstChildOf(node) : null;
			if (firstChild) {
				node = firstChild;
				continue;
			}
			if (visitor.leaveElement(node, childrenWalked)) {
				return;
			}
		} else if (isText(node)) {
			if (visitor.visitText(node)) {
				return;
			}
		} else if (nodeTypeOf(node) !== Node.COMMENT_NODE && visitor.visitOther(node)) {
			return;
		}
		const next = stepOn(visitor, node, end, root);
		if (!next) {
			return;
		}
		node = next;
	}
}

/** Leaves the node, and the ancestors that end with it; null when the walk is over. */
function stepOn(visitor: NodeVisitor, visited: Node, end: Node, root: Node): Node | null {
	let node = visited;
	for (;;) {
		const next = nextSiblingOf(node);
		const parent = parentOf(node);
		const isLast = node === end || node === root;
		visitor.finishNode?.(node);
		if (isLast || !parent) {
			return null;
		}
		if (next) {
			return next;
		}
		if (isHtmlElement(parent) && visitor.leaveElement(parent, true)) {
			return null;
		}
		node = parent;
	}
}
