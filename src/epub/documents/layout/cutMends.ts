/*
 * Lists, in order, the steps that mend a chapter's layout before it is cut into pages; nothing is
 * measured or changed here. The order counts because steps read what others leave behind.
 * `stackTallColumns` spares floating pictures that `shrinkFloatingPictures` will make smaller, so
 * it has to see them at full height. On a page 800 pixels high, a floating picture of 600 before
 * text shrinks to 400, below the 480 from which `partPagePictures` would give it a page.
 * `fitTitlePage` compares the height of the whole document with the page, so it comes after all
 * that changes heights.
 */
import { isDeferred } from "../longChapters/deferredElements.ts";
import { stackTallColumns } from "./beforeCut/columnsInRow.ts";
import { fitTitlePage } from "./beforeCut/fitTitlePage.ts";
import { keepCaptions } from "./beforeCut/keepCaptions.ts";
import { partPagePictures } from "./beforeCut/partPagePictures.ts";
import { raiseHeadings } from "./beforeCut/raiseHeadings.ts";
import { shrinkFloatingPictures } from "./beforeCut/shrinkFloatingPictures.ts";
import { TableLayoutFixer } from "./beforeCut/TableLayoutFixer.ts";
import type { ChapterMends } from "./mendLayout.ts";
import { keepNumbersOffText } from "./overlaps/keepNumbersOffText.ts";
import { loosenHeadings } from "./overlaps/loosenHeadings.ts";
import { openBox } from "./overlaps/openBox.ts";
import { separateSpeakers } from "./overlaps/separateSpeakers.ts";
import { fillColumns } from "./pictures/fillColumns.ts";
import { fixDrawingHeights } from "./pictures/fixDrawingHeights.ts";
import { fixNarrowFloats } from "./pictures/fixNarrowFloats.ts";
import { fixPicturesInColumn } from "./pictures/fixPicturesInColumn.ts";
import { alignListings } from "./width/alignListings.ts";
import { capEndSpace, capSideSpace } from "./width/capSideSpace.ts";
import { fixNegativeMargins } from "./width/fixNegativeMargins.ts";
import { HorizontalOverflowFixer } from "./width/HorizontalOverflowFixer.ts";
import { LineStartFixer } from "./width/LineStartFixer.ts";
import { ListIndentFixer } from "./width/ListIndentFixer.ts";
import { MarginOverflowFixer } from "./width/MarginOverflowFixer.ts";
import { shrinkFormula } from "./width/shrinkFormula.ts";
import { WholeLineFixer } from "./width/WholeLineFixer.ts";
import { WideRowFixer } from "./width/WideRowFixer.ts";

/** For chapters that are cut into pages afterwards. Whatever changes heights must be done before the first cut. */
export const cutMends: ChapterMends = {
	chapter: [capSideSpace, capEndSpace, fixNegativeMargins],
	elements: [
		stackTallColumns,
		alignListings,
		fillColumns,
		fixPicturesInColumn,
		fixDrawingHeights,
		fixNarrowFloats,
		{ makeFixers: () => [new WideRowFixer(), new MarginOverflowFixer()] },
		{
			// Each call makes new fixers, so nothing one of them stores carries over to the next
			// call. `TableLayoutFixer` writes down the widths it finds when a table is left, so
			// whatever still changes the width of a cell has to come before it.
			makeFixers: () => [
				new ListIndentFixer(),
				new WholeLineFixer(),
				new LineStartFixer(),
				new HorizontalOverflowFixer(openBox, shrinkFormula),
				new TableLayoutFixer(),
			],
		},
		// Their columns may have become wider or narrower, and their heights are written down.
		fillColumns,
		loosenHeadings,
		separateSpeakers,
		keepNumbersOffText,
		shrinkFloatingPictures,
		raiseHeadings,
		keepCaptions,
		partPagePictures,
		fitTitlePage,
	],
	isDeferred,
};
