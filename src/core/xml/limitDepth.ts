import {
	clearChildren,
	firstElementChildOf,
	insertNode,
	isElement,
	parentOf,
} from "../dom/documentMembers.ts";

/** Half of what HTML parsers allow. Some 400 floats or inline blocks inside each other crash the web view. */
const maxDepth = 256;
const distance = maxDepth / 2;

/** Lifts what is nested deeper up to the last level allowed: the texts, and the elements that hold no others. */
export function limitDepth(document: Document): void {
	const elements = Document.prototype.getElementsByTagName.call(document, "*");
	if (isDeep(elements)) {
		findOnLevel(maxDepth - 1, elements)
			.filter(firstElementChildOf)
			.forEach(flatten);
	}
}

/** Surely for all that are nested too deeply, maybe for those with half of it. */
export function isDeep(elements: HTMLCollectionOf<Element>): boolean {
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

function findOnLevel(level: number, elements: HTMLCollectionOf<Element>): Element[] {
	const levels = new Map<Node | null, number>();
	return Array.from(elements).filter((element) => {
		const ownLevel = (levels.get(parentOf(element)) ?? 0) + 1;
		levels.set(element, ownLevel);
		return ownLevel === level;
	});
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
