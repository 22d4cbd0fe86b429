/*
 * Gives SVG drawings back their proportions where the page narrowed them but left their height as
 * the attribute says. All are measured first and changed afterwards, so that no change forces a
 * new layout between two measurements.
 */
import { findAll, getAttribute } from "../../../../core/dom/documentMembers.ts";
import { computedStyleOf, readPixels, setImportant, tolerance } from "../elementStyles.ts";

const pixels = /^\s*[\d.]+(?:px)?\s*$/;

/** Drawings that are wider than their column get narrower, but keep the height that the book gave them, mostly empty. */
export function fixDrawingHeights(root: Element): void {
	const narrowed = findAll(root, "svg[viewBox][width][height]").flatMap((drawing) => {
		const sizes = [getAttribute(drawing, "width") ?? "", getAttribute(drawing, "height") ?? ""];
		if (!sizes.every((size) => pixels.test(size))) {
			return [];
		}
		const [width, height] = sizes.map(readPixels) as [number, number];
		const style = computedStyleOf(drawing);
		const isNarrowed = readPixels(style.width) < width - tolerance;
		const keepsHeight = Math.abs(readPixels(style.height) - height) < tolerance;
		// With attributes of 800 and 400, a drawing shown 500 wide and still 400 high gets the
		// ratio 800 / 400.
		return isNarrowed && keepsHeight
			? [[drawing as Element as HTMLElement, `${width} / ${height}`] as const]
			: [];
	});
	for (const [drawing, ratio] of narrowed) {
		setImportant(drawing, { height: "auto", "aspect-ratio": ratio });
	}
}
