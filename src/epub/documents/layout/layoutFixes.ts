import { rootOf } from "../../../core/dom/documentMembers.ts";
import type { StepwiseWork } from "../../../engine/support/BackgroundWork.ts";
import { alignListings } from "./alignListings.ts";
import { capSideSpace } from "./capSideSpace.ts";
import { fixMediaSizes } from "./fixMediaSizes.ts";
import { fixNarrowFloats } from "./fixNarrowFloats.ts";
import { HorizontalOverflowFixer, type OpenBox, type ShrinkFormula } from "./HorizontalOverflowFixer.ts";
import { MarginOverflowFixer } from "./MarginOverflowFixer.ts";
import { type ILayoutFixer, runInRounds } from "./runInRounds.ts";

/** Every document that runs scripts holds a copy of this file, and does without what few books need. */
export interface RareFixers {
	fixNegativeMargins(document: Document, selectors: readonly string[]): StepwiseWork<void>;
	fixPictures(root: Element): void;
	beforeMargins(): ILayoutFixer;
	behindMargins(): ILayoutFixer[];
	readonly openBox: OpenBox;
	readonly shrinkFormula: ShrinkFormula;
	finishElement(root: Element): void;
}

/** For documents that are cut into pages afterwards: what others need not load. */
export interface CutPreparation {
	/** Whether the element has its turn later. */
	isDeferred(element: Element): boolean;
	prepareDocument(document: Document): void;
	prepareElement(root: Element): void;
	readonly openBox: OpenBox;
	readonly lastFixer: ILayoutFixer;
	finishElement(root: Element): void;
}

/**
 * Fits a document that flows into the width of its frame, once its pictures have their sizes. Answers whether the
 * reader can see that something was made smaller.
 */
export function* fitDocumentIntoWidth(
	document: Document,
	negativeMarginSelectors: readonly string[],
	rare?: RareFixers,
	cut?: CutPreparation,
): StepwiseWork<boolean> {
	const root = rootOf(document);
	capSideSpace(document);
	cut?.prepareDocument(document);
	if (rare) {
		yield* rare.fixNegativeMargins(document, negativeMarginSelectors);
	}
	yield;
	return yield* fitIntoWidth(root ? [root] : [], rare, cut);
}

/** The same for elements that came into such a document later. */
export function* fitIntoWidth(
	elements: readonly Element[],
	rare?: RareFixers,
	cut?: CutPreparation,
): StepwiseWork<boolean> {
	const overflowFixer = new HorizontalOverflowFixer(cut?.openBox ?? rare?.openBox, rare?.shrinkFormula);
	// Each step needs what the one before it mended.
	if (cut) {
		elements.forEach(cut.prepareElement);
		yield;
	}
	elements.forEach(alignListings);
	elements.forEach(fixMediaSizes);
	yield;
	if (rare) {
		elements.forEach(rare.fixPictures);
		yield;
	}
	elements.forEach(fixNarrowFloats);
	const marginFixers = [rare?.beforeMargins(), new MarginOverflowFixer()];
	const lastFixers = [...(rare?.behindMargins() ?? []), overflowFixer, cut?.lastFixer];
	for (const fixers of [marginFixers, lastFixers]) {
		yield* runInRounds(
			elements,
			fixers.flatMap((fixer) => fixer ?? []),
			cut?.isDeferred,
		);
	}
	yield;
	// Their columns may have become wider or narrower, and their heights are written down.
	elements.forEach(fixMediaSizes);
	if (rare) {
		yield;
		elements.forEach(rare.finishElement);
	}
	if (cut) {
		yield;
		elements.forEach(cut.finishElement);
	}
	return overflowFixer.isMitigated();
}
