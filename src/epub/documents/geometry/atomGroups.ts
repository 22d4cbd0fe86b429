import { boxOf, isText, parentOf } from "../../../core/dom/documentMembers.ts";
import type { StepwiseWork } from "../../../engine/support/BackgroundWork.ts";
import { type ContentAtom, collectContentAtoms, isScrolled } from "./contentAtoms.ts";

interface Extent {
	/** Infinite for what has no area: nothing ends at an empty anchor, but reading may begin there. */
	readonly top: number;
	readonly bottom: number;
}

export interface MeasuredAtom extends Extent {
	readonly node: ContentAtom;
}

/**
 * Neighbours in a laid-out document. Finding a position at a height would measure all the content above it, and every
 * settled scroll asks several times. Texts measured as one take browsers a tenth of the time, and each of them is
 * measured only where a search leads.
 */
export interface AtomGroup extends Extent {
	readonly body: Element;
	readonly nodes: readonly ContentAtom[];
	/** The visible ones, once a search led here. */
	atoms?: readonly MeasuredAtom[];
}

const infinity = Number.POSITIVE_INFINITY;
const groupSize = 50;
/** Browsers round heights far down in a document, and several texts' not as a single one's. */
const roundingPx = 8;

export function* measureAtomGroups(body: Element): StepwiseWork<AtomGroup[]> {
	const nodes = collectContentAtoms(body);
	const groups: AtomGroup[] = [];
	for (let start = 0; start < nodes.length; start += groupSize) {
		groups.push(measureGroup(body, nodes.slice(start, start + groupSize)));
		yield;
	}
	return groups;
}

/** The first atom that reaches below `y`; floats and figures may reach below later ones. */
export function findFirstReachingBelow(groups: readonly AtomGroup[], y: number): MeasuredAtom | undefined {
	return findFirst(groups, ({ bottom }) => bottom > y);
}

/** The last atom that begins above `y`, and the one that follows it. */
export function findLastBeginningAbove(
	groups: readonly AtomGroup[],
	y: number,
): { atom: MeasuredAtom | undefined; next: MeasuredAtom | undefined } {
	let index = groups.length;
	let atoms: readonly MeasuredAtom[] = [];
	let atom: MeasuredAtom | undefined;
	while (!atom && index > 0) {
		const group = groups[--index] as AtomGroup;
		atoms = group.top < y ? measureAtoms(group) : [];
		atom = atoms.filter(({ top }) => top < y).pop();
	}
	const following = atom ? atoms.slice(atoms.indexOf(atom) + 1) : atoms;
	return { atom, next: following.find(hasArea) ?? findFirst(groups.slice(atom ? index + 1 : 0), hasArea) };
}

function hasArea({ top }: Extent): boolean {
	return top < infinity;
}

function findFirst(
	groups: readonly AtomGroup[],
	matches: (extent: Extent) => boolean,
): MeasuredAtom | undefined {
	for (const group of groups) {
		const atom = matches(group) && measureAtoms(group).find(matches);
		if (atom) {
			return atom;
		}
	}
	return undefined;
}

function measureGroup(body: Element, nodes: readonly ContentAtom[]): AtomGroup {
	const texts = nodes.filter(isText);
	const parts = nodes
		.filter((node) => node === texts[0] || !isText(node))
		.map((node) => measure(node, texts[texts.length - 1]));
	return {
		body,
		nodes,
		top: Math.min(...parts.map(({ top }) => top)) - roundingPx,
		bottom: Math.max(...parts.map(({ bottom }) => bottom)) + roundingPx,
	};
}

function measureAtoms(group: AtomGroup): readonly MeasuredAtom[] {
	group.atoms ??= group.nodes
		.filter((node) => isInScrolledContent(node, group.body))
		.map((node) => measure(node))
		.filter(({ bottom }) => bottom > -infinity);
	return group.atoms;
}

/** Asked only near a search: the styles of a long chapter take as much time as its heights. */
function isInScrolledContent(atom: ContentAtom, body: Element): boolean {
	let node: Node | null = atom;
	while (node && node !== body && (isText(node) || isScrolled(node as Element))) {
		node = parentOf(node);
	}
	return node === body;
}

/** A text is measured together with all up to the last one. */
function measure(node: ContentAtom, lastText: ContentAtom = node): MeasuredAtom {
	const { top, bottom, width, height } = isText(node) ? boxOfTexts(node, lastText as Text) : boxOf(node);
	const isSeen = width > 0 && height > 0;
	return {
		node,
		top: isSeen ? top : infinity,
		bottom: isSeen || (!isText(node) && top > 0) ? bottom : -infinity,
	};
}

function boxOfTexts(first: Text, last: Text): DOMRect {
	const range = new Range();
	range.setStart(first, 0);
	range.setEnd(last, last.length);
	return range.getBoundingClientRect();
}
