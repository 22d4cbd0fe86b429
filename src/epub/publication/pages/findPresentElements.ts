import { findAll, isElement, parentOf } from "../../../core/dom/documentMembers.ts";

/** They load while the frame does, since the cutting can't wait for them. */
const loadingElements = "img, video, object, embed";
/** They may be too wide for their column, and cost little: they are measured without the text around them. */
const wideFormulas = "math[display=block]";

/**
 * What a frame holds from the start where the far part of a chapter comes later, with the elements around it: all that loads or
 * has to be measured before the first cut.
 */
export function findPresentElements(
	contentRoot: Element,
	measuredSelectors: readonly string[],
	areFormulasMeasured: boolean,
): Set<Element> {
	const selectors = [loadingElements, ...(areFormulasMeasured ? [wideFormulas] : []), ...measuredSelectors];
	const found = new Set<Element>();
	for (const match of selectors.flatMap((selector) => findMatches(contentRoot, selector))) {
		for (let node: Node | null = match; node && isElement(node) && !found.has(node); node = parentOf(node)) {
			found.add(node);
		}
	}
	return found;
}

function findMatches(root: Element, selector: string): Element[] {
	try {
		return findAll(root, selector);
	} catch {
		// Whoever measures the matches reports the selector.
		return [];
	}
}
