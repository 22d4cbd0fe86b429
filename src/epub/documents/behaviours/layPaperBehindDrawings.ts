import { findAll, isHtmlElement, parentOf } from "../../../core/dom/documentMembers.ts";
import type { BackgroundWork } from "../../../engine/support/BackgroundWork.ts";
import { setImportant } from "../layout/elementStyles.ts";
import { needsPaper } from "../preparation/drawingInks.ts";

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
