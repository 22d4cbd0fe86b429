/*
 * Finds SVG drawings shown narrower than their width attribute but still at their full height, and
 * lets the height follow from the ratio of both attributes. All styles are read before the first
 * is written, so no change disturbs a later measurement.
 */
import { findAll, getAttribute } from "../../../core/dom/documentMembers.ts";
import { computedStyleOf, readPixels, setImportant } from "./elementStyles.ts";

const tolerance = 1;
const pixels = /^\s*[\d.]+(?:px)?\s*$/;

/** Drawings that are wider than their column get narrower, but keep the height that the book gave them, mostly empty. */
export function fixDrawingHeights(root: Element): void {
	const ratios = findAll(root, "svg[viewBox][width][height]").map((drawing) => {
		const sizes = [getAttribute(drawing, "width") ?? "", getAttribute(drawing, "height") ?? ""];
		const [width, height] = sizes.map(readPixels) as [number, number];
		// A size like "50%" would pass for 50 pixels.
		if (!sizes.every((size) => pixels.test(size))) {
			return null;
		}
		const style = computedStyleOf(drawing);
		const isNarrowed = readPixels(style.width) < width - tolerance;
		const keepsHeight = Math.abs(readPixels(style.height) - height) < tolerance;
		// A drawing of 800 by 600, shown 400 wide, becomes 300 high.
		return isNarrowed && keepsHeight ? ([drawing, `${width} / ${height}`] as const) : null;
	});
	for (const entry of ratios) {
		if (entry) {
			setImportant(entry[0] as unknown as HTMLElement, { height: "auto", "aspect-ratio": entry[1] });
		}
	}
}
