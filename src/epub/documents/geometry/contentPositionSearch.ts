import { boxOf, childNodesOf, isText, parentOf } from "../../../core/dom/documentMembers.ts";
import type { DomPoint } from "../dom/domPositions.ts";
import { findFirstReachingBelow, findLastBeginningAbove } from "./atomGroups.ts";
import { getAtomGroups } from "./contentAtomIndexes.ts";
import { findAtom, isScrolled, pointAtAtom } from "./contentAtoms.ts";
import { findTextOffsetAtHeight } from "./textOffset.ts";

/** Line boxes may overlap by the fraction of a pixel. */
const tolerancePx = 1;

/** Where the content begins that reaches below `y`: the first thing that a reader sees under that height. */
export function findPointFromTop(body: Element, y: number): DomPoint {
	const groups = getAtomGroups(body);
	const atom = findFirstReachingBelow(groups, y);
	if (atom) {
		// Letters may stick out of the top of their line, and then belong to it all the same.
		const lowestTop = y - tolerancePx;
		if (
			!isText(atom.node) ||
			atom.top >= lowestTop ||
			boxOf(parentOf(atom.node) as Element).top >= lowestTop
		) {
			return pointAtAtom(atom.node);
		}
		const offset = findTextOffsetAtHeight(atom.node, y);
		if (offset < atom.node.data.length) {
			return { node: atom.node, offset };
		}
		// What reaches below is the last line only.
		const next = findAtom(atom.node, body, "forward", isScrolled);
		if (next) {
			return pointAtAtom(next);
		}
	}
	return findFirstReachingBelow(groups, Number.NEGATIVE_INFINITY) === atom
		? { node: body, offset: 0 }
		: endOf(body);
}

/** Where the content ends that begins above `y`: the first thing that a reader no longer sees over that height. */
export function findPointFromBottom(body: Element, y: number): DomPoint {
	const { atom, next } = findLastBeginningAbove(getAtomGroups(body), y);
	if (atom && isText(atom.node) && atom.bottom - tolerancePx > y) {
		const offset = findTextOffsetAtHeight(atom.node, y);
		if (offset < atom.node.data.length) {
			return { node: atom.node, offset };
		}
	}
	return next ? pointAtAtom(next.node) : endOf(body);
}

export function endOf(element: Element): DomPoint {
	return { node: element, offset: childNodesOf(element).length };
}
