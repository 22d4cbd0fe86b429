import { clamp } from "../../core/util/clamp.ts";
import type { PdfEdges } from "../PdfFragmentSelector.ts";
import { measureTextWidth } from "./measureTextWidth.ts";
import type { TextItemPlace } from "./textItemPlace.ts";

/**
 * The part of a text's place that some of its characters take, or all of it without offset and length. The file
 * doesn't say where each character stands, so the length is shared out as in another font.
 */
export function getTextRangeEdges(
	{ edges, startEdge }: TextItemPlace,
	text: string,
	isRightToLeft: boolean,
	offset: number | undefined,
	length: number | undefined,
): PdfEdges {
	if (!isNumber(offset) && !isNumber(length)) {
		return edges;
	}
	const isHorizontal = startEdge === "left" || startEdge === "right";
	const low = isHorizontal ? edges.left : edges.top;
	const high = isHorizontal ? edges.right : edges.bottom;
	const fullWidth = measureTextWidth(text);
	if (fullWidth === 0 || low === high) {
		return edges;
	}
	const placeBehind = (characters: number): number =>
		Math.round(((high - low) / fullWidth) * measureTextWidth(text.slice(0, characters)) + low);
	const firstCharacter = isNumber(offset) ? clamp(offset, 0, text.length) : 0;
	let start = isNumber(offset) ? placeBehind(firstCharacter) : low;
	let end = isNumber(length)
		? placeBehind(clamp(firstCharacter + length, firstCharacter, text.length))
		: high;
	const beginsAtHighEdge = startEdge === "right" || startEdge === "bottom";
	if (beginsAtHighEdge !== isRightToLeft) {
		[start, end] = [low + high - end, low + high - start];
	}
	return isHorizontal ? { ...edges, left: start, right: end } : { ...edges, top: start, bottom: end };
}

function isNumber(value: number | undefined): value is number {
	return typeof value === "number" && !Number.isNaN(value);
}
