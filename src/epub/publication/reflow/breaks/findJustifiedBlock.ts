import {
	childNodesOf,
	comparePositions,
	findAll,
	isText,
	nextSiblingOf,
	nodeNameOf,
	previousSiblingOf,
} from "../../../../core/dom/documentMembers.ts";
import { hasInk } from "../dom/visibility.ts";
import type { ReflowEngineConfig } from "../ReflowEngineConfig.ts";
import type { BreakPoint } from "./BreakPoint.ts";
import { findContinuedRun } from "./findContinuedRun.ts";

/**
 * The justified paragraph that goes on after the break. Its last line on the page would be taken for the end of the
 * paragraph, and stay shorter than all others.
 */
export function findJustifiedBlock(breakPoint: BreakPoint, config: ReflowEngineConfig): Element | null {
	const run = findContinuedRun(breakPoint);
	// Blocks that stand before the run in the same element would take the style over.
	if (!run || run.parent.children[0] !== run || isAtLineBreak(breakPoint)) {
		return null;
	}
	const { element } = run.parent;
	const style = config.getRfElement(element);
	const isJustified =
		style.getStyle("textAlign") === "justify" && !style.getStyle("whiteSpace").startsWith("pre");
	return isJustified && !hasLineBreakBefore(breakPoint, element) ? element : null;
}

/** Lines that end at one would be stretched, too. */
function hasLineBreakBefore({ container, offset }: BreakPoint, block: Element): boolean {
	const next = childNodesOf(container)[offset] ?? container;
	const [first] = findAll(block, "br");
	return first !== undefined && (comparePositions(next, first) & Node.DOCUMENT_POSITION_PRECEDING) !== 0;
}

function isAtLineBreak({ container, offset }: BreakPoint): boolean {
	if (isText(container)) {
		return false;
	}
	let before = childNodesOf(container)[offset - 1] ?? null;
	while (before && isText(before) && !hasInk(before)) {
		before = previousSiblingOf(before);
	}
	let after = childNodesOf(container)[offset] ?? null;
	while (after && isText(after) && !hasInk(after)) {
		after = nextSiblingOf(after);
	}
	return [before, after].some((node) => node !== null && /^br$/i.test(nodeNameOf(node)));
}
