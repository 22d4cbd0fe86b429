import { type DomMutationRecord, DomMutationType, type DomPosition } from "../../contracts.ts";
import { isDomPositionBeforePageBreak } from "../../documents/dom/domPositions.ts";
import { mapDomPositionBackward, mapDomPositionForward } from "../../documents/dom/positionMapping.ts";
import { BreakContainerType, type ReflowResult } from "../reflow/reflowTypes.ts";

/**
 * The cuts of a prepared chapter so far. Each page keeps few records of its own: all that was cut off before it, what
 * was put in for it, and its end, counted in what was then left.
 */
export class PageCuts {
	readonly #pages: (readonly DomMutationRecord[])[] = [];
	/** All that is cut off by now; null before the first cut. */
	#cutOff: DomMutationRecord | null = null;
	/** What was put into the rest since. */
	#inserted: readonly DomMutationRecord[] = [];
	/** How many containers the last cut went through. */
	#depth = 0;

	get pageCount(): number {
		return this.#pages.length;
	}

	/** Notes the page that the result took off. Without a cut it took all that was left. */
	addPage({ containerType, containerPath, breakOffset, insertedNodes }: ReflowResult): void {
		const before = this.#cutOff ? [this.#cutOff, ...this.#inserted] : [];
		if (containerType === null || breakOffset === null) {
			this.#pages.push(before);
			return;
		}
		const cut = { containerType, path: containerPath, offset: breakOffset };
		this.#pages.push([...before, { type: DomMutationType.PAGE_END, ...cut }]);
		this.#cutOff = {
			type: DomMutationType.PAGE_START,
			containerType,
			...mapDomPositionBackward(cut, before),
		};
		this.#inserted = insertedNodes.map((node) => ({
			type: DomMutationType.INSERT,
			containerType: BreakContainerType.ELEMENT,
			...node,
		}));
		this.#depth = containerPath.length;
	}

	/** They lead from the prepared chapter to the page. */
	getPageRecords(pageIndex: number): readonly DomMutationRecord[] {
		return this.#pages[pageIndex] ?? [];
	}

	/** The first position that is not cut off, in the prepared chapter. */
	getRemainingStart(): DomPosition {
		const firstPosition = { path: new Array<number>(this.#depth).fill(0), offset: 0 };
		return mapDomPositionBackward(firstPosition, this.#cutOff ? [this.#cutOff] : []);
	}

	/** The page that shows a position of the prepared chapter; null when it isn't cut yet. */
	findPage(position: DomPosition, inclusive: boolean, firstPageIndex: number): number | null {
		for (let index = firstPageIndex; index < this.#pages.length; index++) {
			const records = this.getPageRecords(index);
			if (isDomPositionBeforePageBreak(mapDomPositionForward(position, records), records, inclusive)) {
				return index;
			}
		}
		return null;
	}
}
