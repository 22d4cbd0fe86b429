/*
 * Gathers separate fixers into one object, grouped by the step of the layout work that calls for
 * them. Some members work directly on the root they are given, others hand out fixer instances for
 * the caller to lead through the elements.
 */
import { fixDrawingHeights } from "./fixDrawingHeights.ts";
import { fixNegativeMargins } from "./fixNegativeMargins.ts";
import { fixPicturesInColumn } from "./fixPicturesInColumn.ts";
import { keepNumbersOffText } from "./keepNumbersOffText.ts";
import { LineStartFixer } from "./LineStartFixer.ts";
import { ListIndentFixer } from "./ListIndentFixer.ts";
import type { RareFixers } from "./layoutFixes.ts";
import { heightenBox } from "./openBox.ts";
import { shrinkFormula } from "./shrinkFormula.ts";
import { spreadHeadings } from "./spreadHeadings.ts";
import { spreadNames } from "./spreadNames.ts";
import { WholeLineFixer } from "./WholeLineFixer.ts";
import { WideRowFixer } from "./WideRowFixer.ts";

export const rareFixers: RareFixers = {
	fixNegativeMargins,
	fixPictures: (root) => {
		fixPicturesInColumn(root);
		fixDrawingHeights(root);
	},
	// A new instance for each call, so that nothing kept in a fixer's fields passes into another
	// run.
	beforeMargins: () => new WideRowFixer(),
	behindMargins: () => [new ListIndentFixer(), new WholeLineFixer(), new LineStartFixer()],
	openBox: heightenBox,
	shrinkFormula,
	finishElement: (root) => {
		spreadHeadings(root);
		spreadNames(root);
		keepNumbersOffText(root);
	},
};
