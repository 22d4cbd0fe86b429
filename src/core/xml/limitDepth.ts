import {
	clearChildren,
	firstChildOf,
	firstElementChildOf,
	insertNode,
	isElement,
	nextSiblingOf,
	parentOf,
} from "../dom/documentMembers.ts";

/** Half of what HTML parsers allow. Some 400 floats or inline blocks inside each other crash the web view. */
const maxDepth = 256;
/** Books go no deeper than 25, and formulas that are written in HTML a little more. */
const usualDepth = 40;
/** Of all elements together, beyond the usual depth. Whoever lays a text out goes through them again and again. */
const unusualAncestors = 1_000_000;

/** Lifts what is nested deeper up to the last level allowed: the texts, and the elements that hold no others. */
export function limitDepth(document: Document): void {
	const collection = Document.prototype.getElementsByTagName.call(document, "*");
	if (!isDeep(collection, usualDepth)) {
		return;
	}
	const elements = Array.from(collection);
	const levels = findLevels(elements);
	const deepElements = levels.filter((level) => level > usualDepth).length;
	const lastLevel = Math.min(maxDepth, usualDepth + Math.floor(unusualAncestors / deepElements));
	elements
		.filter((element, index) => levels[index] === lastLevel - 1 && firstElementChildOf(element))
		.forEach(flatten);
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

/** Of elements in their order. */
function findLevels(elements: readonly Element[]): number[] {
	let last: Node | null = null;
	let level = 0;
	return elements.map((element) => {
		const parent = parentOf(element);
		for (; last && last !== parent; last = parentOf(last)) {
			level--;
		}
		last = element;
		return ++level;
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
