import { rootOf } from "../../../core/dom/documentMembers.ts";
import type { StepwiseWork } from "../../../engine/support/BackgroundWork.ts";
import { capEndSpace, capSideSpace } from "./capSideSpace.ts";
import { fixMediaSizes } from "./fixMediaSizes.ts";
import { fixNarrowFloats } from "./fixNarrowFloats.ts";
import { fixNegativeMargins } from "./fixNegativeMargins.ts";
import { HorizontalOverflowFixer } from "./HorizontalOverflowFixer.ts";
import { MarginOverflowFixer } from "./MarginOverflowFixer.ts";
import { runInRounds } from "./runInRounds.ts";
import { TableLayoutFixer } from "./TableLayoutFixer.ts";

/** For documents that are cut into pages afterwards. */
export interface CutPreparation {
	/** Whether the element has its turn later. */
	isDeferred(element: Element): boolean;
}

/**
 * Fits a document that flows into the width of its frame, once its pictures have their sizes. Answers whether the
 * reader can see that something was made smaller.
 */
export function* fitDocumentIntoWidth(
	document: Document,
	negativeMarginSelectors: readonly string[],
	cut?: CutPreparation,
): StepwiseWork<boolean> {
	const root = rootOf(document);
	capSideSpace(document);
	if (cut) {
		capEndSpace(document);
	}
	fixNegativeMargins(document, negativeMarginSelectors);
	yield;
	return yield* fitIntoWidth(root ? [root] : [], cut);
}

/** The same for elements that came into such a document later. */
export function* fitIntoWidth(elements: readonly Element[], cut?: CutPreparation): StepwiseWork<boolean> {
	const overflowFixer = new HorizontalOverflowFixer();
	// Each step needs what the one before it mended.
	elements.forEach(fixMediaSizes);
	yield;
	elements.forEach(fixNarrowFloats);
	yield* runInRounds(elements, [new MarginOverflowFixer()], cut?.isDeferred);
	yield* runInRounds(
		elements,
		cut ? [overflowFixer, new TableLayoutFixer()] : [overflowFixer],
		cut?.isDeferred,
	);
	return overflowFixer.isMitigated();
}
