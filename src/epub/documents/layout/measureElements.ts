import {
	attributeNamesOf,
	findAll,
	firstChildOf,
	getAttribute,
	isHtmlElement,
	isText,
	localNameOf,
	nextSiblingOf,
} from "../../../core/dom/documentMembers.ts";

/** What elements cost beside their text. */
const lettersInElement = 10;
/** Frames and players hold documents of their own, and browsers count all quotes of a document anew for each. */
const extraLetters = new Map([
	["audio", 500],
	["iframe", 500],
	["video", 500],
	["q", 50],
]);

/**
 * Each other size, weight or language of letters takes a font of its own, and WebKit up to two milliseconds to find one on
 * the device. Books have some dozens, and formulas two hundred.
 */
const usualLooks = 250;
const lettersInLook = 1000;
const lookAttributes = new Set(["class", "lang", "mathsize", "style", "xml:lang"]);
const fontStyle = /font|zoom|locale|--/i;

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
	const looks = new Set<string>();
	for (const element of [root, ...findAll(root, "*")].reverse()) {
		let length = lettersInElement + (extraLetters.get(localNameOf(element)) ?? 0);
		const look = readLook(element);
		if (!looks.has(look)) {
			looks.add(look);
			length += looks.size > usualLooks ? lettersInLook : 0;
		}
		for (let child = firstChildOf(element); child; child = nextSiblingOf(child)) {
			length += isText(child) ? child.length : (lengths.get(child) ?? 0);
		}
		lengths.set(element, length);
	}
	return lengths;
}

/** All that can give the element a font. */
function readLook(element: Element): string {
	let look = "";
	for (const name of attributeNamesOf(element)) {
		const value = lookAttributes.has(name) && getAttribute(element, name);
		if (value && (name !== "style" || fontStyle.test(value))) {
			look += `${value} `;
		}
	}
	return look;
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
