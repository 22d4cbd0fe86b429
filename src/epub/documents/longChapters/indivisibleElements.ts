import { clientWidthOf, isElement, localNameOf, parentOf } from "../../../core/dom/documentMembers.ts";
import { computedStyleOf, isPlaced, setImportant, viewOf } from "../layout/elementStyles.ts";
import { longestIndivisible } from "./measureElements.ts";

const flowDisplays = new Set(["block", "flow-root", "list-item"]);
/** What has less than this part of the page's width is a narrow column, and is laid out whole. */
const narrowColumn = 0.6;

/**
 * The outermost element around a node whose layout depends on all that it holds: tables and floats get their widths
 * from it, and the margins of a narrow column are cut down when something in it is too wide. Only inside the container, if
 * there is one.
 */
export function findIndivisible(node: Node, container: Element | null = null): Element | null {
	let found: Element | null = null;
	for (let parent = parentOf(node); parent !== container && isElement(parent); parent = parentOf(parent)) {
		// Neither has a width of its own.
		const isBoxless = /^(?:inline|contents)$/.test(computedStyleOf(parent).display);
		const isWide = clientWidthOf(parent) >= viewOf(parent).innerWidth * narrowColumn;
		if (!isBoxless && !(isInFlow(parent) && isWide)) {
			found = parent;
		}
	}
	return found;
}

/**
 * Makes plain blocks of the tables, grids, floats and the like around a node that are too long for a layout in one go. Answers
 * the innermost element that is so long.
 */
export function letFlowAround(node: Node, isTooLong: (element: Element) => boolean): Element | null {
	const long: Element[] = [];
	for (let parent = parentOf(node); isElement(parent); parent = parentOf(parent)) {
		if (long.length > 0 || isTooLong(parent)) {
			long.push(parent);
		}
	}
	letFlow(long);
	return long[0] ?? null;
}

export function letFlow(elements: readonly Element[]): void {
	const rigid = elements.filter(
		(element) => computedStyleOf(element).display !== "inline" && !isInFlow(element),
	);
	for (const element of rigid) {
		setImportant(element as HTMLElement, {
			display: flowDisplayOf(element),
			float: "none",
			position: "static",
			width: "auto",
		});
	}
}

/** As a block, the body of a table would have other columns than its head. */
export function flowDisplayOf(element: Element): string {
	return localNameOf(element) === "tbody" ? "contents" : "block";
}

/** Whether something that depends on all that it holds would take a browser too long. */
export function isTooLongForItsDisplay(element: Element, length: number): boolean {
	return length * weighDisplay(element) > longestIndivisible;
}

/**
 * Browsers measure these before they lay them out. Tables as well, but dictionaries need their columns. Columns that wrap run out
 * of the page, and each one that is mended moves all others.
 */
function weighDisplay(element: Element): number {
	const { cssFloat, display, flexDirection, flexWrap } = computedStyleOf(element);
	if (/flex/.test(display) && /column/.test(flexDirection) && flexWrap !== "nowrap") {
		return 10;
	}
	return /flex|grid/.test(display) || cssFloat !== "none" ? 2 : 1;
}

function isInFlow(element: Element): boolean {
	const style = computedStyleOf(element);
	return flowDisplays.has(style.display) && style.cssFloat === "none" && !isPlaced(style);
}
