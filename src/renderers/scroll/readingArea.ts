import { clamp } from "../../core/util/clamp.ts";
import { type Length, LengthUtils } from "../../core/util/LengthUtils.ts";

/** Heights at the top and bottom of the view, in CSS pixels, where nobody is expected to read. */
export interface ReadingAreaOffsets {
	top: number;
	bottom: number;
}

/** Part of the height that each offset may take at most. */
const maxOffset = 0.3;
/** Part of the height that stays free between a place and the edge of the reading area. */
const margin = 0.05;

export function getReadingAreaOffsets(
	lengths: { readingAreaOffsetTop: Length; readingAreaOffsetBottom: Length },
	height: number,
): ReadingAreaOffsets {
	const getOffset = (length: Length) =>
		clamp(LengthUtils.getLengthAsCssPixels(length, height), 0, maxOffset * height);
	return { top: getOffset(lengths.readingAreaOffsetTop), bottom: getOffset(lengths.readingAreaOffsetBottom) };
}

/** Where to scroll so that a place is just inside the reading area. */
export interface ScrollBand {
	/** The place is then at the top of the area. */
	upper: number;
	/** The place is then at its bottom. */
	lower: number;
}

export function getScrollBand(top: number, clientHeight: number, offsets: ReadingAreaOffsets): ScrollBand {
	const space = margin * clientHeight;
	return {
		upper: top - offsets.top - space,
		lower: top - clientHeight + offsets.bottom + space,
	};
}
