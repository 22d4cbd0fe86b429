import { getAttribute, removeAttribute } from "../../../core/dom/documentMembers.ts";
import { chapterLimits } from "./chapterLimits.ts";

/** Tells how much a picture has to draw. */
export const drawingSizeAttribute = "data-lumestra-drawing-size";

/** No page shows more different ones, so these may be as large as they like. */
const mostDifferent = 20;

interface ShownDrawing {
	element: Element;
	src: string;
	/** In bytes. */
	size: number;
}

/** So small that a page shows thousands, pictures can take a browser seconds to draw. Those too many stay empty. */
export function limitDrawingsOnPage(page: Element | DocumentFragment): void {
	const drawings = Array.from(page.querySelectorAll(`[${drawingSizeAttribute}]`)).map((element) => ({
		element,
		src: getAttribute(element, "src") ?? getAttribute(element, "xlink:href") ?? "",
		size: Number(getAttribute(element, drawingSizeAttribute)),
	}));
	for (const { element } of findSurplus(drawings, chapterLimits.drawingsOnPage)) {
		for (const name of ["src", "poster", "xlink:href"]) {
			removeAttribute(element, name);
		}
	}
}

/** Those behind the first bytes of copies. */
export function findSurplus(drawings: readonly ShownDrawing[], mostCopied: number): ShownDrawing[] {
	const known = new Set<string>();
	let copied = 0;
	return drawings.filter(({ src, size }) => {
		if (known.size < mostDifferent && !known.has(src)) {
			known.add(src);
			return false;
		}
		copied += size;
		return copied > mostCopied;
	});
}
