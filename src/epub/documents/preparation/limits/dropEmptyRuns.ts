import {
	findAllInDocument,
	firstChildOf,
	isElement,
	isHtmlElement,
	isText,
	localNameOf,
	nextSiblingOf,
	parentOf,
	previousSiblingOf,
	removeNode,
} from "../../../../core/dom/documentMembers.ts";
import { chapterLimits } from "./chapterLimits.ts";

/** These are seen, or hold something, without a child. */
const usefulWhenEmpty =
	/^(?:area|audio|base|body|button|canvas|col|embed|hr|iframe|img|input|li|link|meta|meter|object|option|param|progress|script|select|source|style|t[dh]|textarea|title|track|video|wbr)$/;

/** With some text in most of them, they cost little. Most chapters have fewer. */
const fewElements = 10_000;

/**
 * No page ends among elements without height, so thousands in a row would all be laid out and searched for one. Chromium takes
 * seconds to select a word among them.
 */
export function dropEmptyRuns(document: Document): void {
	const elements = findAllInDocument(document, "*");
	const { emptyInARow } = chapterLimits;
	if (elements.length <= fewElements && findAllInDocument(document, ":empty").length <= emptyInARow) {
		return;
	}
	const surplus: Element[] = [];
	let last: Element | null = null;
	let length = 0;
	for (const element of findBlank(elements)) {
		length = last && followsDirectly(element, last) ? length + 1 : 1;
		last = element;
		if (length > emptyInARow) {
			surplus.push(element);
		}
	}
	surplus.forEach(removeNode);
}

/** Those without anything to see, but not what is inside them. */
function findBlank(elements: readonly Element[]): Element[] {
	const blank = new Set<Node>();
	const holdsNothing = (element: Element) => {
		let child = firstChildOf(element);
		while (child && (isElement(child) ? blank.has(child) : !hasInk(child))) {
			child = nextSiblingOf(child);
		}
		return child === null;
	};
	for (const element of [...elements].reverse()) {
		if (holdsNothing(element) && isHtmlElement(element) && !usefulWhenEmpty.test(localNameOf(element))) {
			blank.add(element);
		}
	}
	return elements.filter((element) => blank.has(element) && !blank.has(parentOf(element) as Node));
}

function hasInk(node: Node): boolean {
	return isText(node) && /[^ \t\n\f\r]/.test(node.data);
}

function followsDirectly(element: Element, other: Element): boolean {
	let previous = previousSiblingOf(element);
	while (previous && previous !== other && !isElement(previous) && !hasInk(previous)) {
		previous = previousSiblingOf(previous);
	}
	return previous === other;
}
