import type { Rect } from "./VisibleContentRects.ts";

/** Whether the smaller box lies within the height of the other, or sticks out of it by `slack` at most. */
export function isOnSameLine(a: Rect, b: Rect, slack: number): boolean {
	const [inner, outer] = a.height < b.height ? [a, b] : [b, a];
	return outer.y - slack <= inner.y && outer.y + outer.height + slack >= inner.y + inner.height;
}
