import { firstChildOf, isElement, isText, localNameOf } from "../../../core/dom/documentMembers.ts";
import { isNonBlankText } from "../../../core/text/whitespace.ts";
import { childAt, nextNode, nodeAfter } from "../../documents/geometry/nodeOrder.ts";

const visibleElements: ReadonlySet<string> = new Set(["audio", "iframe", "img", "picture", "video"]);

/** The first text, picture or the like; null when there are only blanks. */
export function findVisibleContent(contentRoot: Element): Node | null {
	let node: Node | null = firstChildOf(contentRoot);
	while (node && !isVisibleContent(node)) {
		node = nextNode(node, contentRoot);
	}
	return node;
}

/** Whether only blanks stand before a point. A text that begins at the point counts, too. */
export function isAtContentStart(contentRoot: Element, container: Node, offset: number): boolean {
	if (isText(container)) {
		const textBefore = container.data.slice(0, offset);
		return (
			!isNonBlankText(textBefore) && noVisibleContentUpTo(firstChildOf(contentRoot), container, contentRoot)
		);
	}
	return noVisibleContentUpTo(firstChildOf(contentRoot), childAt(container, offset), contentRoot);
}

/** Whether only blanks stand between a point and an element behind it. */
export function isBlankBetween(
	container: Node,
	offset: number,
	element: Element,
	contentRoot: Element,
): boolean {
	if (isText(container) && isNonBlankText(container.data.slice(offset))) {
		return false;
	}
	const first = childAt(container, offset) ?? nodeAfter(container, contentRoot);
	return noVisibleContentUpTo(first, element, contentRoot);
}

/** The last node counts itself, but not what is in it. Without one all that follows counts. */
function noVisibleContentUpTo(first: Node | null, last: Node | null, contentRoot: Element): boolean {
	for (let node = first; node; node = nextNode(node, contentRoot)) {
		if (isVisibleContent(node)) {
			return false;
		}
		if (node === last) {
			return true;
		}
	}
	return true;
}

function isVisibleContent(node: Node): boolean {
	return isText(node) ? isNonBlankText(node.data) : isElement(node) && visibleElements.has(localNameOf(node));
}
