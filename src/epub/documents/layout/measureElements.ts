import {
	findAll,
	firstChildOf,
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
