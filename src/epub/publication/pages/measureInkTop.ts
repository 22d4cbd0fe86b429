import { getOrCreate } from "../../../core/collections/getOrCreate.ts";
import {
	boxOf,
	createHtmlElement,
	isHtmlElement,
	parentOf,
	walkTexts,
} from "../../../core/dom/documentMembers.ts";
import { computedStyleOf, isPlaced, readPixels, tolerance } from "../../documents/layout/elementStyles.ts";
import { measuringRange } from "../reflow/dom/measuringRange.ts";
import { hasInk } from "../reflow/dom/visibility.ts";
import { findLastFittingOffset } from "../reflow/plugins/lastFittingOffset.ts";

/** Letters that aren't higher than their line: no capitals with marks, and none of the scripts that put marks on marks. */
const lowLetters =
	/^[\0-\u00BF\u00DF-\u00FFΑ-Ωά-ώА-ИК-яё\u2010-\u2026\u3000-\u9FFF\uAC00-\uD7FF\uFF00-\uFFEF]*$/;
/** In characters, on a tablet held sideways. */
const longestLine = 200;
/** Of the font size. The boxes of such letters are higher than they are by more. */
const roomAboveLetters = 0.25;

const contexts = new WeakMap<Document, CanvasRenderingContext2D | null>();

/** On the screen: of all that stands in the first line of the block, and above its words, such as chords. 0 if that is below 0. */
export function measureInkTop(block: Element): number {
	const range = measuringRange(block.ownerDocument);
	let inkTop = 0;
	for (const text of walkTexts(block)) {
		const parent = parentOf(text);
		range.selectNodeContents(text);
		const lines = hasInk(text) ? range.getClientRects() : [];
		const first = lines[0];
		const last = lines[lines.length - 1];
		// What is hidden for all but screen readers stands far above.
		if (!first || !last || !isHtmlElement(parent) || first.bottom < -first.height) {
			continue;
		}
		if (first.top > first.height) {
			break;
		}
		const style = computedStyleOf(parent);
		const isAlone = parent !== block && isPlaced(style);
		const endsBelow = last.top > first.top + first.height / 2;
		const read = (end: number) => {
			const line = text.data.slice(0, end);
			return style.textTransform === "uppercase" ? line.toUpperCase() : line;
		};
		const measure = (line: string) => first.top + measureRoomAbove(line, style, block.ownerDocument);
		const start = read(longestLine);
		const isLifted = first.top < -readPixels(style.fontSize) * roomAboveLetters;
		if ((isLifted || !lowLetters.test(start)) && measure(start) < inkTop) {
			// To find the end of the line costs more than the rest.
			const end = endsBelow ? findLastFittingOffset(text, first.bottom) : text.length;
			const top = measure(read(end));
			// A chord has a box of its own, without which it would touch the page's edge.
			inkTop = Math.min(inkTop, isAlone && top < -tolerance ? boxOf(parent).top : top);
		}
		if (endsBelow && !isAlone) {
			break;
		}
	}
	return inkTop;
}

/** Between the top of the text's box, which its font tells, and the ink of its highest letter. */
function measureRoomAbove(text: string, style: CSSStyleDeclaration, document: Document): number {
	const context = getOrCreate(contexts, document, () =>
		(createHtmlElement(document, "canvas") as HTMLCanvasElement).getContext("2d"),
	);
	if (!context) {
		return 0;
	}
	context.font = `${style.fontStyle} ${style.fontWeight} ${style.fontSize} ${style.fontFamily}`;
	const { fontBoundingBoxAscent, actualBoundingBoxAscent } = context.measureText(text);
	return fontBoundingBoxAscent - actualBoundingBoxAscent;
}
