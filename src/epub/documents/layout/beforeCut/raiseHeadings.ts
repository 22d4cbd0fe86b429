import { boxOf, findAll, styleOf } from "../../../../core/dom/documentMembers.ts";
import { computedStyleOf, readPixels, viewOf } from "../elementStyles.ts";

/** What a heading may take with the space around it, as a part of the page's height. */
const maxHeight = 0.85;

/** The space above a heading grows with its letters. Where no page has room for both, the heading would be cut. */
export function raiseHeadings(root: Element): void {
	const limit = viewOf(root).innerHeight * maxHeight;
	const margins = (findAll(root, "h1, h2, h3, h4, h5, h6") as HTMLElement[]).map((heading) => {
		const { marginBottom, marginTop } = computedStyleOf(heading);
		// A page has to hold the space below as well.
		const room = limit - boxOf(heading).height - readPixels(marginBottom);
		return [heading, readPixels(marginTop), Math.max(0, room)] as const;
	});
	for (const [heading, margin, room] of margins) {
		if (margin > room) {
			// Not as important: a page that begins within a heading may take it away.
			styleOf(heading).setProperty("margin-top", `${room}px`);
		}
	}
}
