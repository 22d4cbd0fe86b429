import { alignListings } from "./alignListings.ts";
import { capSideSpace } from "./capSideSpace.ts";
import { fixDrawingHeights } from "./fixDrawingHeights.ts";
import { fixMediaSizes } from "./fixMediaSizes.ts";
import { fixNarrowFloats } from "./fixNarrowFloats.ts";
import { fixNegativeMargins } from "./fixNegativeMargins.ts";
import { fixPicturesInColumn } from "./fixPicturesInColumn.ts";
import { HorizontalOverflowFixer } from "./HorizontalOverflowFixer.ts";
import { keepNumbersOffText } from "./keepNumbersOffText.ts";
import { LineStartFixer } from "./LineStartFixer.ts";
import { ListIndentFixer } from "./ListIndentFixer.ts";
import { MarginOverflowFixer } from "./MarginOverflowFixer.ts";
import type { ChapterMends } from "./mendLayout.ts";
import { heightenBox } from "./openBox.ts";
import { shrinkFormula } from "./shrinkFormula.ts";
import { spreadHeadings } from "./spreadHeadings.ts";
import { spreadNames } from "./spreadNames.ts";
import { WholeLineFixer } from "./WholeLineFixer.ts";
import { WideRowFixer } from "./WideRowFixer.ts";

/** For chapters without scripts that are read as a whole. */
export const scrolledMends: ChapterMends = {
	chapter: [capSideSpace, fixNegativeMargins],
	elements: [
		alignListings,
		fixMediaSizes,
		fixPicturesInColumn,
		fixDrawingHeights,
		fixNarrowFloats,
		{ makeFixers: () => [new WideRowFixer(), new MarginOverflowFixer()] },
		{
			makeFixers: () => [
				new ListIndentFixer(),
				new WholeLineFixer(),
				new LineStartFixer(),
				new HorizontalOverflowFixer(heightenBox, shrinkFormula),
			],
		},
		// Their columns may have become wider or narrower, and their heights are written down.
		fixMediaSizes,
		spreadHeadings,
		spreadNames,
		keepNumbersOffText,
	],
};
