/*
 * Lists the mends as plain data, in one group for the chapter and one for its elements; an entry
 * is either a function or an object that makes fixers. `fillColumns` stands in the list twice
 * because its first pass notes the column width of pictures that fill their column, and the later
 * one compares it with the width after the margins were mended. A picture noted at 400 pixels that
 * still fills its column at 460 is then set to 460.
 */
import type { ChapterMends } from "./mendLayout.ts";
import { keepNumbersOffText } from "./overlaps/keepNumbersOffText.ts";
import { loosenHeadings } from "./overlaps/loosenHeadings.ts";
import { heightenBox } from "./overlaps/openBox.ts";
import { separateSpeakers } from "./overlaps/separateSpeakers.ts";
import { fillColumns } from "./pictures/fillColumns.ts";
import { fixDrawingHeights } from "./pictures/fixDrawingHeights.ts";
import { fixNarrowFloats } from "./pictures/fixNarrowFloats.ts";
import { fixPicturesInColumn } from "./pictures/fixPicturesInColumn.ts";
import { alignListings } from "./width/alignListings.ts";
import { capSideSpace } from "./width/capSideSpace.ts";
import { fixNegativeMargins } from "./width/fixNegativeMargins.ts";
import { HorizontalOverflowFixer } from "./width/HorizontalOverflowFixer.ts";
import { LineStartFixer } from "./width/LineStartFixer.ts";
import { ListIndentFixer } from "./width/ListIndentFixer.ts";
import { MarginOverflowFixer } from "./width/MarginOverflowFixer.ts";
import { shrinkFormula } from "./width/shrinkFormula.ts";
import { WholeLineFixer } from "./width/WholeLineFixer.ts";
import { WideRowFixer } from "./width/WideRowFixer.ts";

/** For chapters without scripts that are read as a whole. */
export const scrolledMends: ChapterMends = {
	chapter: [capSideSpace, fixNegativeMargins],
	elements: [
		alignListings,
		fillColumns,
		fixPicturesInColumn,
		fixDrawingHeights,
		fixNarrowFloats,
		{ makeFixers: () => [new WideRowFixer(), new MarginOverflowFixer()] },
		{
			// Builds a new set each time, so no fixer brings fields from an earlier run.
			makeFixers: () => [
				new ListIndentFixer(),
				new WholeLineFixer(),
				new LineStartFixer(),
				new HorizontalOverflowFixer(heightenBox, shrinkFormula),
			],
		},
		// Their columns may have become wider or narrower, and their heights are written down.
		fillColumns,
		loosenHeadings,
		separateSpeakers,
		keepNumbersOffText,
	],
};
