import { ContentDocumentLayout, PageSpreadSlot } from "../../../core/publication/enumerations.ts";
import type { IContentDocument } from "../../../core/publication/IPublication.ts";
import { ReaderViewPageProgressionDirection } from "../../../core/readingsystem/viewEnumerations.ts";

/** A place that a page can really take. */
export type TakenSlot = Exclude<PageSpreadSlot, "AUTO">;

export interface SpreadRules {
	direction: ReaderViewPageProgressionDirection;
	/** Whether a page may stand alone in the middle. Else such a page takes either side. */
	honourCenter: boolean;
	/** For the first page of the publication; AUTO leaves it to the direction. */
	startSlot: PageSpreadSlot;
}

const { AUTO, CENTER, LEFT, RIGHT } = PageSpreadSlot;

/** The side that is read first. */
export function getFirstSide(direction: ReaderViewPageProgressionDirection): "LEFT" | "RIGHT" {
	return direction === ReaderViewPageProgressionDirection.LTR ? LEFT : RIGHT;
}

function getSecondSide(direction: ReaderViewPageProgressionDirection): "LEFT" | "RIGHT" {
	return direction === ReaderViewPageProgressionDirection.LTR ? RIGHT : LEFT;
}

function getOppositeSide(side: "LEFT" | "RIGHT"): "LEFT" | "RIGHT" {
	return side === LEFT ? RIGHT : LEFT;
}

export function getSlotAfter(slot: TakenSlot, direction: ReaderViewPageProgressionDirection): TakenSlot {
	return slot === CENTER ? getFirstSide(direction) : getOppositeSide(slot);
}

function getSlotBefore(slot: TakenSlot, direction: ReaderViewPageProgressionDirection): TakenSlot {
	return slot === CENTER ? getSecondSide(direction) : getOppositeSide(slot);
}

/** The slot of any page of a document, from the slot of its first one. */
export function getSlotOfPage(
	firstSlot: TakenSlot,
	pageIndex: number,
	direction: ReaderViewPageProgressionDirection,
): TakenSlot {
	if (pageIndex > 0 && firstSlot === CENTER) {
		return getSlotOfPage(getFirstSide(direction), pageIndex - 1, direction);
	}
	return firstSlot !== CENTER && pageIndex % 2 === 1 ? getOppositeSide(firstSlot) : firstSlot;
}

/** The slot of the first of some pages that makes the page after them take the given slot. */
export function getFirstSlotBefore(
	nextSlot: TakenSlot,
	numberOfPages: number,
	direction: ReaderViewPageProgressionDirection,
): TakenSlot {
	const lastSlot = getSlotBefore(nextSlot, direction);
	return numberOfPages % 2 === 1 ? lastSlot : getSlotBefore(lastSlot, direction);
}

/** The slot that stays empty between two pages that follow each other, or null when they fit together. */
export function getBlankSlotBetween(
	slot: TakenSlot,
	nextSlot: TakenSlot,
	direction: ReaderViewPageProgressionDirection,
): "LEFT" | "RIGHT" | null {
	const firstSide = getFirstSide(direction);
	const secondSide = getSecondSide(direction);
	if (slot === firstSide) {
		return nextSlot === secondSide ? null : secondSide;
	}
	return nextSlot === secondSide ? firstSide : null;
}

/** The slot a document asks for, or null when it takes any. */
function getOwnSlot(contentDocument: IContentDocument, rules: SpreadRules): TakenSlot | null {
	return toTakenSlot(contentDocument.getPageSpreadSlot(), rules);
}

function toTakenSlot(slot: PageSpreadSlot, rules: SpreadRules): TakenSlot | null {
	return slot === AUTO || (slot === CENTER && !rules.honourCenter) ? null : slot;
}

/**
 * The slots in which documents begin, in reading order. Null leaves it to the pages around the document:
 * how many pages a reflowable document before it has isn't known yet.
 */
export function assignSpreadSlots(
	contentDocuments: readonly IContentDocument[],
	rules: SpreadRules,
): (TakenSlot | null)[] {
	const slots: (TakenSlot | null)[] = [];
	let previous: IContentDocument | null = null;
	for (const contentDocument of contentDocuments) {
		let slot = getOwnSlot(contentDocument, rules);
		if (!slot && !previous) {
			slot = findSlotOfFirstDocument(contentDocument, rules);
		} else if (!slot && previous?.getLayout() === ContentDocumentLayout.PRE_PAGINATED) {
			const previousSlot = slots[slots.length - 1];
			slot = previousSlot && previousSlot !== CENTER ? getOppositeSide(previousSlot) : null;
		}
		slots.push(slot);
		previous = contentDocument;
	}
	return slots;
}

/** Where the view's first document would stand if the publication were shown from its beginning. */
function findSlotOfFirstDocument(contentDocument: IContentDocument, rules: SpreadRules): TakenSlot {
	const firstSide = getFirstSide(rules.direction);
	const startSlot = rules.startSlot === AUTO ? getSecondSide(rules.direction) : rules.startSlot;
	const index = contentDocument.getIndexInSpine();
	if (index === 0) {
		return toTakenSlot(startSlot, rules) ?? firstSide;
	}
	const spine = contentDocument.getPublication().getSpine();
	for (let distance = 1; distance <= index; distance++) {
		const earlier = spine[index - distance];
		if (!earlier || earlier.getLayout() === ContentDocumentLayout.REFLOWABLE) {
			return firstSide;
		}
		const slot = distance === index ? toTakenSlot(startSlot, rules) : getOwnSlot(earlier, rules);
		if (slot) {
			// A page in the middle fills its spread like a page on the second side.
			const side = slot === CENTER ? getSecondSide(rules.direction) : slot;
			return distance % 2 === 0 ? side : getOppositeSide(side);
		}
	}
	return firstSide;
}
