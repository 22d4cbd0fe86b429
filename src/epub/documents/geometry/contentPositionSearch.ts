import { childNodesOf, isText } from "../../../core/dom/documentMembers.ts";
import type { DomPoint } from "../dom/domPositions.ts";
import { getContentAtomIndex } from "./contentAtomIndexes.ts";
import { pointAtAtom } from "./contentAtoms.ts";
import { findTextOffsetAtHeight } from "./textOffset.ts";

/** Line boxes may overlap by the fraction of a pixel. */
const tolerancePx = 1;

/** Where the content begins that reaches below `y`: the first thing that a reader sees under that height. */
export function findPointFromTop(body: Element, y: number): DomPoint {
	const index = getContentAtomIndex(body);
	const atom = index.findFirstReachingBelow(y);
	if (!atom) {
		return index.hasVisibleAtomBefore() ? endOf(body) : { node: body, offset: 0 };
	}
	if (!isText(atom.node) || atom.top + tolerancePx >= y) {
		return pointAtAtom(atom.node);
	}
	const offset = findTextOffsetAtHeight(atom.node, y);
	if (offset < atom.node.data.length) {
		return { node: atom.node, offset };
	}
	// What reaches below is the last line only.
	const next = index.atoms[atom.index + 1];
	if (next) {
		return pointAtAtom(next);
	}
	return index.hasVisibleAtomBefore(atom.index) ? endOf(body) : { node: body, offset: 0 };
}

/** Where the content ends that begins above `y`: the first thing that a reader no longer sees over that height. */
export function findPointFromBottom(body: Element, y: number): DomPoint {
	const { atom, next } = getContentAtomIndex(body).findLastBeginningAbove(y);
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
