import { findAll, isHtmlElement, parentOf } from "../../../core/dom/documentMembers.ts";
import type { BackgroundWork } from "../../../engine/support/BackgroundWork.ts";
import { computedStyleOf, setImportant } from "../layout/elementStyles.ts";
import { findInks, holdsPicture, readShade } from "../preparation/drawingInks.ts";

/** Inline drawings that kept their black lines, since these stand beside light shapes, get a light ground at night. */
export async function layPaperBehindDrawings(
	root: Element,
	ground: string,
	work: BackgroundWork,
): Promise<void> {
	for (const drawing of findAll(root, "svg")) {
		await work.rest();
		if (isHtmlElement(parentOf(drawing)) && needsPaper(drawing)) {
			setImportant(drawing as Element as HTMLElement, { "background-color": ground, color: "black" });
		}
	}
}

/**
 * Whether black lines or letters stand beside light shapes, on the paper of the page. Letters that a stylesheet colours are
 * light at night already, and would be lost there.
 */
function needsPaper(drawing: Element): boolean {
	const shades = findInks(drawing).map(({ shade }) => shade);
	if (!shades.includes("light") || holdsPicture(drawing)) {
		return false;
	}
	const letters = findAll(drawing, "text:not([fill])").map((text) => readShade(computedStyleOf(text).fill));
	return letters.every((shade) => shade === "dark") && (letters.length > 0 || shades.includes("dark"));
}
