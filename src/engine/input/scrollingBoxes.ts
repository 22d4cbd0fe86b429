import {
	clientHeightOf,
	clientWidthOf,
	isElement,
	parentOf,
	scrollHeightOf,
	scrollWidthOf,
} from "../../core/dom/documentMembers.ts";
import type { ActivePointer } from "./PointerTracking.ts";

const scrolls = /auto|scroll/;

export function isSideways({ last, startX, startY }: ActivePointer): boolean {
	return Math.abs(last.screenX - startX) > Math.abs(last.screenY - startY);
}

/**
 * Whether the boxes around a place scroll along a finger's way, or have nothing to scroll there. Null outside of such
 * boxes: books set "overflow: auto" also on those that hold all they show.
 */
export function findScrolling(target: Node | null, isAcross: boolean): "idle" | "scrolling" | null {
	let isInBox = false;
	for (let element = target; isElement(element); element = parentOf(element)) {
		const { overflowX, overflowY } = getComputedStyle(element);
		if (scrolls.test(isAcross ? overflowX : overflowY)) {
			const hidden = isAcross
				? scrollWidthOf(element) - clientWidthOf(element)
				: scrollHeightOf(element) - clientHeightOf(element);
			if (hidden > 0) {
				return "scrolling";
			}
		}
		isInBox ||= scrolls.test(overflowX + overflowY);
	}
	return isInBox ? "idle" : null;
}
