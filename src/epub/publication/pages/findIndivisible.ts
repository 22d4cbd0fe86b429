import { clientWidthOf, isElement, parentOf } from "../../../core/dom/documentMembers.ts";
import { computedStyleOf, viewOf } from "../../documents/layout/elementStyles.ts";

const flowDisplays = new Set(["block", "flow-root", "list-item"]);
/** Of the width of the page. */
const narrowColumn = 0.6;

/**
 * The outermost element around a node whose layout depends on all that it holds: tables and floats get their widths
 * from it, and the margins of a narrow column are cut down when something in it is too wide.
 */
export function findIndivisible(node: Node): Element | null {
	let found: Element | null = null;
	for (let parent = parentOf(node); parent && isElement(parent); parent = parentOf(parent)) {
		const { display, cssFloat, position } = computedStyleOf(parent);
		const isInFlow = flowDisplays.has(display) && cssFloat === "none" && !/absolute|fixed/.test(position);
		if (!isInFlow || clientWidthOf(parent) < viewOf(parent).innerWidth * narrowColumn) {
			found = parent;
		}
	}
	return found;
}
