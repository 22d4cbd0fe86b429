import { binarySearch } from "../../core/collections/binarySearch.ts";
import { clamp } from "../../core/util/clamp.ts";
import type { PdfPoint } from "../location/PdfPagePosition.ts";
import type { PdfEdges } from "../PdfFragmentSelector.ts";
import { measureTextWidth } from "./measureTextWidth.ts";
import type { TextItemPlace } from "./textItemPlace.ts";

/**
 * The part of a text's place that some of its characters take, or all of it without offset and length. The file
 * doesn't say where each character stands, so the length is shared out as in a font like its own.
 */
export function getTextRangeEdges(
	place: TextItemPlace,
	text: string,
	isRightToLeft: boolean,
	offset: number | undefined,
	length: number | undefined,
): PdfEdges {
	const { edges } = place;
	const scale = isNumber(offset) || isNumber(length) ? createTextScale(place, text, isRightToLeft) : null;
	if (!scale) {
		return edges;
	}
	const { high, isHorizontal, low, placeBehind } = scale;
	const firstCharacter = isNumber(offset) ? clamp(offset, 0, text.length) : 0;
	let start = isNumber(offset) ? placeBehind(firstCharacter) : low;
	let end = isNumber(length)
		? placeBehind(clamp(firstCharacter + length, firstCharacter, text.length))
		: high;
	if (scale.isReversed) {
		[start, end] = [low + high - end, low + high - start];
	}
	return isHorizontal ? { ...edges, left: start, right: end } : { ...edges, top: start, bottom: end };
}

/** The character at a point of the text's place; the text's length at its end. */
export function getTextOffsetAt(
	place: TextItemPlace,
	text: string,
	isRightToLeft: boolean,
	point: PdfPoint,
): number {
	const scale = createTextScale(place, text, isRightToLeft);
	if (!scale) {
		return 0;
	}
	const { high, isHorizontal, isReversed, low, placeBehind } = scale;
	const along = isHorizontal ? point.x : point.y;
	const distance = isReversed ? low + high - along : along;
	const isBefore = (offset: number) => distance < placeBehind(offset);
	return Math.max(
		binarySearch(text.length + 1, (offset) => (isBefore(offset) ? -1 : 1), "before"),
		0,
	);
}

/** Null for a text without length. */
function createTextScale(
	{ edges, fontFamily, startEdge }: TextItemPlace,
	text: string,
	isRightToLeft: boolean,
) {
	const isHorizontal = startEdge === "left" || startEdge === "right";
	const low = isHorizontal ? edges.left : edges.top;
	const high = isHorizontal ? edges.right : edges.bottom;
	const fullWidth = measureTextWidth(text, fontFamily);
	if (fullWidth === 0 || low === high) {
		return null;
	}
	const beginsAtHighEdge = startEdge === "right" || startEdge === "bottom";
	return {
		high,
		isHorizontal,
		/** The text runs from the high edge to the low one; places are measured as if it didn't. */
		isReversed: beginsAtHighEdge !== isRightToLeft,
		low,
		placeBehind: (characters: number): number =>
			Math.round(((high - low) / fullWidth) * measureTextWidth(text.slice(0, characters), fontFamily) + low),
	};
}

function isNumber(value: number | undefined): value is number {
	return typeof value === "number" && !Number.isNaN(value);
}
