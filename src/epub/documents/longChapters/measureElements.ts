import {
	findAll,
	firstChildOf,
	isHtmlElement,
	isText,
	localNameOf,
	nextSiblingOf,
} from "../../../core/dom/documentMembers.ts";

/** What elements cost beside their text. */
const lettersInElement = 10;
/**
 * Frames and players hold documents of their own, browsers count all quotes of a document anew for each, and measure cells
 * before they lay them out.
 */
const extraLetters = new Map([
	["audio", 500],
	["iframe", 500],
	["video", 500],
	["q", 50],
	["td", 10],
	["th", 10],
]);

/** A browser lays out so much in half a second. */
export const longestIndivisible = 300_000;
/** What stands in a page as one thing, however long it is, or not at all. */
const wholeElements = /^(?:button|ruby|script|select|style|textarea)$/;

/**
 * What it costs to lay out the element and each one inside it, in letters. One walk takes less time than to read the text
 * of a long chapter as a whole.
 */
export function measureElements(root: Element): Map<Node, number> {
	const lengths = new Map<Node, number>();
	for (const element of [root, ...findAll(root, "*")].reverse()) {
		let length = lettersInElement + (extraLetters.get(localNameOf(element)) ?? 0);
		for (let child = firstChildOf(element); child; child = nextSiblingOf(child)) {
			length += isText(child) ? child.length : (lengths.get(child) ?? 0);
		}
		lengths.set(element, length);
	}
	return lengths;
}

/** Whether it has to be laid out bit by bit, even if that is no use for what is shorter. */
export function isTooLongForOneLayout(element: Element, length: number): boolean {
	return length > longestIndivisible && isDivisible(element);
}

/** Whether what it holds can be laid out bit by bit. */
export function isDivisible(element: Node): element is HTMLElement {
	return isHtmlElement(element) && !wholeElements.test(localNameOf(element));
}

/** Those longer than that, from front to back. */
export function findLongElements(lengths: ReadonlyMap<Node, number>, length: number): HTMLElement[] {
	return Array.from(lengths)
		.filter(([, measured]) => measured > length)
		.map(([element]) => element)
		.filter(isDivisible)
		.reverse();
}
