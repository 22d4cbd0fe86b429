import { getOrCreate } from "../../../core/collections/getOrCreate.ts";
import {
	findAll,
	getAttribute,
	hasAttribute,
	isHtmlElement,
	parentOf,
	setAttribute,
	styleOf,
} from "../../../core/dom/documentMembers.ts";
import { computedStyleOf } from "../../documents/layout/elementStyles.ts";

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
			if (isAboutNext(selector)) {
				continue;
			}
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

/**
 * Of what `h1 + p` finds, only what comes first on the next page loses the element before it, be it whole or the rest of one
 * that is cut. All others need no mark: novels have such styles for each paragraph. Answers what has to be read after the cut, and
 * that what has to be written then.
 */
export function watchFirstOfPage(
	elements: readonly Element[],
	selectors: readonly string[],
): () => () => void {
	const found = elements.flatMap((element) => {
		const indexes = selectors.flatMap((selector, index) =>
			isAboutNext(selector) && Element.prototype.matches.call(element, selector) ? [index] : [],
		);
		return isHtmlElement(element) && indexes.length > 0 ? [{ element, indexes }] : [];
	});
	return () => {
		// Most such styles are about the room to the element before, and a page needs none at its top.
		const margins = found.map(({ element }) => computedStyleOf(element).marginTop);
		return () => {
			for (const [position, { element, indexes }] of found.entries()) {
				const marks = [getAttribute(element, markAttribute) ?? "", ...indexes].join(" ");
				setAttribute(element, markAttribute, marks);
				styleOf(element).setProperty("margin-top", margins[position] ?? "");
			}
		};
	};
}

function isAboutNext(selector: string): boolean {
	return selector.endsWith("+ *");
}
