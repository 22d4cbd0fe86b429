import {
	clearChildren,
	firstChildOf,
	firstElementChildOf,
	insertNode,
	isElement,
	nextSiblingOf,
	parentOf,
} from "../dom/documentMembers.ts";

/** Where HTML parsers stop too. Some thousand nested elements crash the web view when it lays them out. */
const maxDepth = 512;
const distance = maxDepth / 2;

/** Lifts what is nested deeper up to the last level allowed: the texts, and the elements that hold no others. */
export function limitDepth(document: Document): void {
	const elements = Document.prototype.getElementsByTagName.call(document, "*");
	// No element lies more than one level deeper than the one before it, so a few of them tell enough.
	for (let index = 0; index < elements.length; index += distance) {
		if (isDeeperThan(distance, elements[index])) {
			findOnLevel(maxDepth - 1, elements).forEach(flatten);
			return;
		}
	}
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
	const innermost = findInnermost(element, []);
	clearChildren(element);
	for (const node of innermost) {
		insertNode(element, node, null);
	}
}

function findInnermost(element: Element, found: Node[]): Node[] {
	for (let child = firstChildOf(element); child; child = nextSiblingOf(child)) {
		if (isElement(child) && firstElementChildOf(child)) {
			findInnermost(child, found);
		} else {
			found.push(child);
		}
	}
	return found;
}
