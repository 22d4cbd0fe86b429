/*
 * Shortens runs of combining marks in the text of a chapter. A cheap look at slices of the whole
 * text comes first, so that most chapters are spared the walk through their text nodes.
 */
import { rootOf, textContentOf } from "../../../core/dom/documentMembers.ts";
import { chapterLimits } from "./chapterLimits.ts";

const { marksInARow } = chapterLimits;
/** Halves of pairs may stand at the ends. */
const onlyMarks = /^[\udc00-\udfff]?\p{M}+[\ud800-\udbff]?$/u;
const surplusMarks = new RegExp(`(\\p{M}{${marksInARow}})\\p{M}+`, "gu");

/** Browsers compare all marks on a letter with each other. */
export function dropEndlessMarks(chapter: Document): void {
	const root = rootOf(chapter);
	if (!root || !holdsEndlessMarks(textContentOf(root) ?? "")) {
		return;
	}
	const texts = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
	while (texts.nextNode()) {
		const text = texts.currentNode as Text;
		text.data = text.data.replace(surplusMarks, "$1");
	}
}

/**
 * Tests only slices that lie side by side, not each position. With slices of 500, a run of 999
 * code units is sure to fill one, wherever it starts.
 */
function holdsEndlessMarks(text: string): boolean {
	for (let end = marksInARow; end <= text.length; end += marksInARow) {
		if (onlyMarks.test(text.slice(end - marksInARow, end))) {
			return true;
		}
	}
	return false;
}
