import { rootOf } from "../../../core/dom/documentMembers.ts";
import type { StepwiseWork } from "../../../engine/support/BackgroundWork.ts";
import { type ILayoutFixer, runInRounds } from "./runInRounds.ts";

/**
 * One step in fitting a chapter into the width of its frame. Fixers that stand together in a step take turns on each level of the
 * document. They remember what they saw, so the step makes new ones each time.
 */
type Mend = ((element: Element) => void) | { readonly makeFixers: () => readonly ILayoutFixer[] };

/** All that is mended in chapters of one kind, in its order: each step needs what the one before it mended. */
export interface ChapterMends {
	/** Once for each chapter. The selectors find what may have negative margins. */
	readonly chapter: readonly ((document: Document, negativeMarginSelectors: readonly string[]) => void)[];
	/** For the whole chapter, and again for whatever is laid out later. */
	readonly elements: readonly Mend[];
	/** Whether the element is laid out later. */
	isDeferred?(element: Element): boolean;
}

/** Mends a chapter whose pictures have their sizes. Answers whether the reader can see that something was made smaller. */
export function* mendChapter(
	document: Document,
	mends: ChapterMends,
	negativeMarginSelectors: readonly string[] = [],
): StepwiseWork<boolean> {
	for (const mend of mends.chapter) {
		mend(document, negativeMarginSelectors);
		yield;
	}
	const root = rootOf(document);
	return yield* mendElements(root ? [root] : [], mends);
}

/** The same for elements that came into such a chapter later. */
export function* mendElements(elements: readonly Element[], mends: ChapterMends): StepwiseWork<boolean> {
	let isMitigated = false;
	for (const mend of mends.elements) {
		if (typeof mend === "function") {
			elements.forEach(mend);
		} else {
			const fixers = mend.makeFixers();
			yield* runInRounds(elements, fixers, mends.isDeferred);
			isMitigated ||= fixers.some((fixer) => fixer.isMitigated?.());
		}
		yield;
	}
	return isMitigated;
}
