import { alignListings } from "./alignListings.ts";
import { capEndSpace, capSideSpace } from "./capSideSpace.ts";
import { stackTallColumns } from "./columnsInRow.ts";
import { isDeferred } from "./deferredElements.ts";
import { fitTitlePage } from "./fitTitlePage.ts";
import { fixDrawingHeights } from "./fixDrawingHeights.ts";
import { fixMediaSizes } from "./fixMediaSizes.ts";
import { fixNarrowFloats } from "./fixNarrowFloats.ts";
import { fixNegativeMargins } from "./fixNegativeMargins.ts";
import { fixPicturesInColumn } from "./fixPicturesInColumn.ts";
import { HorizontalOverflowFixer } from "./HorizontalOverflowFixer.ts";
import { keepCaptions } from "./keepCaptions.ts";
import { keepNumbersOffText } from "./keepNumbersOffText.ts";
import { LineStartFixer } from "./LineStartFixer.ts";
import { ListIndentFixer } from "./ListIndentFixer.ts";
import { lowerFloatingPictures } from "./lowerFloatingPictures.ts";
import { MarginOverflowFixer } from "./MarginOverflowFixer.ts";
import type { ChapterMends } from "./mendLayout.ts";
import { openBox } from "./openBox.ts";
import { partPagePictures } from "./partPagePictures.ts";
import { raiseHeadings } from "./raiseHeadings.ts";
import { shrinkFormula } from "./shrinkFormula.ts";
import { spreadHeadings } from "./spreadHeadings.ts";
import { spreadNames } from "./spreadNames.ts";
import { TableLayoutFixer } from "./TableLayoutFixer.ts";
import { WholeLineFixer } from "./WholeLineFixer.ts";
import { WideRowFixer } from "./WideRowFixer.ts";

/** For chapters that are cut into pages afterwards. Whatever changes heights must be done before the first cut. */
export const cutMends: ChapterMends = {
	chapter: [capSideSpace, capEndSpace, fixNegativeMargins],
	elements: [
		stackTallColumns,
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
				new HorizontalOverflowFixer(openBox, shrinkFormula),
				new TableLayoutFixer(),
			],
		},
		// Their columns may have become wider or narrower, and their heights are written down.
		fixMediaSizes,
		spreadHeadings,
		spreadNames,
		keepNumbersOffText,
		lowerFloatingPictures,
		raiseHeadings,
		keepCaptions,
		partPagePictures,
		fitTitlePage,
	],
	isDeferred,
};
