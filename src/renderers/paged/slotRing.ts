/** Screen sides, whatever the reading direction. GOTO stands for places out of reach. */
export const SlotMove = {
	LEFT: "LEFT",
	CURRENT: "CURRENT",
	RIGHT: "RIGHT",
	GOTO: "GOTO",
} as const;
export type SlotMove = (typeof SlotMove)[keyof typeof SlotMove];

/** -1 for the left side of the screen, 1 for the right. */
export type Side = -1 | 1;

/** How many pages a view shows at a time. The ring holds as many again on each side. */
export type PagesInView = 1 | 2;

export function getSlotDistances(pagesInView: PagesInView): number[] {
	return pagesInView === 1 ? [-1, 0, 1] : [-2, -1, 0, 1, 2, 3];
}

/** Counts spreads, or single pages, from the one in view. */
export function getSpreadDistance(distance: number, pagesInView: PagesInView): number {
	return Math.floor(distance / pagesInView);
}

export function isVisibleDistance(distance: number, pagesInView: PagesInView): boolean {
	return getSpreadDistance(distance, pagesInView) === 0;
}

export function classifyDistance(distance: number, pagesInView: PagesInView): SlotMove {
	switch (getSpreadDistance(distance, pagesInView)) {
		case -1:
			return SlotMove.LEFT;
		case 0:
			return SlotMove.CURRENT;
		case 1:
			return SlotMove.RIGHT;
		default:
			return SlotMove.GOTO;
	}
}

/** How far the ring turns for a move. */
export function getMoveShift(move: SlotMove, pagesInView: PagesInView): number {
	if (move === SlotMove.CURRENT) {
		return 0;
	}
	return move === SlotMove.RIGHT ? pagesInView : -pagesInView;
}

/** Whether a slot is still in the ring after a move; otherwise it goes to the other end. */
export function staysInRing(distance: number, shift: number, pagesInView: PagesInView): boolean {
	return classifyDistance(distance - shift, pagesInView) !== SlotMove.GOTO;
}

export function shiftDistance(distance: number, shift: number, pagesInView: PagesInView): number {
	const shifted = distance - shift;
	if (staysInRing(distance, shift, pagesInView)) {
		return shifted;
	}
	return shifted + Math.sign(shift) * 3 * pagesInView;
}
