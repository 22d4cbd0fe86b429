import { countAll, findAll, isElement, parentOf } from "../../../core/dom/documentMembers.ts";
import { chapterLimits } from "../../documents/preparation/limits/chapterLimits.ts";

/** They load while the frame does, since the cutting can't wait for them. */
const loadingElements = "img, video, object, embed";
/** Their files are missing, so that nothing loads. Thousands come bit by bit, like text. */
const emptyPictures = "img:not([src])";
const mostEmptyPictures = 1000;
/** Elements whose styles may move them out of the page. */
const mostMeasured = 3000;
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
	const loading =
		countAll(contentRoot, emptyPictures) > mostEmptyPictures
			? loadingElements.replace("img", "img[src]")
			: loadingElements;
	return addAncestors([
		...findAll(contentRoot, loading),
		...(areFormulasMeasured ? findAll(contentRoot, wideFormulas) : []),
		...findMeasured(contentRoot, measuredSelectors),
	]);
}

function addAncestors(elements: readonly Element[]): Set<Element> {
	const found = new Set<Element>();
	for (const element of elements) {
		for (
			let node: Node | null = element;
			node && isElement(node) && !found.has(node);
			node = parentOf(node)
		) {
			found.add(node);
		}
	}
	return found;
}

/** Of a crowd, the first ones tell enough. */
function findMeasured(root: Element, selectors: readonly string[]): Set<Element> {
	const found = new Set<Element>();
	const mostSelectors = chapterLimits.comparedElements / (countAll(root, "*") + 1);
	for (const selector of selectors.slice(0, mostSelectors)) {
		if (found.size >= mostMeasured) {
			break;
		}
		for (const element of findMatches(root, selector).slice(0, mostMeasured)) {
			found.add(element);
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
