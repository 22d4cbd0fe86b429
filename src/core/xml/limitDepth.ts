import {
	clearChildren,
	firstElementChildOf,
	insertNode,
	isElement,
	parentOf,
} from "../dom/documentMembers.ts";

/** Half of what HTML parsers allow. Some 400 floats or inline blocks inside each other crash the web view. */
const maxDepth = 256;
/** Books go no deeper than 25, and formulas that are written in HTML a little more. */
const usualDepth = 60;
/** Of all elements together, beyond the usual depth. Whoever lays a text out goes through them again and again. */
const unusualAncestors = 1_000_000;

/** Lifts what is nested deeper up to the last level allowed: the texts, and the elements that hold no others. */
export function limitDepth(document: Document): void {
	const elements = Document.prototype.getElementsByTagName.call(document, "*");
	if (!isDeep(elements, usualDepth)) {
		return;
	}
	const levels = findLevels(elements);
	const deepElements = Array.from(levels.values()).filter((level) => level > usualDepth).length;
	const lastLevel = Math.min(maxDepth, usualDepth + Math.floor(unusualAncestors / deepElements));
	for (const [element, level] of levels) {
		if (level === lastLevel - 1 && firstElementChildOf(element)) {
			flatten(element);
		}
	}
}

/** Surely for all that are nested so deeply, maybe for those with half of it. */
export function isDeep(elements: HTMLCollectionOf<Element>, depth = maxDepth): boolean {
	const distance = depth / 2;
	// No element lies more than one level deeper than the one before it, so a few of them tell enough.
	for (let index = 0; index < elements.length; index += distance) {
		if (isDeeperThan(distance, elements[index])) {
			return true;
		}
	}
	return false;
}

function isDeeperThan(depth: number, element: Element | undefined): boolean {
	let ancestor: Node | null | undefined = element;
	for (let level = 0; level < depth && ancestor; level++) {
		ancestor = parentOf(ancestor);
	}
	return isElement(ancestor);
}

function findLevels(elements: HTMLCollectionOf<Element>): Map<Element, number> {
	const levels = new Map<Element, number>();
	for (const element of Array.from(elements)) {
		levels.set(element, (levels.get(parentOf(element) as Element) ?? 0) + 1);
	}
	return levels;
}

function flatten(element: Element): void {
	const walker = document.createTreeWalker(element, NodeFilter.SHOW_ALL, (node) =>
		isInnermost(node) ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP,
	);
	const innermost: Node[] = [];
	while (walker.nextNode()) {
		innermost.push(walker.currentNode);
	}
	clearChildren(element);
	for (const node of innermost) {
		insertNode(element, node, null);
	}
}

function isInnermost(node: Node): boolean {
	if (isElement(node)) {
		return !firstElementChildOf(node);
	}
	const parent = parentOf(node);
	return isElement(parent) && firstElementChildOf(parent) !== null;
}
