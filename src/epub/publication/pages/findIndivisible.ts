import { clientWidthOf, isElement, parentOf } from "../../../core/dom/documentMembers.ts";
import { computedStyleOf, setImportant, viewOf } from "../../documents/layout/elementStyles.ts";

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
		const isInline = computedStyleOf(parent).display === "inline";
		const isWide = clientWidthOf(parent) >= viewOf(parent).innerWidth * narrowColumn;
		if (!isInline && !(isInFlow(parent) && isWide)) {
			found = parent;
		}
	}
	return found;
}

/** Makes a plain block of a table, a grid, a float and the like. Answers false for what is one already. */
export function letFlow(element: Element): boolean {
	if (isInFlow(element)) {
		return false;
	}
	setImportant(element as HTMLElement, {
		display: "block",
		float: "none",
		position: "static",
		width: "auto",
	});
	return isInFlow(element);
}

function isInFlow(element: Element): boolean {
	const { display, cssFloat, position } = computedStyleOf(element);
	return flowDisplays.has(display) && cssFloat === "none" && !/absolute|fixed/.test(position);
}
