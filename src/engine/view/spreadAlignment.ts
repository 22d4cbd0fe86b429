import { PageSpreadSlot } from "../../core/publication/enumerations.ts";

/** A page reads it from the element that it is rendered to. */
const property = "--lumestra-spread-alignment";

/** How many of the two margins beside a page stand to its left: facing pages must meet in the middle. */
const leftMargins: Partial<Record<PageSpreadSlot, string>> = {
	[PageSpreadSlot.LEFT]: "2",
	[PageSpreadSlot.RIGHT]: "0",
};

export function setSpreadAlignment(element: HTMLElement, spreadSlot: PageSpreadSlot): void {
	element.style.setProperty(property, leftMargins[spreadSlot] ?? "1");
}

/** The left offset of a page that is narrower than its place, in whole pixels, since anything else blurs it. */
export function getAlignedOffset(room: number, width: number): string {
	return `calc(${getMargin(room, width)}px * var(${property}, 1))`;
}

/** In whole pixels as well. */
export function getMargin(room: number, size: number): number {
	return Math.max(0, Math.floor((room - size) / 2));
}
