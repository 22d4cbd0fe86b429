import { binarySearch } from "../../../core/collections/binarySearch.ts";
import { boxOf, isText, parentOf } from "../../../core/dom/documentMembers.ts";
import { collectContentAtoms } from "./contentAtoms.ts";

export interface MeasuredAtom {
	readonly node: Element | Text;
	readonly top: number;
	readonly bottom: number;
	/** Among all atoms, unseen ones included. */
	readonly index: number;
}

/**
 * The heights of everything readable in a laid-out document, measured in one pass. Finding a position at a height
 * would otherwise measure all the content above it, and every settled scroll asks several times.
 */
export class ContentAtomIndex {
	readonly atoms: readonly (Element | Text)[];
	/** What a search from the start of the document counts as visible, and what one from the end does. */
	readonly #fromStart: MeasuredAtom[] = [];
	readonly #fromEnd: MeasuredAtom[] = [];
	/** The largest bottom up to each atom from the start; floats and figures may reach below later ones. */
	readonly #lowestBottoms: number[] = [];
	/** The smallest top from each atom on to the end. */
	readonly #highestTops: number[] = [];

	constructor(body: Element) {
		this.atoms = collectContentAtoms(body);
		const range = new Range();
		// Libraries that books bring along replace `entries` of arrays.
		this.atoms.forEach((node, index) => {
			if (isText(node)) {
				this.#addText(node, index, range);
			} else {
				this.#addElement(node, index);
			}
		});
		let lowestBottom = Number.NEGATIVE_INFINITY;
		for (const { bottom } of this.#fromStart) {
			lowestBottom = Math.max(lowestBottom, bottom);
			this.#lowestBottoms.push(lowestBottom);
		}
		let highestTop = Number.POSITIVE_INFINITY;
		for (let i = this.#fromEnd.length - 1; i >= 0; i--) {
			highestTop = Math.min(highestTop, this.#fromEnd[i]?.top ?? highestTop);
			this.#highestTops[i] = highestTop;
		}
	}

	/** Whether anything visible lies before the atom of that index; anywhere without it. */
	hasVisibleAtomBefore(index = this.atoms.length): boolean {
		const first = this.#fromStart[0];
		return first !== undefined && first.index < index;
	}

	/** The first atom that reaches below `y`. */
	findFirstReachingBelow(y: number): MeasuredAtom | null {
		const bottoms = this.#lowestBottoms;
		const found = binarySearch(bottoms.length, (i) => ((bottoms[i] ?? 0) > y ? -1 : 1), "after");
		return this.#fromStart[found] ?? null;
	}

	/** The last atom that begins above `y`, and the visible one that follows it. */
	findLastBeginningAbove(y: number): { atom: MeasuredAtom | null; next: MeasuredAtom | null } {
		const tops = this.#highestTops;
		const following = binarySearch(tops.length, (i) => ((tops[i] ?? 0) >= y ? -1 : 1), "after");
		return { atom: this.#fromEnd[following - 1] ?? null, next: this.#fromEnd[following] ?? null };
	}

	#addText(text: Text, index: number, range: Range): void {
		range.selectNodeContents(text);
		const { top, bottom, width, height } = range.getBoundingClientRect();
		if (width <= 0 || height <= 0) {
			return;
		}
		this.#fromEnd.push({ node: text, top, bottom, index });
		// Letters may stick out of the top of their line, and then belong to it all the same.
		const parentTop = boxOf(parentOf(text) as Element).top;
		this.#fromStart.push({ node: text, top: Math.max(top, parentTop), bottom, index });
	}

	#addElement(element: Element, index: number): void {
		const { top, bottom, width, height } = boxOf(element);
		const hasArea = width > 0 && height > 0;
		const atom = { node: element, top, bottom, index };
		if (hasArea) {
			this.#fromEnd.push(atom);
		}
		// An empty anchor is a place to begin reading at.
		if (hasArea || top > 0) {
			this.#fromStart.push(atom);
		}
	}
}
