import { findAll } from "../../../../core/dom/documentMembers.ts";
import { computedStyleOf, readPixels, setImportant } from "../elementStyles.ts";

/** Lines less high than this part of the font size touch each other. */
const smallestLine = 0.85;

/**
 * Many books set the height of lines once, for their plain text, and larger headings take it over. Nobody sees that until
 * one needs a second line.
 */
export function loosenHeadings(root: Element): void {
	const headings = findAll(root, "h1, h2, h3, h4, h5, h6") as HTMLElement[];
	const overlapping = headings.filter((heading) => {
		const style = computedStyleOf(heading);
		const line = readPixels(style.lineHeight);
		const isLow = line > 0 && line < readPixels(style.fontSize) * smallestLine;
		// Last: the height may cost a layout.
		return isLow && readPixels(style.height) > line * 1.5;
	});
	for (const heading of overlapping) {
		setImportant(heading, { "line-height": "1.1" });
	}
}
