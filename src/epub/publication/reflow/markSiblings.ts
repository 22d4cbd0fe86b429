import { getOrCreate } from "../../../core/collections/getOrCreate.ts";
import { findAll, hasAttribute, parentOf, setAttribute } from "../../../core/dom/documentMembers.ts";

const parentAttribute = "data-lumestra-siblings-marked";
const markAttribute = "data-lumestra-sibling-marks";

/**
 * On a page elements have fewer siblings than in the chapter. So before a parent is cut, its children are marked with the
 * indexes of the selectors that find them.
 */
export function markSiblings(parents: readonly Element[], selectors: readonly string[]): void {
	for (const parent of selectors.length > 0 ? parents : []) {
		if (hasAttribute(parent, parentAttribute)) {
			continue;
		}
		const marks = new Map<Element, number[]>();
		for (const [index, selector] of selectors.entries()) {
			// In one search browsers count siblings once, and not anew for each element.
			for (const element of findAll(parent, selector)) {
				if (parentOf(element) === parent) {
					getOrCreate(marks, element, () => []).push(index);
				}
			}
		}
		for (const [child, indexes] of marks) {
			setAttribute(child, markAttribute, indexes.join(" "));
		}
		setAttribute(parent, parentAttribute, "");
	}
}
