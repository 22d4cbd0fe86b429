import { findAll, getAttribute, isHtmlElement, parentOf } from "../../../core/dom/documentMembers.ts";
import type { BackgroundWork, StepwiseWork } from "../../../engine/support/BackgroundWork.ts";
import { computedStyleOf, setImportant } from "../layout/elementStyles.ts";
import { findInks, holdsPicture, inkNames, readShade } from "./drawingInks.ts";

const dayColors = { dark: "white", light: "black" };

interface TurnedInk {
	part: Element;
	name: string;
	color: string;
}

/** Inline drawings that kept their black lines, since these stand beside light shapes, get a light ground at night. */
export async function layPaperBehindDrawings(
	root: Element,
	ground: string,
	work: BackgroundWork,
): Promise<void> {
	for (const drawing of findAll(root, "svg")) {
		await work.rest();
		const shades = isHtmlElement(parentOf(drawing)) ? findInks(drawing).map(({ shade }) => shade) : [];
		if (!shades.includes("light") || holdsPicture(drawing)) {
			continue;
		}
		const turned = await work.run(findTurnedInks(drawing));
		for (const { part, name, color } of turned) {
			setImportant(part as HTMLElement, { [name]: color });
		}
		const isBlack = turned.some(({ color }) => color === dayColors.light) || shades.includes("dark");
		const isDark = (text: Element) => readShade(computedStyleOf(text).fill) === "dark";
		// White labels alone were made for the dark box around them.
		if (isBlack || findAll(drawing, "text").some(isDark)) {
			setImportant(drawing as Element as HTMLElement, { "background-color": ground, color: "black" });
		}
	}
}

/** What stylesheets draw black is light at night already, and would be lost on the paper. */
function* findTurnedInks(drawing: Element): StepwiseWork<TurnedInk[]> {
	const found: TurnedInk[] = [];
	for (const part of [drawing, ...findAll(drawing, "*")]) {
		const style = computedStyleOf(part);
		// Parts take over the colours of the group around them.
		const outerStyle = computedStyleOf(parentOf(part) as Element);
		for (const name of inkNames) {
			const isOwn = style[name] !== outerStyle[name] && getAttribute(part, name) === null;
			const shade = isOwn ? readShade(style[name]) : null;
			if (shade) {
				found.push({ part, name, color: dayColors[shade] });
			}
		}
		yield;
	}
	return found;
}
