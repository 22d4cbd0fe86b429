/*
 * Gathers the layout steps that get a chapter ready for cutting into one shared object, with hooks
 * for the document, for an element and for a finished root, and a test for what is deferred.
 */
import { localNameOf } from "../../../core/dom/documentMembers.ts";
import { capEndSpace } from "../../documents/layout/capSideSpace.ts";
import { stackTallColumns } from "../../documents/layout/columnsInRow.ts";
import { fitTitlePage } from "../../documents/layout/fitTitlePage.ts";
import { keepCaptions } from "../../documents/layout/keepCaptions.ts";
import type { CutPreparation } from "../../documents/layout/layoutFixes.ts";
import { lowerFloatingPictures } from "../../documents/layout/lowerFloatingPictures.ts";
import { openBox } from "../../documents/layout/openBox.ts";
import { partPagePictures } from "../../documents/layout/partPagePictures.ts";
import { raiseHeadings } from "../../documents/layout/raiseHeadings.ts";
import { TableLayoutFixer } from "../../documents/layout/TableLayoutFixer.ts";
import { hasDeferredContent, isDeferred } from "./DeferredContent.ts";

/**
 * One TableLayoutFixer serves all users of this constant, so any state it keeps is shared between
 * them.
 */
export const cutPreparation: CutPreparation = {
	isDeferred,
	prepareDocument: capEndSpace,
	prepareElement: stackTallColumns,
	openBox,
	lastFixer: new TableLayoutFixer(),
	finishElement: (root) => {
		lowerFloatingPictures(root);
		raiseHeadings(root);
		keepCaptions(root);
		partPagePictures(root);
		// A root other than html, or one that still holds deferred content, skips this step.
		if (localNameOf(root) === "html" && !hasDeferredContent(root)) {
			fitTitlePage(root as HTMLElement);
		}
	},
};
