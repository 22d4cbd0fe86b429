import { childIndexOf } from "../../../../core/dom/childIndexOf.ts";
import {
	countAll,
	getAttribute,
	isElement,
	parentOf,
	textContentOf,
} from "../../../../core/dom/documentMembers.ts";
import { firstVisibleChild, nextVisibleSibling, previousVisibleSibling } from "../dom/domSteps.ts";

/** In letters, with a word such as "Page" before it. */
const longestPageNumber = 20;

/** A place in the document: between the children of an element, or inside a text. */
export interface BreakPlace {
	container: Node;
	offset: number;
}

/**
 * Climbs to the outermost ancestor that starts with the node, so that a page ends before a whole section and
 * not before its first paragraph. Null at the root: nothing visible stands before the node.
 */
export function climbToStart(node: Node, root: Node): Node | null {
	return climb(node, root, previousVisibleSibling);
}

/** Also takes in the numbers of printed pages before the node: they name what follows them. */
export function climbToNumberedStart(node: Node, root: Node): Node | null {
	let start = climbToStart(node, root);
	let before = start && previousVisibleSibling(start);
	while (before && isPageNumber(before)) {
		start = climbToStart(before, root);
		before = start && previousVisibleSibling(start);
	}
	return start;
}

/** Whether the node shows nothing but the number of a printed page. */
export function isPageNumber(node: Node): boolean {
	for (let only: Node | null = node; isElement(only); ) {
		if (/\bpagebreak\b/.test(`${getAttribute(only, "epub:type")} ${getAttribute(only, "role")}`)) {
			// Some books name the whole page so.
			const text = textContentOf(only)?.trim() ?? "";
			return text.length <= longestPageNumber && countAll(only, "img, svg") === 0;
		}
		const child: Node | null = firstVisibleChild(only);
		only = child && !nextVisibleSibling(child) ? child : null;
	}
	return false;
}

/** The mirror of `climbToStart`: the outermost ancestor that ends with the node. */
export function climbToEnd(node: Node, root: Node): Node | null {
	return climb(node, root, nextVisibleSibling);
}

export function placeBefore(node: Node): BreakPlace | null {
	const container = parentOf(node);
	return container && { container, offset: childIndexOf(node) };
}

export function placeAfter(node: Node): BreakPlace | null {
	const container = parentOf(node);
	return container && { container, offset: childIndexOf(node) + 1 };
}

function climb(node: Node, root: Node, findSibling: (node: Node) => Node | null): Node | null {
	for (let step: Node | null = node; step && step !== root; step = parentOf(step)) {
		if (findSibling(step)) {
			return step;
		}
	}
	return null;
}
