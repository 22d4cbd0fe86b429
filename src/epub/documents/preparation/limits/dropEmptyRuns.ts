import {
	findAllInDocument,
	firstChildOf,
	isElement,
	isText,
	localNameOf,
	namespaceOf,
	nextSiblingOf,
	parentOf,
	previousSiblingOf,
	removeNode,
} from "../../../../core/dom/documentMembers.ts";
import { XmlNamespace } from "../../../../core/dom/XmlNamespace.ts";
import { chapterLimits } from "./chapterLimits.ts";

/** These are seen, or hold something, without a child. */
const usefulWhenEmpty =
	/^(?:area|audio|base|body|button|canvas|col|embed|hr|iframe|img|input|li|link|meta|meter|object|option|param|progress|script|select|source|style|t[dh]|textarea|title|track|video)$/;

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
	const blank = findBlank(elements);
	const surplus: Element[] = [];
	let length = 0;
	for (const element of elements.filter((each) => blank.has(each))) {
		length = followsBlank(element, blank) ? length + 1 : 1;
		if (length > emptyInARow) {
			surplus.push(element);
		}
	}
	surplus.forEach(removeNode);
}

/** Those without anything to see, also inside each other. */
function findBlank(elements: readonly Element[]): ReadonlySet<Node> {
	const blank = new Set<Node>();
	const holdsNothing = (element: Element) => {
		let child = firstChildOf(element);
		while (child && (isElement(child) ? blank.has(child) : !hasInk(child))) {
			child = nextSiblingOf(child);
		}
		return child === null;
	};
	for (const element of [...elements].reverse()) {
		if (holdsNothing(element) && !isDrawn(element) && !usefulWhenEmpty.test(localNameOf(element))) {
			blank.add(element);
		}
	}
	return blank;
}

function isDrawn(element: Element): boolean {
	return namespaceOf(element) === XmlNamespace.SVG;
}

function hasInk(node: Node): boolean {
	return isText(node) && /[^ \t\n\f\r]/.test(node.data);
}

function followsBlank(element: Element, blank: ReadonlySet<Node | null>): boolean {
	let previous = previousSiblingOf(element);
	while (previous && !isElement(previous) && !hasInk(previous)) {
		previous = previousSiblingOf(previous);
	}
	return blank.has(previous ?? parentOf(element));
}
