import type { Dimensions } from "../../engine/view/renderableTypes.ts";
import { getAlignedOffset, getMargin } from "../../engine/view/spreadAlignment.ts";

/** The box of the page's own proportions, in the middle of the room that the view gives to every page. */
export function createPageSheet(
	document: Document,
	shownSize: Dimensions,
	room: Dimensions,
	isScrolled: boolean,
): HTMLElement {
	const width = Math.ceil(shownSize.width);
	const height = Math.ceil(shownSize.height);
	const sheet = document.createElement("div");
	Object.assign(sheet.style, {
		position: "relative",
		overflow: "hidden",
		width: `${width}px`,
		height: `${height}px`,
		left: getAlignedOffset(room.width, width),
		// Scrolled pages are only as high as they are.
		top: `${isScrolled ? 0 : getMargin(room.height, height)}px`,
	});
	return sheet;
}
