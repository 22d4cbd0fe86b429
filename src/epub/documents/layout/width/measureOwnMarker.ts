import { readPixels, viewOf } from "../elementStyles.ts";

/** How far the number or bullet that a book itself puts before an item of a list stands outside of it. */
export function measureOwnMarker(item: Element): number {
	const view = viewOf(item);
	const marker = view.getComputedStyle(item, "::before");
	const { content, direction, left, marginInlineStart, position, right } = marker;
	const shift = position === "static" ? 0 : readPixels(direction === "rtl" ? right : left);
	const distance = -shift - readPixels(marginInlineStart);
	// What lies a page's width away is a word for voices, or a colour behind the whole line.
	const isMarker = !/^(?:none|normal)$/.test(content) && distance > 0 && distance < view.innerWidth;
	return isMarker ? distance : 0;
}
