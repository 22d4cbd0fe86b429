import { childElementsOf, hasAttribute, setAttribute } from "../../../core/dom/documentMembers.ts";

const parentAttribute = "data-lumestra-siblings-marked";
const markAttribute = "data-lumestra-sibling-marks";
/** In one cut. Browsers may go through the siblings of each element anew, in up to six nanoseconds each. */
const mostCompared = 10_000_000;

/**
 * On a page elements have fewer siblings than in the chapter. So before a parent is cut, its children are marked with the
 * indexes of the selectors that find them.
 */
export function markSiblings(parents: readonly Element[], selectors: readonly string[]): void {
	let room = mostCompared;
	for (const parent of selectors.length > 0 ? parents : []) {
		const children = Array.from(childElementsOf(parent));
		const compared = children.length ** 2 * selectors.length;
		if (compared > room || hasAttribute(parent, parentAttribute)) {
			continue;
		}
		room -= compared;
		const marks = children.map((child) =>
			Array.from(selectors.keys()).filter((index) =>
				Element.prototype.matches.call(child, selectors[index] ?? ""),
			),
		);
		for (const [index, child] of children.entries()) {
			if (marks[index]?.length) {
				setAttribute(child, markAttribute, marks[index].join(" "));
			}
		}
		setAttribute(parent, parentAttribute, "");
	}
}
